/** What the runner needs of the page to work on one item. */
import { detectCommunityTargets, installQueueBridge } from '../../bridge/commands'
import type { CommunityTarget, QueueItem, QueueTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { watch } from '../../lib/store'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { runInstallPlan } from '../../rules/install/batch-plan'
import { buildDestinationOptions, type InstallRoot, installRootsFor } from '../../rules/install/destinations'
import { simulatorLabel, targetFromCandidate } from '../../rules/install/targets'
import type { RunnerContext, RunTotals } from '../../rules/install-list/list-runner'
import {
  destinationsKey,
  findQueuedAddon,
  isSameDestination,
  queueReasonFromError,
  toQueueTarget,
} from '../../rules/install-list/list-state'
import { hub } from '../../state/hub-state'
import { loadCatalog } from '../catalog/catalog-loading'
import { loadPublication } from '../catalog/publications'
import { runPlannedInstall } from '../install/install'
import { addOperation, cancelOperation } from '../install/operations'
import { reloadRegistry } from '../install/registry'
import { isRunStopped, runContext, stopRun } from '../install/run'
import { chooseTargets } from '../install/target-choice'

/** By item id: what the user chose, so that the question is not repeated while the item waits for the simulator to close. */
export const confirmations = new Map<string, { fingerprint: string; targets: readonly QueueTarget[] }>()

export const showListError = (listError: string): void => hub.setState({ listError })

const loadQueuedAddon = async (item: QueueItem): Promise<CatalogAddon | undefined> => {
  const catalog = await loadCatalog(undefined, true)
  if (catalog.status !== 'ready') throw new Error('Catalogue indisponible')
  const card = findQueuedAddon(catalog.addons, item)
  await reloadRegistry()
  return card && loadPublication(card)
}

const confirmTargets = async (item: QueueItem, addon: CatalogAddon, offered: readonly QueueTarget[]) => {
  const fingerprint = JSON.stringify([item.publicationId, item.addonVersionId, destinationsKey(offered)])
  const known = confirmations.get(item.id)
  if (known?.fingerprint === fingerprint) return known.targets
  const detected = (await detectCommunityTargets()).flatMap((folder) => targetFromCandidate(folder) ?? [])
  const preferredTargets = offered.map((wanted) => {
    const [target, second] = detected.filter((found) => isSameDestination(toQueueTarget(found), wanted))
    if (!target || second) throw new Error(translate('Une destination sélectionnée n’est plus disponible.'))
    return target
  })
  const chosen = await chooseTargets({
    addons: [addon],
    purpose: 'addon-confirmation',
    preferredTargets,
    isUnasked: true,
  })
  if (!chosen) return undefined
  const targets = installRootsFor(chosen).map(({ target }) => toQueueTarget(target))
  confirmations.set(item.id, { fingerprint, targets })
  return targets
}

const selectRoot = (item: QueueItem, addon: CatalogAddon, folder: CommunityTarget): InstallRoot | undefined => {
  const [option] = buildDestinationOptions([addon], [folder], hub.getState().installedRegistry)
  if (option?.enabled) return installRootsFor([option])[0]
  const message =
    option?.reason ??
    translate('Cette destination ne permet pas d’installer cet add-on. Vérifiez son dossier dans les paramètres.')
  showListError(message)
  addOperation({
    id: `site-queue-blocked-${item.id}-${Date.now()}`,
    addonId: addon.id,
    addonName: addon.name,
    simulatorLabel: simulatorLabel(folder.simulatorId),
    action: 'install',
    status: 'error',
    progress: 0,
    message,
  })
  return undefined
}

export const runnerContextFor = (item: QueueItem, isCurrent: () => boolean): RunnerContext => {
  let operationId = ''
  const stage = () => hub.getState().operations.find(({ id }) => id === operationId)?.transfer?.stage

  const execute = async (root: InstallRoot, onInstalling: () => void): Promise<RunTotals> => {
    let reasonCode: string | undefined
    const stopWatching = watch(
      hub,
      () => [stage()],
      () => /^(extract|verify|deploy)$/.test(stage() ?? '') && onInstalling(),
    )
    const totals = await runInstallPlan([root], {
      ...runContext,
      // The queued version, even if the catalogue has been reloaded since.
      catalog: [root.addon, ...hub.getState().catalogItems.filter(({ id }) => id !== root.addon.id)],
      includeDependencies: false,
      isCancelled: () => isRunStopped() || !isCurrent(),
      run: async (install) => {
        const onStart = (id: string) => {
          operationId = id
        }
        const result = await runPlannedInstall({ ...install, queueItemId: item.id, isCurrent, onStart })
        if (result.failure) reasonCode ??= queueReasonFromError(result.failure)
        return result
      },
      onBlocked: (_addon, _target, reason) => {
        reasonCode ??= queueReasonFromError(reason)
        showListError(reason)
      },
    }).finally(stopWatching)
    return { ...totals, reasonCode }
  }

  /** The panel follows the item without waiting for the next reading of the list. */
  const show = (answer: QueueItem): QueueItem => {
    const { installList: list } = hub.getState()
    if (list && isCurrent())
      hub.setState({ installList: { ...list, items: list.items.map((old) => (old.id === answer.id ? answer : old)) } })
    return answer
  }

  return {
    queue: {
      ...installQueueBridge,
      claim: (...request) => installQueueBridge.claim(...request).then(show),
      status: (...report) => installQueueBridge.status(...report).then(show),
    },
    loadAddon: () => loadQueuedAddon(item),
    confirmTargets: (addon, targets) => confirmTargets(item, addon, targets),
    candidates: detectCommunityTargets,
    select: (addon, folder) => selectRoot(item, addon, folder),
    execute,
    isCurrent,
    cancel: () => {
      stopRun()
      cancelOperation({ id: operationId })
    },
  }
}
