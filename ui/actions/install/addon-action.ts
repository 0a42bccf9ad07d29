/** The buttons that an add-on offers in its present state. */
import { isNativeRuntime } from '../../bridge/host'
import type { NativeRegistryEntry, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { isNative } from '../../lib/settings'
import { type CatalogAddon, isHydratable } from '../../rules/catalog/addon'
import { actionNames } from '../../rules/install/destinations'
import { diagnosticDisplay, installBlockReason } from '../../rules/install/install-plan'
import { groupIntegrityState } from '../../rules/install/install-state'
import { entriesOn, isPrivateCandidateRecord } from '../../rules/install/installations'
import { matchesTarget, targetOfInstallation } from '../../rules/install/targets'
import { hub } from '../../state/hub-state'
import { installedAddons, scanFindingsFor } from '../../state/library'
import { managePrivateInstallation } from '../review/private-installation'
import { runBatchInstall } from './batch'
import { installPlanFor, runInstallAction } from './install'
import { uninstallInstallation } from './uninstall'

export type AddonAction = {
  kind: 'install' | 'update' | 'repair' | 'uninstall'
  label: string
  onClick: () => void
  disabled: boolean
  /** Why it is disabled. */
  disabledTitle?: string
  /** Offered beside the main action of an installation. */
  uninstall?: AddonAction
  repair?: AddonAction
}

export const blockedNotice = (): string =>
  translate('Une opération est en cours. Attendez sa fin pour lancer une autre installation.')

const offer = (
  kind: AddonAction['kind'],
  label: string,
  refusal: string | undefined,
  onClick: () => void,
): AddonAction => {
  const disabledTitle = isNativeRuntime()
    ? refusal
    : translate('Disponible dans l’application Talvena Hub pour Windows.')
  return { kind, label: translate(label), onClick, disabled: disabledTitle !== undefined, disabledTitle }
}

const installAction = (addon: CatalogAddon): AddonAction =>
  offer('install', actionNames.install, isHydratable(addon) ? undefined : installBlockReason(addon), () => {
    const alwaysAsk = installedAddons(hub.getState()).has(addon.id)
    runBatchInstall({ addons: [addon], label: addon.name, alwaysAsk })
  })

/** The publication and the logical target are both looked up when the action starts. */
const maintenanceRefusal = (addon: CatalogAddon, target: SelectedTarget | null): string | undefined => {
  const obstacle = installPlanFor({ addon, target }).diagnostics.find(
    ({ id, severity }) =>
      severity === 'error' &&
      id !== 'logical-target-incompatible' &&
      !(id === 'publication-loading' && isHydratable(addon)),
  )
  return obstacle && diagnosticDisplay(obstacle).message
}

/** Without an installation: the action that installs the add-on somewhere. */
export const addonActionFor = (addon: CatalogAddon, installation?: NativeRegistryEntry): AddonAction => {
  if (!installation) return installAction(addon)
  const state = hub.getState()
  if (isPrivateCandidateRecord(installation)) {
    const refusal = state.work.has('review') ? blockedNotice() : undefined
    return offer('repair', 'Gérer l’installation privée', refusal, () => managePrivateInstallation(installation))
  }
  const { selectedTarget: selected, installedRegistry } = state
  const own = targetOfInstallation(installation)
  // The selected target also knows its logical target, by which a bundle's missing package is noticed.
  const target = !own || (selected && matchesTarget(selected, own)) ? selected : own
  const { diskCheck } = scanFindingsFor(state, addon.id, target?.targetToken)
  const entries = entriesOn(installedRegistry, addon.id, installation.targetToken)
  const { status, canRepair } = groupIntegrityState(addon, entries, diskCheck, target ?? undefined)

  const refusal = maintenanceRefusal(addon, target)
  const maintain = (action: 'update' | 'repair') =>
    offer(action, actionNames[action], refusal, () => runInstallAction({ addon, action, target }))
  const uninstall = offer(
    'uninstall',
    'Désinstaller',
    isNative(installation) ? undefined : translate('Disponible pour une installation gérée par le Hub pour Windows.'),
    () => uninstallInstallation(addon, installation),
  )
  if (status === 'update') return { ...maintain('update'), uninstall }
  if (status === 'repair' && canRepair) return { ...maintain('repair'), uninstall }
  return { ...uninstall, uninstall, repair: maintain('repair') }
}
