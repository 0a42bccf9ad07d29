/** What more than one view needs. Views read it with `useHub`; the functions of each folder change it. */

import { unknownDownloadCache, unknownInstallerCache } from '../bridge/commands'
import type {
  CommunityScanReport,
  DownloadCacheStatus,
  HubAccountStatus,
  HubReleaseAnswer,
  InstallerCacheStatus,
  SelectedTarget,
  SimulatorId,
} from '../bridge/records'
import { translate } from '../i18n/translate'
import { hubVersion } from '../lib/settings'
import { createStore, useStore } from '../lib/store'
import type { CatalogAddon } from '../rules/catalog/addon'
import { type CatalogStatus, loadingStatus } from '../rules/catalog/load-catalog'
import type { InstalledRegistry } from '../rules/install/installations'
import type { OperationRecord } from '../rules/install/operation-record'
import { type LibraryFilters, noLibraryFilters } from '../rules/library/filter'

export type View = 'setup' | 'dashboard' | 'library' | 'catalog' | 'review' | 'downloads' | 'settings'
export type SettingsSection = 'installations' | 'account' | 'interface' | 'application' | 'support'

export type CatalogFilters = {
  query: string
  type: 'all' | CatalogAddon['type']
  simulator: 'all' | SimulatorId
  feature: string
  sort: 'catalog' | 'newest' | 'name' | 'author'
  savedOnly: boolean
}
export const noCatalogFilters: CatalogFilters = {
  query: '',
  type: 'all',
  simulator: 'all',
  feature: '',
  sort: 'catalog',
  savedOnly: false,
}

/** The last scan of a Community folder. It is shown only while the target that was selected then is selected. */
export type CommunityScan = {
  result: CommunityScanReport
  target: SelectedTarget
  ownerTargetToken: string
  /** The other Community folder of the same MSFS 2024. */
  otherTarget?: SelectedTarget
}

export type HubReleaseStatus = Partial<Omit<HubReleaseAnswer, 'status'>> & {
  status: 'loading' | 'ready' | 'unavailable'
  currentVersion: string
  message: string
  updateAvailable: boolean
}

/** Work under way. Actions that must not meet test these flags before they start (see busy.ts). */
export type Work =
  | 'files' // an operation that changes files
  | 'run' // a batch of installs, or the shared list
  | 'targetChoice'
  | 'scan'
  | 'cacheClearing'
  | 'account'
  | 'list'
  | 'catalogLoad'
  | 'releaseCheck'
  | 'releasePreparation'
  | 'releaseInstallation'

export type HubState = {
  view: View
  sidebarFolded: boolean
  debugMode: boolean
  /** A new revision asks for the section again, even for the same one. */
  settingsRequest: { section: SettingsSection; revision: number }
  supportRequest: number
  notice: { message: string; section?: SettingsSection } | null
  work: ReadonlySet<Work>

  catalogItems: readonly CatalogAddon[]
  catalogStatus: CatalogStatus
  selectedAddonId: string
  installSelection: readonly string[]
  catalogFilters: CatalogFilters
  libraryFilters: LibraryFilters
  communityScan: CommunityScan | null
  /** The scanned folder that is being set aside. */
  busyScanRow: string

  installedRegistry: InstalledRegistry
  /** The first load has ended, well or not. */
  registryLoaded: boolean
  selectedTarget: SelectedTarget | null
  selectedTargets: readonly SelectedTarget[]

  operations: readonly OperationRecord[]

  hubAccount: HubAccountStatus
  accountLoaded: boolean

  hubRelease: HubReleaseStatus
  downloadCache: DownloadCacheStatus
  installerCache: InstallerCacheStatus
}

export const initialState = (): HubState => ({
  view: 'dashboard',
  sidebarFolded: true,
  debugMode: false,
  settingsRequest: { section: 'installations', revision: 0 },
  supportRequest: 0,
  notice: null,
  work: new Set(),

  catalogItems: [],
  catalogStatus: loadingStatus(),
  selectedAddonId: '',
  installSelection: [],
  catalogFilters: noCatalogFilters,
  libraryFilters: noLibraryFilters,
  communityScan: null,
  busyScanRow: '',

  installedRegistry: new Map(),
  registryLoaded: false,
  selectedTarget: null,
  selectedTargets: [],

  operations: [],

  hubAccount: { status: 'disconnected', message: translate('Compte non inspecté.') },
  accountLoaded: false,

  hubRelease: {
    status: 'loading',
    currentVersion: hubVersion,
    message: 'Recherche des mises à jour du Hub.',
    updateAvailable: false,
  },
  downloadCache: unknownDownloadCache('Cache non inspecte.'),
  installerCache: unknownInstallerCache('Cache installeur non inspecte.'),
})

export const hub = createStore<HubState>(initialState())

export const useHub = <Value>(select: (state: HubState) => Value): Value => useStore(hub, select)
