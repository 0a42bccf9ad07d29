/** The account's install list: read every 30 s, worked on item by item, and told this PC's simulators. */
import { installQueueBridge, openDescriptionLink } from '../../bridge/commands'
import type { QueueItem, QueueState, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { webOrigin } from '../../lib/settings'
import { watch } from '../../lib/store'
import { endAll, every } from '../../lib/ticker'
import { accountScope } from '../../rules/account/identity'
import { selectedSimulatorIds } from '../../rules/install/targets'
import { runInstallListItem } from '../../rules/install-list/list-runner'
import {
  installListReady,
  isHandledElsewhere,
  nextInstallListItem,
  toQueueTarget,
} from '../../rules/install-list/list-state'
import { during, mayStart } from '../../state/busy'
import { type HubState, hub } from '../../state/hub-state'
import { duringRun } from '../install/run'
import { confirmations, runnerContextFor, showListError } from './list-context'

/** Moves with every change of account. */
export const listGeneration = new Generation()

const passPeriodMs = 30_000

const isWatched = ({ hubAccount, firstStartDecided, view }: HubState): boolean =>
  accountScope(hubAccount) !== '' && firstStartDecided && view !== 'setup'

/** A PC that has no destinations for the list yet offers the simulators that are chosen for its other installs. */
const readList = async (): Promise<QueueState> => {
  const list = await installQueueBridge.get()
  const selection = hub.getState().selectedTargets ?? []
  const isUsable = selection.length > 0 && selectedSimulatorIds(selection).length === selection.length
  if (!list.localSelectionMissing || list.device.hasOtherPrimary || !isUsable) return list
  return installQueueBridge.preferences(selection.map(toQueueTarget))
}

const nextItem = (list: QueueState): QueueItem | undefined => {
  const { deferredItemIds } = hub.getState()
  const item = nextInstallListItem(list.items.filter(({ id }) => !deferredItemIds.includes(id)))
  return item && installListReady(list, item) && mayStart('listRun') ? item : undefined
}

const runItem = async (item: QueueItem, isCurrent: () => boolean): Promise<void> => {
  const end = await duringRun(() => during(['list'], () => runInstallListItem(item, runnerContextFor(item, isCurrent))))
  if (end !== 'waiting-simulator') confirmations.delete(item.id)
  if (!isCurrent()) return
  if (end === 'deferred') hub.setState(({ deferredItemIds }) => ({ deferredItemIds: [...deferredItemIds, item.id] }))
  if (end === 'waiting-simulator') {
    showListError(
      translate(
        'En attente de la fermeture de Microsoft Flight Simulator. Votre liste reprendra automatiquement ; laissez le Hub ouvert.',
      ),
    )
  }
}

/** Goes on to the next item at once, but tries each only once. A pass during another one's run only reads. */
export const runInstallListPass = async (): Promise<void> => {
  const state = hub.getState()
  if (!isWatched(state) || state.work.has('listRequest') || state.targetChoice?.purpose === 'simulator-settings') return
  const generation = listGeneration.current
  const isCurrent = () => listGeneration.isCurrent(generation) && isWatched(hub.getState())
  const tried = new Set<string>()
  try {
    while (isCurrent()) {
      const installList = await readList()
      if (!isCurrent()) return
      hub.setState(tried.size > 0 ? { installList } : { installList, listError: '' })
      const item = nextItem(installList)
      if (!item || tried.has(item.id)) return
      tried.add(item.id)
      await runItem(item, isCurrent)
    }
  } catch {
    if (!isCurrent()) return
    confirmations.clear()
    showListError(
      translate(
        'La liste n’a pas pu être synchronisée. Vérifiez la connexion et actualisez-la. Les demandes restent conservées sur votre compte.',
      ),
    )
  }
}

export const chooseDeferredItem = (itemId: string): Promise<void> => {
  hub.setState(({ deferredItemIds }) => ({ deferredItemIds: deferredItemIds.filter((id) => id !== itemId) }))
  return runInstallListPass()
}

const startOver = (installList: QueueState | null): void => {
  confirmations.clear()
  hub.setState({ installList, listError: '', deferredItemIds: [] })
}

/** Does nothing without an account, or while another PC handles the list. */
export const setInstallListTargets = async (targets: readonly SelectedTarget[]): Promise<void> => {
  const { hubAccount, installList } = hub.getState()
  if (!accountScope(hubAccount) || (installList && isHandledElsewhere(installList)) || !mayStart('listTargets')) return
  const generation = listGeneration.current
  const send = () => installQueueBridge.preferences(targets.map(toQueueTarget))
  const confirmed = await during(['listRequest'], send).catch(() => undefined)
  const list = confirmed ?? (await installQueueBridge.get().catch(() => null))
  if (!listGeneration.isCurrent(generation)) return
  if (confirmed) {
    startOver(confirmed)
    return runInstallListPass()
  }
  hub.setState({ installList: list })
  showListError(
    translate(
      'Les destinations n’ont pas pu être confirmées. Actualisez la liste, puis réessayez. Si un autre PC reçoit votre liste, consultez le Hub sur cet ordinateur.',
    ),
  )
}

export const openInstallListOnSite = (): Promise<void> =>
  openDescriptionLink(new URL('/fr/ma-bibliotheque', hub.getState().hubAccount.baseUrl ?? webOrigin).href).catch(() =>
    showListError(translate('La liste n’a pas pu être ouverte dans le navigateur. Réessayez.')),
  )

export const watchInstallList = (): (() => void) =>
  endAll([
    watch(
      hub,
      ({ hubAccount }) => [accountScope(hubAccount)],
      () => {
        listGeneration.next()
        startOver(null)
      },
    ),
    watch(hub, (state) => [accountScope(state.hubAccount), isWatched(state)], runInstallListPass),
    every(passPeriodMs, runInstallListPass),
    () => listGeneration.next(),
  ])
