/** The account's "save for later" list, kept fresh while the catalogue is shown. */
import { querySavedAddons, setSavedAddon } from '../../bridge/commands'
import { Generation } from '../../lib/generation'
import { endAll, every, on } from '../../lib/ticker'
import { accountScope } from '../../rules/account/identity'
import { type HubState, hub, type SavedAddons } from '../../state/hub-state'
import { savedAddonsOf } from '../../state/saved-addons'

const refreshPeriodMs = 300_000
const minRefreshGapMs = 30_000

/** Moves with every load and toggle: a load that was overtaken by either is dropped. */
const requests = new Generation()

/** Does nothing once the list of another account has replaced that of `scope`. */
const update = (scope: string, changes: (saved: SavedAddons) => Partial<SavedAddons>) =>
  hub.setState(({ savedAddons: saved }) =>
    saved.scope === scope ? { savedAddons: { ...saved, ...changes(saved) } } : {},
  )

const withMember = (ids: ReadonlySet<string>, id: string, isMember: boolean) =>
  new Set(isMember ? [...ids, id] : [...ids].filter((other) => other !== id))

export const loadSavedAddons = async (): Promise<void> => {
  const state = hub.getState()
  const saved = savedAddonsOf(state)
  if (!saved || saved.pending.size > 0) return
  const scope = accountScope(state.hubAccount)
  const request = requests.next()
  hub.setState({ savedAddons: { ...saved, scope, status: 'loading' } })
  const ids = await querySavedAddons(state.catalogItems.map(({ id }) => id)).catch(() => undefined)
  if (requests.isCurrent(request))
    update(scope, () => (ids ? { ids: new Set(ids), status: 'ready' } : { status: 'error' }))
}

export const toggleSavedAddon = async (id: string): Promise<void> => {
  const saved = savedAddonsOf(hub.getState())
  if (saved?.status !== 'ready' || saved.pending.has(id)) return
  requests.next()
  update(saved.scope, ({ pending }) => ({ pending: withMember(pending, id, true) }))
  const isSaved = await setSavedAddon(id, !saved.ids.has(id)).catch(() => undefined)
  update(saved.scope, ({ ids, pending }) => ({
    pending: withMember(pending, id, false),
    ...(isSaved === undefined ? { status: 'error' } : { status: 'ready', ids: withMember(ids, id, isSaved) }),
  }))
}

const startPeriodicRefresh = (): (() => void) => {
  let lastRefresh = Date.now()
  const refresh = () => {
    if (document.hidden || navigator.onLine === false || Date.now() - lastRefresh < minRefreshGapMs) return
    lastRefresh = Date.now()
    loadSavedAddons()
  }
  return endAll([
    every(refreshPeriodMs, refresh),
    on(window, 'online', refresh),
    on(document, 'visibilitychange', refresh),
  ])
}

/** Hydrating an add-on replaces the list but keeps its ids. */
const haveSameIds = (a: HubState['catalogItems'], b: HubState['catalogItems']) =>
  a === b || (a.length === b.length && a.every(({ id }, index) => id === b[index]?.id))

/** Loads the list when the catalogue opens for a linked account, when either changes, and periodically. */
export const watchSavedAddons = (): (() => void) => {
  let watchedScope = ''
  let stopRefresh: (() => void) | undefined
  const unsubscribe = hub.subscribe((state, previous) => {
    const scope = state.view === 'catalog' ? accountScope(state.hubAccount) : ''
    const hasScopeChanged = scope !== watchedScope
    if (hasScopeChanged) {
      watchedScope = scope
      stopRefresh?.()
      stopRefresh = scope ? startPeriodicRefresh() : undefined
    }
    if (scope && (hasScopeChanged || !haveSameIds(state.catalogItems, previous.catalogItems))) loadSavedAddons()
  })
  return endAll([unsubscribe, () => stopRefresh?.()])
}
