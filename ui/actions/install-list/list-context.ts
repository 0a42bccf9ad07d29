/** What the runner needs of the page to work on one item. */
import { detectCommunityTargets, installQueueBridge } from '../../bridge/commands'
import type { CommunityTarget, QueueItem, QueueTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { watch } from '../../lib/store'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { runInstallPlan } from '../../rules/install/batch-plan'
import { buildDestinationOptions, type InstallRoot, installRootsFor } from '../../rules/install/destinations'
import type { InstalledRegistry } from '../../rules/install/installations'
import { isRunning } from '../../rules/install/operation-record'
import { simulatorLabel, targetOfFolder } from '../../rules/install/targets'
import {
  destinationsKey,
  findQueuedAddon,
  type ItemNotes,
  isSameDestination,
  mayPass,
  queueReasonFromError,
  toQueueTarget,
} from '../../rules/install-list/list-state'
import { hub } from '../../state/hub-state'
import { clearNotice } from '../../state/navigation'
import { loadCatalog } from '../catalog/catalog-loading'
import { loadPublication } from '../catalog/publications'
import { runPlannedInstall } from '../install/install'
import { addOperation, cancelOperation, updateOperation } from '../install/operations'
import { reloadRegistry } from '../install/registry'
import { isRunStopped, runContext, stopRun } from '../install/run'
import { chooseTargets } from '../install/target-choice'
import type { RunnerContext, RunTotals } from './list-runner'

type Noted = Pick<QueueItem, 'id'>

export const notesOn = ({ id }: Noted): ItemNotes => hub.getState().listNotes[id] ?? {}

export const note = ({ id }: Noted, changes: ItemNotes): void =>
  hub.setState(({ listNotes }) => ({ listNotes: { ...listNotes, [id]: { ...listNotes[id], ...changes } } }))

/** By item id: the operation of its last install. No note, since it must outlive the account to be cancelled. */
const lastOperations = new Map<string, string>()

const lastOperationId = ({ id }: Noted): string => lastOperations.get(id) ?? ''

const lastOperation = (item: QueueItem) => hub.getState().operations.find(({ id }) => id === lastOperationId(item))

/** What the item's last install held of its package when it ended. */
export const receivedBytes = (item: QueueItem): number => lastOperation(item)?.transfer?.bytesProcessed ?? 0

/** In the activity, one failed try stands for all. */
const replaceFailedTry = (item: QueueItem, operationId: string): void => {
  const last = lastOperation(item)
  if (last?.status === 'error')
    hub.setState(({ operations }) => ({ operations: operations.filter((record) => record !== last) }))
  lastOperations.set(item.id, operationId)
}

export const showListError = (listError: string): void => hub.setState({ listError })

export const waitingForSimulator = (): string =>
  translate(
    'En attente de la fermeture de Microsoft Flight Simulator. Votre liste reprendra automatiquement ; laissez le Hub ouvert.',
  )

/** When the Hub resumes an install without the user, what its record says meanwhile. */
const resumeText = ({ failure, cancelled }: { failure?: unknown; cancelled?: boolean }, isLeaseLost: boolean) => {
  if (queueReasonFromError(failure) === 'simulator_running') return waitingForSimulator()
  return cancelled && isLeaseLost ? translate('Le Hub reprendra cette demande après synchronisation.') : undefined
}

/** Nothing resumes what the user has cancelled or removed on the site meanwhile. */
export const endWithdrawnInstalls = (items: readonly QueueItem[]): void => {
  for (const [id, { willResume }] of Object.entries(hub.getState().listNotes)) {
    if (!willResume || items.some((item) => item.id === id && item.status !== 'cancelled')) continue
    updateOperation(lastOperationId({ id }), { status: 'cancelled', message: 'Annule' })
    note({ id }, { willResume: false })
  }
}

const loadQueuedAddon = async (item: QueueItem): Promise<CatalogAddon | undefined> => {
  const catalog = await loadCatalog()
  if (catalog.status !== 'ready') throw new Error('Catalogue indisponible')
  const card = findQueuedAddon(catalog.addons, item)
  await reloadRegistry()
  return card && loadPublication(card)
}

const confirmTargets = async (item: QueueItem, addon: CatalogAddon, offered: readonly QueueTarget[]) => {
  const fingerprint = JSON.stringify([item.publicationId, item.addonVersionId, destinationsKey(offered)])
  const { confirmed } = notesOn(item)
  if (confirmed?.fingerprint === fingerprint) return confirmed.targets
  const detected = (await detectCommunityTargets()).flatMap((folder) => targetOfFolder(folder) ?? [])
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
  note(item, { confirmed: { fingerprint, targets } })
  return targets
}

/**
 * Only folders that lack the queued version are asked about, as the native side has found. What is registered there for
 * the add-on, such as an installation of unknown integrity, therefore counts as damaged.
 */
const registryFor = ({ addonId }: QueueItem): InstalledRegistry =>
  new Map(
    [...hub.getState().installedRegistry].map(([id, entry]) => [
      id,
      entry.addonId === addonId ? { ...entry, integrityState: 'repair' } : entry,
    ]),
  )

const selectRoot = (item: QueueItem, addon: CatalogAddon, folder: CommunityTarget): InstallRoot | string => {
  const [option] = buildDestinationOptions([addon], [folder], registryFor(item))
  const [root] = option?.enabled ? installRootsFor([option]) : []
  if (root) return root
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
    message,
  })
  return option?.items[0]?.installation ? 'conflict_detected' : 'installation_failed'
}

