/**
 * What follows from the catalogue, the registry and the last scan. Every progress event runs these selectors, so each
 * result is kept until one of its sources changes; results that hold texts also depend on the language.
 */
import type { CommunityTarget, LogicalTarget, NativeRegistryEntry, SelectedTarget } from '../bridge/records'
import { resolveLanguage } from '../i18n/language'
import { memoizeEach, memoizeLast } from '../lib/memo'
import type { CatalogAddon } from '../rules/catalog/addon'
import { isVerified } from '../rules/catalog/load-catalog'
import {
  type DiskCheck,
  diskChecksFromScan,
  groupIntegrityState,
  installedInSimulators,
} from '../rules/install/install-state'
import {
  addonsWithUpdates,
  type InstalledAddonGroup,
  type InstalledRegistry,
  installedCatalogueAddons,
  uncataloguedInstallations,
} from '../rules/install/installations'
import { isUnmounted, logicalTargetOf, matchesTarget, targetOfFolder } from '../rules/install/targets'
import type { LibraryGroup } from '../rules/library/listing'
import { buildScanReport, conflictFoldersByAddon } from '../rules/library/scan-report'
import type { CommunityScan, HubState } from './hub-state'

// ---- installations ---------------------------------------------------------------------------------------------------

const sortInstallations = memoizeLast((catalog: readonly CatalogAddon[], registry: InstalledRegistry) => {
  const groups = installedCatalogueAddons(catalog, registry)
  return {
    groups,
    uncatalogued: uncataloguedInstallations(catalog, registry),
    updates: addonsWithUpdates(groups).length,
  }
})

export const installations = (state: HubState) => sortInstallations(state.catalogItems, state.installedRegistry)

/** Whether a disk with add-ons may be missing: the registry leaves them out then. */
export const isDiskMissing = ({ detectedFolders, selectedTargets }: HubState): boolean =>
  detectedFolders !== null && (selectedTargets ?? []).some((target) => isUnmounted(target, detectedFolders))

export const isLibraryKnown = (state: HubState): boolean =>
  (state.registryKnown && !isDiskMissing(state)) || state.installedRegistry.size > 0

export const installedCount = (state: HubState): number => {
  const { groups, uncatalogued } = installations(state)
  return groups.length + uncatalogued.length
}

export const isCatalogTrusted = (state: HubState): boolean => isVerified(state.catalogStatus)

/** Updates count only when the catalogue that offers them was verified. */
export const updateCount = (state: HubState): number => (isCatalogTrusted(state) ? installations(state).updates : 0)

// ---- the last scan ---------------------------------------------------------------------------------------------------

const judgeScan = memoizeLast(
  (scan: CommunityScan, catalog: readonly CatalogAddon[], registry: InstalledRegistry, _language: string) => {
    const entries = [...registry.values()].filter(({ targetToken }) => targetToken === scan.target.targetToken)
    const report = buildScanReport(catalog, entries, scan.result, scan.target)
    const diskChecks = diskChecksFromScan(catalog, scan.result)
    return { ...scan, ...report, diskChecks, conflicts: conflictFoldersByAddon(report) }
  },
)
export type ShownScan = ReturnType<typeof judgeScan>

export const shownScan = (state: HubState): ShownScan | undefined => {
  const { communityScan: scan, catalogItems, installedRegistry } = state
  return scan ? judgeScan(scan, catalogItems, installedRegistry, resolveLanguage()) : undefined
}

/**
 * Where a scan starts: in the last scanned folder, else in a chosen simulator's, even if its packages have moved, its
 * disk was missing or nothing could be detected the last time, else in any.
 */
export const folderToScan = (state: HubState): SelectedTarget | undefined => {
  const { communityScan, selectedTargets, detectedFolders } = state
  const folders = (detectedFolders ?? []).flatMap((folder) => targetOfFolder(folder) ?? [])
  const wanted = [...(communityScan ? [communityScan.target] : []), ...(selectedTargets ?? [])]
  const found = wanted.flatMap((target) => folders.find((folder) => matchesTarget(folder, target)) ?? [])
  if (found[0]) return found[0]
  if (!detectedFolders || isDiskMissing(state)) return selectedTargets?.[0]
  return folders.find(({ simulatorId }) => simulatorId === wanted[0]?.simulatorId) ?? folders[0]
}

/** Nothing when that folder is not the scanned one. */
export const scanOf = (scan: ShownScan | undefined, targetToken: string | null | undefined) =>
  scan?.target.targetToken === targetToken ? scan : undefined

// ---- the condition of each installation --------------------------------------------------------------------------------

/** Each install of a batch changes the registry; the other add-ons are not judged again, and keep their rows. */
const judgeGroup = memoizeEach(
  (
    record: NativeRegistryEntry,
    addon: CatalogAddon,
    updateAvailable: boolean,
    diskCheck: DiskCheck | undefined,
    logicalTarget: LogicalTarget | undefined,
    _language: string,
    ...records: NativeRegistryEntry[]
  ): LibraryGroup => {
    const integrity = groupIntegrityState(addon, records, diskCheck, logicalTarget)
    return { addon, record, records, updateAvailable, integrity }
  },
)

const judgeGroups = memoizeLast(
  (
    groups: InstalledAddonGroup[],
    shown: ShownScan | undefined,
    detected: readonly CommunityTarget[] | null,
    language: string,
  ) =>
    groups.map(({ addon, record, records, updateAvailable }) => {
      const diskCheck = scanOf(shown, record.targetToken)?.diskChecks.get(addon.id)
      const logicalTarget = logicalTargetOf(record, detected)
      return judgeGroup(record, addon, updateAvailable, diskCheck, logicalTarget, language, ...records)
    }),
)

export const libraryGroups = (state: HubState): LibraryGroup[] =>
  judgeGroups(installations(state).groups, shownScan(state), state.detectedFolders, resolveLanguage())

const judgeSimulators = memoizeLast((_language: string, ...sources: Parameters<typeof installedInSimulators>) =>
  installedInSimulators(...sources),
)

/** What the catalogue shows as installed, by add-on id. */
export const installedAddons = (state: HubState) => {
  const { catalogItems, installedRegistry, selectedTargets, detectedFolders, openedFolder } = state
  return judgeSimulators(
    resolveLanguage(),
    catalogItems,
    installedRegistry,
    selectedTargets,
    detectedFolders,
    openedFolder,
    shownScan(state),
  )
}
