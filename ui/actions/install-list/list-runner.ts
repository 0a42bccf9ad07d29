/** One item of the install list, from its preview to the final report. The context does all that has an effect. */
import type { installQueueBridge } from '../../bridge/commands'
import type { CommunityTarget, QueueItem, QueueItemStatus, QueueTarget } from '../../bridge/records'
import { errorText } from '../../lib/text-rules'
import { every } from '../../lib/ticker'
import type { CatalogAddon } from '../../rules/catalog/addon'
import type { PlanTotals } from '../../rules/install/batch-plan'
import type { InstallRoot } from '../../rules/install/destinations'
import {
  fromQueueSimulator,
  isClaimLost,
  isInProgress,
  mayPass,
  queueReasonFromError,
} from '../../rules/install-list/list-state'

/** `failure` is the first thing that went wrong. */
export type RunTotals = PlanTotals & { failure?: unknown }

export type RunnerContext = {
  queue: Pick<typeof installQueueBridge, 'preview' | 'claim' | 'check' | 'status'>
  /** The queued version from a fresh catalogue, with its publication; undefined when it is no longer offered. */
  loadAddon: () => Promise<CatalogAddon | undefined>
  /** Some of the given destinations; undefined when the user postpones the item. */
  confirmTargets: (addon: CatalogAddon, targets: readonly QueueTarget[]) => Promise<readonly QueueTarget[] | undefined>
  detectFolders: () => Promise<CommunityTarget[]>
  /** The reason code when the folder cannot take the add-on; the user has been told why. */
  select: (addon: CatalogAddon, folder: CommunityTarget) => InstallRoot | string
  /** Calls `onInstalling` once the download is over. */
  execute: (root: InstallRoot, onInstalling: () => void) => Promise<RunTotals>
  isCurrent: () => boolean
  /** Ends the install under way. Unless the user has cancelled the item on the site, the Hub will resume it. */
  cancel: (isByUser: boolean) => void
}

export type RunEnd = 'deferred' | 'waiting-simulator' | undefined
type Outcome = [status: QueueItemStatus, reasonCode?: string]

const heartbeatMs = 30_000

/** A report that failed is not followed by another one. */
class ReportFailure extends Error {}

/**
 * Reports the item's phase, which keeps its lease alive. Reports never overlap. A lost claim cancels the install; a
 * heartbeat that gets no answer does not, as long as the lease runs.
 */
class Lease {
  isLost = false
  private phase: 'downloading' | 'installing'
  /** The status that the service last confirmed. */
  private known: QueueItemStatus
  private reports: Promise<unknown> = Promise.resolve()
  private stopTimer = () => {}

  constructor(
    private readonly claim: QueueItem,
    private readonly context: RunnerContext,
  ) {
    this.phase = claim.status === 'installing' ? 'installing' : 'downloading'
    this.known = claim.status
  }

  report = (status: QueueItemStatus, reasonCode?: string): Promise<QueueItem> =>
    this.context.queue.status(this.claim.id, status, reasonCode).catch((cause) => {
      throw new ReportFailure(errorText(cause))
    })

  /** False when the service has the item in another state, or the run is over. */
  private reportPhase = async () => {
    this.known = (await this.report(this.phase)).status
    return this.known === this.phase && this.context.isCurrent()
  }

  private beat = (): void => {
    this.reports = this.reports.then(async () => {
      if (this.isLost) return
      const { phase, claim, context } = this // the answer is to this report, even if the phase moves on meanwhile
      const isRefused = ({ status }: QueueItem) => {
        this.known = status
        return status !== phase
      }
      this.isLost = !context.isCurrent() || (await context.queue.status(claim.id, phase).then(isRefused, isClaimLost))
      if (!this.isLost) return
      this.stopTimer()
      context.cancel(this.known === 'cancelled')
    })
  }

  start = async (): Promise<boolean> => {
    if (!(await this.reportPhase())) return false
    this.stopTimer = every(heartbeatMs, this.beat)
    return true
  }

  beginInstalling = (): void => {
    if (this.phase === 'installing') return
    this.phase = 'installing'
    this.beat()
  }

  /** "completed" must follow "installing". */
  ensureInstalling = async (): Promise<boolean> => {
    this.phase = 'installing'
    return this.known === 'installing' || this.reportPhase()
  }

  end = async (): Promise<void> => {
    this.stopTimer()
    await this.reports
  }
}