export const runnerContextFor = (item: QueueItem, isCurrent: () => boolean): RunnerContext => {
  let isLeaseLost = false
  /** Undefined until this try has begun: what the last one reached does not count. */
  const stage = () => {
    const last = lastOperation(item)
    return last && isRunning(last) ? last.transfer?.stage : undefined
  }

  const execute = async (root: InstallRoot, onInstalling: () => void): Promise<RunTotals> => {
    let failure: unknown
    const stopWatching = watch(
      hub,
      () => [stage()],
      () => /^(extract|verify|deploy)$/.test(stage() ?? '') && onInstalling(),
    )
    const totals = await runInstallPlan([root], {
      ...runContext,
      // The queued version, even if the catalogue has been reloaded since.
      catalog: [root.addon, ...hub.getState().catalogItems.filter(({ id }) => id !== root.addon.id)],
      registry: () => registryFor(item),
      includeDependencies: false,
      isCancelled: () => isRunStopped() || !isCurrent(),
      run: async (install) => {
        const onStart = (id: string) => replaceFailedTry(item, id)
        const { notice } = hub.getState()
        const result = await runPlannedInstall({ ...install, queueItemId: item.id, isCurrent, onStart })
        failure ??= result.failure
        const message = resumeText(result, isLeaseLost)
        if (message) updateOperation(lastOperationId(item), { status: 'error', message, detail: undefined })
        note(item, { willResume: message !== undefined })
        // It asks the user to try again, which the Hub does by itself.
        if ((message || mayPass(result.failure)) && hub.getState().notice !== notice) clearNotice()
        return result
      },
      onBlocked: (_addon, _target, reason) => {
        failure ??= reason
        showListError(reason)
      },
    }).finally(stopWatching)
    return { ...totals, failure }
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
      claim: async (...request) => {
        const claim = show(await installQueueBridge.claim(...request))
        note(item, { problem: undefined })
        return claim
      },
      status: (...report) => installQueueBridge.status(...report).then(show),
    },
    loadAddon: () => loadQueuedAddon(item),
    confirmTargets: (addon, targets) => confirmTargets(item, addon, targets),
    detectFolders: detectCommunityTargets,
    select: (addon, folder) => selectRoot(item, addon, folder),
    execute,
    isCurrent,
    cancel: (isByUser) => {
      isLeaseLost = !isByUser
      stopRun()
      cancelOperation({ id: lastOperationId(item) })
    },
  }
}
