/** What more than one view needs. Views read it with `useHub`; the functions of each folder change it. */

import { unknownDownloadCache, unknownInstallerCache } from '../bridge/commands'
import { isNativeRuntime } from '../bridge/host'
import type {
  CommunityScanReport,
  CommunityTarget,
  DownloadCacheStatus,
  HubAccountStatus,
  InstallerCacheStatus,
  QueueState,
  ReviewerCandidatesResult,
  SelectedTarget,
} from '../bridge/records'
import { translate } from '../i18n/translate'
import { hubVersion } from '../lib/settings'
import { createStore, useStore } from '../lib/store'
import { noPairing, type Pairing } from '../rules/account/pairing'
import type { CatalogAddon } from '../rules/catalog/addon'
import { type CatalogFilters, noCatalogFilters } from '../rules/catalog/filter'
import { type CatalogStatus, loadingStatus } from '../rules/catalog/load-catalog'
import { type DownloadQueue, emptyQueue } from '../rules/install/batch-plan'
import { readConcurrencyPreference } from '../rules/install/download-plan'
import type { InstalledRegistry } from '../rules/install/installations'
import type { OperationRecord } from '../rules/install/operation-record'
import { type PendingTransfer, readPendingTransfers } from '../rules/install/pending-transfers'
import { readSimulatorSelection, readTestTarget } from '../rules/install/stored-targets'
import type { TargetChoice } from '../rules/install/target-choice'
import type { ListNotes } from '../rules/install-list/list-state'
import { type LibraryFilters, noLibraryFilters } from '../rules/library/listing'
import type { LinkDiagnostic } from '../rules/links/link-diagnostic'
import type { DeepLinkRequest } from '../rules/links/parse-link'
import type { PrivateLinkNotice } from '../rules/links/private-link'
import type { CandidateResult } from '../rules/review/candidates'
import type { HubReleaseStatus } from '../rules/update/release-status'

export type View = 'setup' | 'dashboard' | 'library' | 'catalog' | 'review' | 'downloads' | 'settings'
export type SettingsSection = 'installations' | 'account' | 'interface' | 'application' | 'support'

/** The last scan of a Community folder. A change to that folder drops it. */
export type CommunityScan = {
  result: CommunityScanReport
  target: SelectedTarget
  /** The other Community folders that can be scanned. */
  otherTargets: SelectedTarget[]
}

export type SavedAddons = {
  /** The `accountScope` that the list was loaded for. */
  scope: string
  ids: ReadonlySet<string>
  /** Being toggled. */
  pending: ReadonlySet<string>
  status: 'loading' | 'ready' | 'error'
}
export const noSavedAddons: SavedAddons = { scope: '', ids: new Set(), pending: new Set(), status: 'loading' }

/** Work under way. Actions that must not meet test these flags before they start (see busy.ts). */
export type Work =
  | 'files' // a single install, an uninstall, an adoption, a folder being set aside
  | 'run' // a batch of installs, or an item of the shared list
  | 'resume' // an interrupted download is being checked or resumed
  | 'review' // a step of a reviewer's test
  | 'reviewChannel' // the list of candidates is being loaded
  | 'scan'
  | 'cacheClearing'
  | 'account'
  | 'accountSync' // after a pairing, or because the user asked for it
  | 'list' // the run belongs to the shared list
  | 'listRequest'
  | 'catalogLoad'
  | 'releaseCheck'
  | 'releasePreparation'
  | 'releaseInstallation'

/** What the confirmation dialog asks. `label` is its button, and its title by default. */
export type Question = {
  label: string
  title?: string
  text: string
  /** The installation that an uninstall is about. */
  removes?: { addonName: string; simulator: string; location: string }
  answer: (isConfirmed: boolean) => void
}

/** A link's request that waits for the user on the sheet of the add-on `addonId`. */
export type PendingInstallRequest = DeepLinkRequest & { addonId: string }
/** An install that a link has started. Its own record in the activity stays open until it begins. */
export type DirectInstall = {
  request: DeepLinkRequest
  addon: CatalogAddon
  catalog: readonly CatalogAddon[]
  operationId: string
}

/** Shown above every view. The user can mend what it tells in that section of the settings, or with the button. */
export type Notice = {
  title?: string
  message: string
  /** Shown in plain words; the support report has the original. */
  isTechnical?: boolean
  section?: SettingsSection
  action?: { label: string; run: () => void }
}