/** The claim's destinations that still lack the add-on, or the reason code why one cannot be served. */
const findRoots = async (
  claim: QueueItem,
  addon: CatalogAddon,
  context: RunnerContext,
): Promise<InstallRoot[] | string> => {
  if (claim.localTargets.length === 0) return 'target_unavailable'
  const detected = await context.detectFolders()
  const roots: InstallRoot[] = []
  for (const { simulatorId, targetToken } of claim.localTargets) {
    const [folder, second] = detected.filter(
      (found) =>
        found.exists && found.targetToken === targetToken && found.simulatorId === fromQueueSimulator(simulatorId),
    )
    if (!folder || second) return 'target_unavailable'
    if (await context.queue.check(claim.id, targetToken)) continue
    const root = context.select(addon, folder)
    if (typeof root === 'string') return root
    roots.push(root)
  }
  return roots
}

const installRoots = async (id: string, roots: readonly InstallRoot[], lease: Lease, context: RunnerContext) => {
  let totals: RunTotals = { completed: 0, failed: 0, cancelled: false }
  for (const root of roots) {
    if (lease.isLost || !context.isCurrent()) return { ...totals, cancelled: true }
    // Two simulators may share a folder, which has just received the add-on.
    if (totals.completed > 0 && (await context.queue.check(id, root.target.targetToken))) continue
    const last = await context.execute(root, lease.beginInstalling)
    totals = { ...last, completed: totals.completed + last.completed }
    if (totals.cancelled || totals.failed > 0) break
    if (!lease.isLost && !(await context.queue.check(id, root.target.targetToken))) return { ...totals, failed: 1 }
  }
  return totals
}

/** Undefined when there is nothing left to report: whoever took the claim away knows better, and may offer it again. */
const outcomeOf = async (
  id: string,
  totals: RunTotals,
  lease: Lease,
  { queue }: RunnerContext,
): Promise<Outcome | undefined> => {
  if (lease.isLost) return undefined
  const isInstalledAnyway = async () =>
    totals.completed > 0 && totals.failed === 0 && queue.check(id).catch(() => false)
  if (totals.cancelled && !(await isInstalledAnyway())) return ['cancelled', 'cancelled_by_user']
  return (await lease.ensureInstalling()) ? ['completed'] : undefined
}

const workOnClaim = async (
  claim: QueueItem,
  loadAddon: RunnerContext['loadAddon'],
  context: RunnerContext,
): Promise<RunEnd> => {
  const lease = new Lease(claim, context)
  const work = async (): Promise<Outcome | undefined> => {
    if (await context.queue.check(claim.id))
      return claim.status !== 'downloading' || (await lease.ensureInstalling()) ? ['completed'] : undefined
    const addon = await loadAddon()
    const roots = addon ? await findRoots(claim, addon, context) : 'addon_unavailable'
    if (typeof roots === 'string') return ['blocked', roots]
    if (!(await lease.start())) return undefined
    const totals = await installRoots(claim.id, roots, lease, context)
    await lease.end()
    if (totals.failed > 0 && !lease.isLost) throw totals.failure
    return context.isCurrent() ? outcomeOf(claim.id, totals, lease, context) : undefined
  }

  let outcome: Outcome | undefined
  try {
    outcome = await work()
  } catch (failure) {
    await lease.end()
    if (failure instanceof ReportFailure) throw failure
    const reason = queueReasonFromError(failure)
    if (reason === 'simulator_running') return 'waiting-simulator'
    if (mayPass(failure)) throw failure
    outcome = ['blocked', reason]
  }
  if (outcome && context.isCurrent()) await lease.report(...outcome)
  return undefined
}

/** A failure that may pass leaves the item as it is, and goes to the caller; so does any before or in the claim. */
export const runInstallListItem = async (item: QueueItem, context: RunnerContext): Promise<RunEnd> => {
  const { id, status, ownedByDevice } = item
  let loading: ReturnType<RunnerContext['loadAddon']> | undefined
  const loadAddon = () => (loading ??= context.loadAddon())
  let claim: QueueItem
  try {
    const { targets, resumed, requiresConfirmation } = await context.queue.preview(id)
    let tokens: string[] | null = null
    if (requiresConfirmation && !resumed) {
      const addon = await loadAddon()
      // A version that is no longer offered is claimed unasked, only to be reported as blocked.
      const confirmed = addon ? await context.confirmTargets(addon, targets) : targets
      if (!confirmed) return 'deferred'
      tokens = confirmed.map(({ targetToken }) => targetToken) // the native side checks them against its own
    }
    if (!context.isCurrent()) return undefined
    claim = await context.queue.claim(id, tokens)
  } catch (failure) {
    if (queueReasonFromError(failure) !== 'simulator_running') throw failure
    // The report renews the lease of an item that was begun before: no other PC may take it over.
    if (ownedByDevice && isInProgress(item)) await context.queue.status(id, status).catch(() => undefined)
    return 'waiting-simulator'
  }
  return isInProgress(claim) ? workOnClaim(claim, loadAddon, context) : undefined
}
