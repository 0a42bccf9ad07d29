/** The account's install list: read every 30 s, worked on item by item, and told this PC's simulators. */
import { installQueueBridge, openDescriptionLink } from '../../bridge/commands'
import type { QueueItem, QueueState, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { webOrigin } from '../../lib/settings'
import { watch } from '../../lib/store'
import { errorText } from '../../lib/text-rules'
import { endAll, every } from '../../lib/ticker'
import { accountScope, mustReconnect, reconnectText } from '../../rules/account/identity'
import { selectedSimulatorIds } from '../../rules/install/targets'
import {
  findQueuedAddon,
  type ItemNotes,
  installListReady,
  isHandledElsewhere,
  nextInstallListItem,
  toQueueTarget,
} from '../../rules/install-list/list-state'
import { problemText } from '../../rules/install-list/list-texts'
import { nextRetry } from '../../rules/install-list/retry'
import { during, mayStart } from '../../state/busy'
import { type HubState, hub } from '../../state/hub-state'
import { showNotice } from '../../state/navigation'
import { readAccount } from '../account/account-state'
import { reloadRegistry } from '../install/registry'
import { duringRun } from '../install/run'
import {
  endWithdrawnInstalls,
  note,
  notesOn,
  receivedBytes,
  runnerContextFor,
  showListError,
  waitingForSimulator,
} from './list-context'
import { type RunEnd, runInstallListItem } from './list-runner'

/** Moves with every change of account. */
export const listGeneration = new Generation()

const passPeriodMs = 30_000

/** In the pass that is nearest to its time. */
const isDue = ({ retry }: ItemNotes): boolean => (retry?.dueAt ?? 0) < performance.now() + passPeriodMs / 2

const isWatched = ({ hubAccount, firstStartDecided, view }: HubState): boolean =>
  accountScope(hubAccount) !== '' && firstStartDecided && view !== 'setup'

/** The user has restarted it on the site, perhaps because the Hub asked for it. */
const isRestarted = ({ id, ownedByDevice }: QueueItem): boolean =>
  !ownedByDevice && Boolean(hub.getState().installList?.items.find((old) => old.id === id)?.ownedByDevice)

/** A PC that has no destinations for the list yet offers the simulators that are chosen for its other installs. */
const readList = async (): Promise<QueueState> => {
  const list = await installQueueBridge.get()
  for (const item of list.items) if (isRestarted(item)) note(item, { retry: undefined })
  endWithdrawnInstalls(list.items)
  const selection = hub.getState().selectedTargets ?? []
  const isUsable = selection.length > 0 && selectedSimulatorIds(selection).length === selection.length
  if (!list.localSelectionMissing || list.device.hasOtherPrimary || !isUsable) return list
  return installQueueBridge.preferences(selection.map(toQueueTarget))
}

const nextItem = (list: QueueState, tried: ReadonlySet<string>): QueueItem | undefined => {
  const isNext = (item: QueueItem) => !tried.has(item.id) && !notesOn(item).isDeferred && isDue(notesOn(item))
  const item = nextInstallListItem(list.items.filter(isNext))
  return item && installListReady(list, item) && mayStart('listRun') ? item : undefined
}

const runItem = async (item: QueueItem, isCurrent: () => boolean): Promise<RunEnd | 'failed'> => {
  const end = await duringRun(() =>
    during(['list'], () => runInstallListItem(item, runnerContextFor(item, isCurrent))),
  ).catch((failure): 'failed' => {
    if (isCurrent()) note(item, { problem: problemText(failure) })
    return 'failed'
  })
  const { retry, confirmed } = notesOn(item)
  note(item, {
    retry: end === 'failed' ? nextRetry(retry, receivedBytes(item), performance.now()) : undefined,
    confirmed: !end || end === 'deferred' ? undefined : confirmed,
    isDeferred: end === 'deferred' && isCurrent(),
  })
  if (!isCurrent()) return end
  if (end === 'waiting-simulator') {
    note(item, { problem: translate('Simulateur ouvert') })
    showListError(waitingForSimulator())
  }
  return end
}

/** Tries each item once. One that fails holds up no other, and has its turn again in a later pass. */
const workThrough = async (list: QueueState, isCurrent: () => boolean): Promise<void> => {
  const tried = new Set<string>()
  const simulatorsOf = (item: QueueItem) =>
    findQueuedAddon(hub.getState().catalogItems, item)?.compatibility.toSorted().join()
  for (let item = nextItem(list, tried); item; item = nextItem(list, tried)) {
    const { id } = item
    const simulators = simulatorsOf(item)
    const end = await runItem(item, isCurrent)
    // What is for the same simulator would only wait too.
    const waiting = end === 'waiting-simulator' ? list.items.filter((other) => simulatorsOf(other) === simulators) : []
    for (const other of [{ id }, ...waiting]) tried.add(other.id)
    if (!isCurrent()) return
    list = await readList()
    if (!isCurrent()) return
    hub.setState({ installList: list })
  }
}

/** Such as after this PC was removed on the site. The list and the private channel vanish with the account. */
const reportEndedSession = async (): Promise<void> => {
  await readAccount()
  const { hubAccount } = hub.getState()
  if (mustReconnect(hubAccount)) showNotice(translate(reconnectText(hubAccount)))
}

/** Ends when the list has been read; the installs go on. A pass during the run of another one only reads. */
export const runInstallListPass = async (): Promise<void> => {
  const state = hub.getState()
  if (!isWatched(state) || state.work.has('listRequest') || state.targetChoice?.purpose === 'simulator-settings') return
  const generation = listGeneration.current
  const isCurrent = () => listGeneration.isCurrent(generation) && isWatched(hub.getState())
  const showFailure = () => {
    if (!isCurrent()) return
    showListError(
      translate(
        'La liste n’a pas pu être synchronisée. Vérifiez la connexion et actualisez-la. Les demandes restent conservées sur votre compte.',
      ),
    )
  }
  try {
    const installList = await readList()
    if (!isCurrent()) return
    hub.setState({ installList, listError: '' })
    workThrough(installList, isCurrent).catch(showFailure)
  } catch (failure) {
    if (isCurrent() && /authorization-expired/.test(errorText(failure))) await reportEndedSession()
    showFailure()
  }
}

/** Tries at once what waits for its next try. */
export const refreshInstallList = (): Promise<void> => {
  for (const id of Object.keys(hub.getState().listNotes)) note({ id }, { retry: undefined })
  reloadRegistry().catch(() => undefined) // the disk of a destination may be missing, or back
  return runInstallListPass()
}

export const chooseDeferredItem = (item: QueueItem): Promise<void> => {
  note(item, { isDeferred: false })
  return runInstallListPass()
}

const startOver = (installList: QueueState | null): void => hub.setState({ installList, listError: '', listNotes: {} })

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
      'Les destinations n’ont pas pu être confirmées. Actualisez la liste, puis réessayez. Si un autre PC reçoit votre liste, consultez le Hub sur l’autre ordinateur.',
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
