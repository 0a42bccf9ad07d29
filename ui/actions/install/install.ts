/** One install, update or repair on one target, alone or as part of a run. */
import { detectCommunityTargets, installAddon, isProfileV2 } from '../../bridge/commands'
import { isCancellation } from '../../bridge/errors'
import { isNativeRuntime } from '../../bridge/host'
import type { CommunityTarget, NativeRegistryEntry, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { errorText } from '../../lib/text-rules'
import type { CatalogAddon } from '../../rules/catalog/addon'
import type { InstallAction } from '../../rules/install/destination-item'
import { buildDestinationOptions, mergeSimulatorDestinations, offersTarget } from '../../rules/install/destinations'
import type { InstallPlan } from '../../rules/install/install-plan'
import { isAdoptedOnly } from '../../rules/install/install-state'
import { entriesOn, isPrivateCandidateRecord } from '../../rules/install/installations'
import { pendingTransferFor } from '../../rules/install/pending-transfers'
import { matchesTarget, simulatorLabel, targetOfFolder, targetOfInstallation } from '../../rules/install/targets'
import { during, mayStart } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { installPlanFor } from '../../state/install-plan'
import { clearNotice, navigateTo, showFailure, showNotice } from '../../state/navigation'
import { syncInstallations } from '../account/account-state'
import { loadPublication } from '../catalog/publications'
import { managePrivateInstallation } from '../review/private-installation'
import { refreshDownloadCacheStatus } from '../settings/cache-status'
import { addOperation, startOperation } from './operations'
import { forgetTransfer } from './pending-transfers'
import { recordInstall, reloadRegistry } from './registry'
import { isRunStopped } from './run'

type Install = {
  addon: CatalogAddon
  action: InstallAction
  target: SelectedTarget | undefined
  /** Add-ons that are planned for the same target, which count as installed dependencies. */
  plannedIds?: readonly string[]
  catalog?: readonly CatalogAddon[]
  /** The item of the shared list that this install serves. */
  queueItemId?: string
  parentOperationId?: string
  opensDrawer?: boolean
  /** False once the caller has lost interest: the install then counts as cancelled, unless it has begun. */
  isCurrent?: () => boolean
  /** Called just before the native command, whose progress events carry this id. */
  onStart?: (operationId: string) => void
}

/** `failure` is what was thrown, or names the obstacle. */
type InstallResult = { ok: boolean; cancelled?: boolean; failure?: unknown }

type Checked = Install & { target: SelectedTarget }

/** A stored token is never trusted: the disk may be gone, or the simulator moved. */
const detectAgain = async (wanted: SelectedTarget | undefined) => {
  const detected = await detectCommunityTargets()
  const found = wanted && detected.find((folder) => matchesTarget(folder, wanted))
  const target = found && targetOfFolder(found)
  if (target) return { target, detected }
  throw new Error(translate('Le simulateur choisi n’est plus accessible. Relancez sa détection avant de réessayer.'))
}

/** An update may belong in the simulator's other Community folder. */
const signedTarget = (addon: CatalogAddon, target: SelectedTarget, detected: readonly CommunityTarget[]) =>
  mergeSimulatorDestinations(buildDestinationOptions([addon], detected, new Map())).find((option) =>
    offersTarget(option, target),
  )?.items[0]?.target ?? target

const subjectOf = ({ addon, action, target, parentOperationId }: Install) => ({
  addonId: addon.id,
  addonName: addon.name,
  simulatorLabel: simulatorLabel(target?.simulatorId),
  action,
  parentOperationId,
})

// 'Diagnostic bloquant' and 'Annule' stay untranslated: operationMessage looks for them.
const refuse = (install: Checked, { diagnostics }: InstallPlan): InstallResult => {
  const id = `blocked-${install.addon.id}-${Date.now()}-${install.target.simulatorId}`
  addOperation({ ...subjectOf(install), id, status: 'error', message: 'Diagnostic bloquant' })
  showNotice(
    translate('L’installation ne peut pas démarrer. Consultez les points à vérifier sur la fiche de l’add-on.'),
  )
  navigateTo('downloads')
  // The install list derives its reason code from these words, which a package's name must not change.
  const obstacle = diagnostics.find(({ severity }) => severity === 'error')?.id.replace(/^conflict-.*/, 'conflict')
  return { ok: false, failure: obstacle }
}

const doneMessages = { install: 'Installé', update: 'Mise à jour terminée', repair: 'Réparation terminée' }

const doneDetail = (entries: readonly NativeRegistryEntry[]): string | undefined => {
  if (entries.some(({ cacheHit }) => cacheHit)) return translate('Archive reutilisee depuis le cache local')
  return entries.length > 1 ? `${entries.length}${translate(' paquets installés comme un seul lot')}` : undefined
}

/** The add-on's older version may have had other folders. The native side has removed them, if it could. */
const followReplacement = ({ addon, target, action }: Checked, installed: readonly NativeRegistryEntry[]) => {
  const { installedRegistry } = hub.getState()
  const isOther = ({ addonId, simulatorId, installationId }: NativeRegistryEntry) =>
    addonId === addon.id &&
    simulatorId === target.simulatorId &&
    installed.every((entry) => entry.installationId !== installationId)
  const others = [...installedRegistry.values()].filter(isOther)
  if (others.length > 0) reloadRegistry().catch(() => undefined)
  const remaining = installed.flatMap(({ remainingFolders = [] }) => remainingFolders)
  if (remaining.length === 0) return
  const folders = remaining.join(', ')
  // An update removes neither the user's own copies nor a bundle.
  const isRemovable = !isProfileV2(installed[0], '') && others.some((entry) => !isAdoptedOnly(entry))
  showNotice(
    isRemovable
      ? translate`La nouvelle version est installée, mais l’ancienne reste dans ${folders}. Relancez la mise à jour pour la retirer, ou supprimez ce dossier vous-même.`
      : translate`L’add-on est installé, mais une autre copie se trouve dans ${folders}. Le simulateur charge les deux : déplacez cette copie hors de Community, ou supprimez-la.`,
    { title: translate(doneMessages[action]) },
  )
}

const execute = async (install: Checked): Promise<InstallResult> => {
  const { addon, action, target, queueItemId, opensDrawer = false } = install
  const id = `${action}-${addon.id}-${Date.now()}-${crypto.randomUUID()}`
  const pendingTransfer = pendingTransferFor(addon, target, Date.now())
  const message = translate('Installation')
  const operation = startOperation(
    { ...subjectOf(install), id, message, canCancel: true, pendingTransfer },
    opensDrawer,
  )
  let result: InstallResult = { ok: true }
  try {
    install.onStart?.(id)
    const entries = await installAddon(addon, target, id, queueItemId, operation.setAside)
    recordInstall(entries)
    followReplacement(install, entries)
    refreshDownloadCacheStatus()
    syncInstallations(action)
    operation.finish('done', translate(doneMessages[action]), doneDetail(entries))
  } catch (failure) {
    const text = errorText(failure)
    result = { ok: false, cancelled: isCancellation(text), failure }
    if (result.cancelled) operation.finish('cancelled', 'Annule')
    else {
      operation.finish('error', translate('Installation interrompue'), text)
      showFailure(failure, translate("L'installation n'a pas pu être terminée."))
    }
  }
  if (pendingTransfer && (result.ok || result.cancelled)) forgetTransfer(pendingTransfer)
  return result
}

const checkAndExecute = async (install: Install): Promise<InstallResult> => {
  const isStopped = () => isRunStopped() || install.isCurrent?.() === false
  const cancelled = { ok: false, cancelled: true }
  if (isStopped()) return cancelled
  try {
    if (!isNativeRuntime()) {
      throw new Error(translate('L’installation des add-ons nécessite l’application Talvena Hub pour Windows.'))
    }
    const { target, detected } = await detectAgain(install.target)
    const entries = entriesOn(hub.getState().installedRegistry, install.addon.id, target.targetToken)
    const underTest = entries.find(isPrivateCandidateRecord)
    if (underTest) {
      managePrivateInstallation(underTest)
      return { ok: false }
    }
    const addon = await loadPublication(install.addon)
    const checked = { ...install, addon, target: signedTarget(addon, target, detected) }
    if (isStopped()) return cancelled
    const plan = installPlanFor(hub.getState(), checked, checked.catalog)
    return plan.canInstall ? await execute(checked) : refuse(checked, plan)
  } catch (failure) {
    if (isStopped()) return cancelled
    showFailure(failure, translate("L'installation n'a pas pu être terminée."))
    return { ok: false, failure }
  }
}

/** An install of its own, outside a run. Does nothing while other work changes files. */
export const runInstallAction = async (install: Install): Promise<InstallResult> => {
  if (!mayStart('install')) return { ok: false }
  clearNotice()
  return during(['files'], () => checkAndExecute({ opensDrawer: true, ...install }))
}

/** The update and repair buttons. */
export const maintainInstallation = (
  addon: CatalogAddon,
  installation: NativeRegistryEntry,
  action: 'update' | 'repair',
): Promise<InstallResult> => runInstallAction({ addon, action, target: targetOfInstallation(installation) })

/** An install of the present run, which may overlap with its others. */
export const runPlannedInstall = async (install: Install): Promise<InstallResult> =>
  hub.getState().work.has('run') ? checkAndExecute(install) : { ok: false }