export type HubState = {
  view: View
  sidebarFolded: boolean
  debugMode: boolean
  /** A new object asks for the section again, even for the same one. */
  settingsRequest: { section: SettingsSection }
  notice: Notice | null
  question: Question | null
  work: ReadonlySet<Work>

  catalogItems: readonly CatalogAddon[]
  catalogStatus: CatalogStatus
  selectedAddonId: string
  /** The token of the folder whose installation was opened last: of several that need the same, the sheet shows that one. */
  openedFolder: string
  installSelection: readonly string[]
  catalogFilters: CatalogFilters
  libraryFilters: LibraryFilters
  communityScan: CommunityScan | null
  /** The scanned folder that is being set aside. */
  busyScanRow: string

  installedRegistry: InstalledRegistry
  /** The first load has ended, well or not. */
  registryLoaded: boolean
  /** A load has succeeded. Until then an empty registry does not mean that nothing is installed. */
  registryKnown: boolean
  /** As detected when the registry was last read; null when that is unknown. */
  detectedFolders: readonly CommunityTarget[] | null
  /** The simulators chosen for installs; null when the user has never chosen. */
  selectedTargets: readonly SelectedTarget[] | null
  targetChoice: TargetChoice | null

  operations: readonly OperationRecord[]
  drawerOpen: boolean
  downloadQueue: DownloadQueue
  /** The present run must start nothing more. */
  stopRequested: boolean
  pendingTransfers: readonly PendingTransfer[]
  concurrencyPreference: number

  hubAccount: HubAccountStatus
  accountLoaded: boolean
  pairing: Pairing
  savedAddons: SavedAddons

  /** It is known whether the wizard opens; the install list waits for that. */
  firstStartDecided: boolean
  installList: QueueState | null
  listError: string
  listNotes: ListNotes

  /** The links that are being processed. */
  openingLinks: readonly string[]
  /** What became of the catalogue that the last link named. */
  linkedCatalog: CatalogStatus['status'] | null
  pendingRequest: PendingInstallRequest | null
  directInstalls: readonly DirectInstall[]
  privateLink: { candidateId: string; notice?: PrivateLinkNotice } | null
  lastLink: LinkDiagnostic | null

  reviewChannel: (ReviewerCandidatesResult & { accountScope: string }) | null
  /** The folder of the reviewer's tests. */
  testTarget: SelectedTarget | null
  /** By candidate, on the test target: what this run's phases answered, and what was read back from disk. */
  testResults: ReadonlyMap<string, CandidateResult>
  resumedTests: ReadonlyMap<string, CandidateResult>
  selectedCandidateId: string
  /** A new revision rebuilds the private catalogue. */
  candidateFocus: { candidateId: string; revision: number }

  hubRelease: HubReleaseStatus
  /** The notice shows after a check that the user asked for, and for an update other than the dismissed one. */
  updateNotice: { isManual: boolean; dismissedVersion: string }
  /** Automatic checks that are already in the activity. */
  seenReleaseOutcomes: readonly string[]
  downloadCache: DownloadCacheStatus
  installerCache: InstallerCacheStatus
}

export const initialState = (): HubState => ({
  view: 'dashboard',
  sidebarFolded: true,
  debugMode: false,
  settingsRequest: { section: 'installations' },
  notice: null,
  question: null,
  work: new Set(),

  catalogItems: [],
  catalogStatus: loadingStatus(),
  selectedAddonId: '',
  openedFolder: '',
  installSelection: [],
  catalogFilters: noCatalogFilters,
  libraryFilters: noLibraryFilters,
  communityScan: null,
  busyScanRow: '',

  installedRegistry: new Map(),
  registryLoaded: false,
  registryKnown: !isNativeRuntime(),
  detectedFolders: null,
  selectedTargets: isNativeRuntime() ? readSimulatorSelection() : null,
  targetChoice: null,

  operations: [],
  drawerOpen: false,
  downloadQueue: emptyQueue,
  stopRequested: false,
  pendingTransfers: readPendingTransfers(),
  concurrencyPreference: readConcurrencyPreference(),

  hubAccount: { status: 'disconnected', message: translate('Compte non inspecté.') },
  accountLoaded: false,
  pairing: noPairing,
  savedAddons: noSavedAddons,

  firstStartDecided: false,
  installList: null,
  listError: '',
  listNotes: {},

  openingLinks: [],
  linkedCatalog: null,
  pendingRequest: null,
  directInstalls: [],
  privateLink: null,
  lastLink: null,

  reviewChannel: null,
  testTarget: isNativeRuntime() ? readTestTarget() : null,
  testResults: new Map(),
  resumedTests: new Map(),
  selectedCandidateId: '',
  candidateFocus: { candidateId: '', revision: 0 },

  hubRelease: {
    status: 'loading',
    currentVersion: hubVersion,
    message: 'Recherche des mises à jour du Hub.',
    updateAvailable: false,
  },
  updateNotice: { isManual: false, dismissedVersion: '' },
  seenReleaseOutcomes: [],
  downloadCache: unknownDownloadCache('Cache non inspecte.'),
  installerCache: unknownInstallerCache('Cache installeur non inspecte.'),
})

export const hub = createStore<HubState>(initialState())

export const useHub = <Value>(select: (state: HubState) => Value): Value => useStore(hub, select)
