// Runs a batch of installs: dependencies first, several at once, and one failure never stops the others.
import type { SelectedTarget, SimulatorId } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { groupBy, uniqueBy } from '../../lib/group-by'
import { isNative } from '../../lib/settings'
import { errorText } from '../../lib/text-rules'
import { type CatalogAddon, isUnhydratedCard } from '../catalog/addon'
import { hydrateSelection, maxSelectionBytes, maxSelectionSize } from '../catalog/hydrate-selection'
import { dehydrateAddon } from '../catalog/keep-hydrated'
import { orderDependencies } from './dependency-order'
import { evaluateDestination, type InstallAction, isInstalledForPlanning } from './destination-item'
import type { InstallRoot } from './destinations'
import type { InstalledRegistry } from './installations'
import { targetKey } from './targets'

type WaitingInstall = { addonName: string; simulatorId: SimulatorId }
export type DownloadQueue = { active: number; pending: readonly WaitingInstall[] }
export const emptyQueue: DownloadQueue = { active: 0, pending: [] }

export type PlanTotals = { completed: number; failed: number; cancelled: boolean }

type Placed = { addon: CatalogAddon; target: SelectedTarget }

type PlannedInstall = Placed & {
  action: InstallAction
  /** Everything that is planned for the same target. */
  plannedIds: readonly string[]
  catalog: readonly CatalogAddon[]
}

/** The readers are asked again before each start. */
export type PlanContext = {
  catalog: readonly CatalogAddon[]
  registry: () => InstalledRegistry
  concurrency: () => number
  isCancelled: () => boolean
  run: (install: PlannedInstall) => Promise<{ ok: boolean; cancelled?: boolean }>
  onBlocked: (addon: CatalogAddon, target: SelectedTarget, reason: string) => void
  onQueueChange?: (queue: DownloadQueue) => void
  includeDependencies?: boolean
}

type Entry = Placed & { plannedIds: readonly string[] }
type Refuse = (placed: Placed, reason: string) => void

const waitingInstall = ({ addon, target }: Placed): WaitingInstall => ({
  addonName: addon.name,
  simulatorId: target.simulatorId,
})

/** The installs of one target, in dependency order. */
const planTarget = (roots: [InstallRoot, ...InstallRoot[]], context: PlanContext, refuse: Refuse): Entry[] => {
  const { catalog, includeDependencies = true } = context
  const { target } = roots[0]
  const registry = context.registry()
  const isValid =
    isNative(target) &&
    Boolean(target.targetToken && target.logicalTarget) &&
    roots.every(
      (root) => targetKey(root.target) === targetKey(target) && root.target.simulatorId === target.simulatorId,
    )

  const obstacle = (addon: CatalogAddon | undefined): string | undefined => {
    if (!isValid) return translate('La destination choisie n’est plus valide. Relancez la détection des simulateurs.')
    if (!addon)
      return translate('Cet add-on n’est plus disponible dans le catalogue. Actualisez-le avant de continuer.')
    const { action, satisfied, reason } = evaluateDestination(addon, target, registry)
    return action || satisfied
      ? undefined
      : reason || translate('Cet add-on ne peut pas être installé dans la destination choisie.')
  }

  const refused = new Set<string>()
  const addons = uniqueBy(roots, ({ addon }) => addon.id).flatMap((root) => {
    const addon = catalog.find(({ id }) => id === root.addon.id)
    const reason = obstacle(addon)
    if (!reason) return addon ?? []
    refused.add(root.addon.id)
    refuse(root, reason)
    return []
  })
  const isInstalled = (addonId: string) => isInstalledForPlanning(addonId, registry, target, catalog)
  const ordered = includeDependencies ? orderDependencies(addons, catalog, isInstalled) : addons
  const planned = ordered.filter(({ id }) => !refused.has(id))
  const plannedIds = planned.map(({ id }) => id)
  return planned.map((addon) => ({ addon, target, plannedIds }))
}

const requires = ({ addon, target }: Placed, other: Placed): boolean =>
  target === other.target &&
  addon.package.dependencies.some(
    ({ kind, required, addonId }) => kind === 'addon' && required && addonId === other.addon.id,
  )

/** The first entry that waits neither for a dependency nor for the same add-on on another target. */
const nextToStart = (waiting: readonly Entry[], running: readonly Entry[]): Entry | undefined =>
  waiting.find(
    (entry, position) =>
      !running.some(({ addon }) => addon.id === entry.addon.id) &&
      ![...running, ...waiting.slice(0, position)].some((other) => requires(entry, other)),
  )

