/** Whether an add-on can be installed as things stand, by the catalogue, the registry and the last scan. */
import type { CommunityTarget, NativeRegistryEntry, SelectedTarget } from '../bridge/records'
import { resolveLanguage } from '../i18n/language'
import { memoizeEach, memoizeLast } from '../lib/memo'
import { type CatalogAddon, isHydratable } from '../rules/catalog/addon'
import { buildDestinationOptions, mergeSimulatorDestinations } from '../rules/install/destinations'
import { buildInstallPlan, diagnosticDisplay, type InstallPlan } from '../rules/install/install-plan'
import { type InstalledRegistry, installationsForTarget } from '../rules/install/installations'
import { logicalTargetOf, targetOfInstallation } from '../rules/install/targets'
import type { HubState } from './hub-state'
import { type ShownScan, scanOf, shownScan } from './library'

type Subject = {
  addon: CatalogAddon
  target: SelectedTarget | undefined
  /** Add-ons that will be installed there too, and so count as installed dependencies. */
  plannedIds?: readonly string[]
}

type Sources = [catalog: readonly CatalogAddon[], registry: InstalledRegistry, shown: ShownScan | undefined]

/** Assembles the plan's inputs. The store's parts are arguments, by which the selectors below keep their results. */
const planFrom = (
  { addon, target, plannedIds }: Subject,
  catalog: readonly CatalogAddon[],
  registry: InstalledRegistry,
  shown: ShownScan | undefined,
  installation?: NativeRegistryEntry,
): InstallPlan => {
  const installed = target ? installationsForTarget(registry, target.targetToken) : new Map()
  if (installation) installed.set(addon.id, installation)
  const scan = scanOf(shown, target?.targetToken)
  return buildInstallPlan({
    addon,
    catalog,
    installed,
    communityTarget: target,
    queuedAddonIds: plannedIds,
    diskCheck: scan?.diskChecks.get(addon.id),
    scannedConflictPackageNames: scan && (scan.conflicts.get(addon.id) ?? []),
  })
}

export const installPlanFor = (state: HubState, subject: Subject, catalog = state.catalogItems): InstallPlan =>
  planFrom(subject, catalog, state.installedRegistry, shownScan(state))

// ---- the add-on's sheet ------------------------------------------------------------------------------------------------

const planSheet = memoizeLast(
  (
    _language: string,
    addon: CatalogAddon,
    chosen: readonly SelectedTarget[] | null,
    detected: readonly CommunityTarget[] | null,
    plannedIds: readonly string[],
    ...[catalog, registry, shown, installation]: [...Sources, NativeRegistryEntry | undefined]
  ) => {
    const place = installation && targetOfInstallation(installation)
    const target = place
      ? { ...place, logicalTarget: logicalTargetOf(installation, detected) }
      : chosen?.find(({ simulatorId }) => addon.compatibility.includes(simulatorId))
    return planFrom({ addon, target, plannedIds }, catalog, registry, shown, installation)
  },
)

/** What the sheet says about installing the add-on, together with those that are ticked in the catalogue. */
export const sheetPlan = (state: HubState, addon: CatalogAddon, installation?: NativeRegistryEntry): InstallPlan =>
  planSheet(
    resolveLanguage(),
    addon,
    state.selectedTargets,
    state.detectedFolders,
    state.installSelection,
    state.catalogItems,
    state.installedRegistry,
    shownScan(state),
    installation,
  )

const findFreeSimulator = memoizeLast(
  (addon: CatalogAddon, detected: readonly CommunityTarget[] | null, registry: InstalledRegistry): boolean =>
    mergeSimulatorDestinations(buildDestinationOptions([addon], detected ?? [], registry, true)).some(
      ({ enabled, alreadyInstalled }) => enabled && !alreadyInstalled,
    ),
)

/** Whether a detected simulator could have the add-on and lacks it. */
export const fitsAnotherSimulator = ({ detectedFolders, installedRegistry }: HubState, addon: CatalogAddon): boolean =>
  findFreeSimulator(addon, detectedFolders, installedRegistry)

// ---- installations -----------------------------------------------------------------------------------------------------

/** The publication and the logical target are both looked up when the update or repair starts. */
const findRefusal = memoizeEach(
  (
    installation: NativeRegistryEntry,
    addon: CatalogAddon,
    _language: string,
    ...sources: Sources
  ): string | undefined => {
    const target = targetOfInstallation(installation)
    const obstacle = planFrom({ addon, target }, ...sources).diagnostics.find(
      ({ id, severity }) =>
        severity === 'error' &&
        id !== 'logical-target-incompatible' &&
        !(id === 'publication-loading' && isHydratable(addon)),
    )
    return obstacle && diagnosticDisplay(obstacle).message
  },
)

/** Why an installation can be neither updated nor repaired. */
export const maintenanceRefusal = (
  state: HubState,
  addon: CatalogAddon,
  installation: NativeRegistryEntry,
): string | undefined =>
  findRefusal(installation, addon, resolveLanguage(), state.catalogItems, state.installedRegistry, shownScan(state))