/** The catalogue must hold the publications of the roots and of their dependencies. */
export const runInstallPlan = async (roots: readonly InstallRoot[], context: PlanContext): Promise<PlanTotals> => {
  const { catalog } = context
  const totals: PlanTotals = { completed: 0, failed: 0, cancelled: false }
  const isStopped = () => (totals.cancelled ||= context.isCancelled())
  const refuse: Refuse = ({ addon, target }, reason) => {
    totals.failed++
    context.onBlocked(addon, target, reason)
  }

  const install = async (entry: Entry): Promise<void> => {
    const { action, satisfied, reason } = evaluateDestination(entry.addon, entry.target, context.registry())
    if (!action && !satisfied) return refuse(entry, reason)
    try {
      const { ok, cancelled } = action ? await context.run({ ...entry, action, catalog }) : { ok: true }
      if (ok) totals.completed++
      else if (cancelled || isStopped()) totals.cancelled = true
      else totals.failed++
    } catch {
      if (!isStopped()) refuse(entry, translate('L’installation n’a pas pu se terminer dans ce simulateur.'))
    }
  }

  const groups = isStopped() ? [] : [...groupBy(roots, (root) => root.targetKey).values()]
  let waiting = groups.flatMap((group) => planTarget(group, context, refuse))
  const running = new Map<Entry, Promise<unknown>>()
  while (true) {
    if (waiting.length > 0 && isStopped()) waiting = []
    const limit = context.concurrency()
    const hasRoom = running.size < (Number.isInteger(limit) && limit >= 1 ? limit : 1)
    const next = hasRoom ? nextToStart(waiting, [...running.keys()]) : undefined
    if (next) {
      waiting = waiting.filter((entry) => entry !== next)
      running.set(
        next,
        install(next).finally(() => running.delete(next)),
      )
      continue
    }
    context.onQueueChange?.({ active: running.size, pending: waiting.map(waitingInstall) })
    if (running.size === 0) return totals
    await Promise.race(running.values())
  }
}

// ---- publications, a chunk at a time ----------------------------------------------------------------------------------

const minChunkRoots = 8

const fitsInMemory = (addons: readonly CatalogAddon[]): boolean =>
  addons.length <= maxSelectionSize &&
  addons.reduce((bytes, addon) => bytes + (addon.catalogEntry?.descriptor.envelopeByteSize ?? 0), 0) <=
    maxSelectionBytes

/** Loads the publications of a few roots, installs them, and goes on: a selection of any size fits in memory. */
export const runHydratingPlan = async (
  roots: readonly InstallRoot[],
  context: PlanContext & { onHydrated: (addons: readonly CatalogAddon[]) => void },
): Promise<PlanTotals> => {
  const { isCancelled, includeDependencies: dependencies, onQueueChange } = context
  const cards = context.catalog.map((addon) => (isUnhydratedCard(addon) ? addon : dehydrateAddon(addon)))
  const totals: PlanTotals = { completed: 0, failed: 0, cancelled: false }
  const isStopped = () => (totals.cancelled ||= isCancelled())
  let chunk: InstallRoot[] = []
  let loaded: CatalogAddon[] = []

  const runChunk = async (later: readonly InstallRoot[]) => {
    const byId = new Map(loaded.map((addon) => [addon.id, addon]))
    context.onHydrated(loaded)
    const { completed, failed, cancelled } = await runInstallPlan(chunk, {
      ...context,
      catalog: cards.map((card) => byId.get(card.id) ?? card),
      onQueueChange: ({ active, pending }) =>
        onQueueChange?.({ active, pending: isCancelled() ? [] : [...pending, ...later.map(waitingInstall)] }),
    })
    totals.completed += completed
    totals.failed += failed
    totals.cancelled ||= cancelled
    chunk = []
    loaded = []
  }

  const load = async ({ addon, target }: InstallRoot): Promise<CatalogAddon[] | undefined> => {
    try {
      const card = cards.filter(({ id }) => id === addon.id)
      const addons = await hydrateSelection(card, cards, { dependencies, isCancelled })
      return addons.filter((other, position) => other !== cards[position])
    } catch (failure) {
      if (isStopped()) return undefined
      totals.failed++
      context.onBlocked(addon, target, errorText(failure) || translate('Cet add-on n’a pas pu être vérifié.'))
      return undefined
    }
  }

  onQueueChange?.({ active: 0, pending: roots.map(waitingInstall) })
  for (const [position, root] of roots.entries()) {
    if (isStopped()) break
    const needed = await load(root)
    if (!needed) continue
    const together = () => uniqueBy([...loaded, ...needed], ({ id }) => id)
    if (chunk.length > 0 && !fitsInMemory(together())) await runChunk(roots.slice(position))
    if (totals.cancelled) break
    chunk.push(root)
    loaded = together()
    // A chunk smaller than the concurrency would leave download slots unused.
    if (chunk.length >= Math.max(minChunkRoots, context.concurrency())) await runChunk(roots.slice(position + 1))
  }
  if (chunk.length > 0 && !isStopped()) await runChunk([])
  onQueueChange?.(emptyQueue)
  return totals
}
