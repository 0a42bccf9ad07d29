// Search, filters and order of the catalogue. Ten thousand add-ons are filtered at every key press, so that whatever
// does not depend on the query is worked out once.
import type { SimulatorId } from '../../bridge/records'
import { normalizeSearchText, wordMatcher } from '../../lib/text-rules'
import { recordTiming } from '../support/timings'
import type { CatalogAddon } from './addon'

type CatalogSort = 'catalog' | 'newest' | 'name' | 'author'

export type CatalogFilters = {
  query: string
  type: CatalogAddon['type'] | 'all'
  simulator: SimulatorId | 'all'
  /** A tag, or "" for all add-ons. */
  feature: string
  sort: CatalogSort
  savedOnly: boolean
}

export const noCatalogFilters: CatalogFilters = {
  query: '',
  type: 'all',
  simulator: 'all',
  feature: '',
  sort: 'catalog',
  savedOnly: false,
}

export const isFiltered = ({ query, type, simulator, feature, savedOnly }: CatalogFilters): boolean =>
  query !== '' || type !== 'all' || simulator !== 'all' || feature !== '' || savedOnly

export const countAdvancedFilters = ({ type, simulator, feature, sort, savedOnly }: CatalogFilters): number =>
  [type !== 'all', simulator !== 'all', feature !== '', sort !== 'catalog', savedOnly].filter(Boolean).length

/** A simulator is found by its id and by its full name. */
export const simulatorSearchWords = (id: string): string =>
  `${id} ${id.replace('msfs-', 'Microsoft Flight Simulator ')}`

const searchTexts = new WeakMap<CatalogAddon, string>()

const searchTextOf = (addon: CatalogAddon): string => {
  const known = searchTexts.get(addon)
  if (known !== undefined) return known
  const simulators = addon.compatibility.map(simulatorSearchWords)
  const text = normalizeSearchText(
    [addon.name, addon.summary, addon.region, addon.author, ...addon.tags, ...simulators].join(' '),
  )
  searchTexts.set(addon, text)
  return text
}

const sliceMs = 4

/** Works out the search texts in short slices before the first key is pressed. Returns how to stop. */
export const prepareSearch = (addons: readonly CatalogAddon[]): (() => void) => {
  let next = 0
  let timer: ReturnType<typeof setTimeout>
  const work = () => {
    const end = performance.now() + sliceMs
    for (let addon = addons[next]; addon && performance.now() < end; addon = addons[++next]) searchTextOf(addon)
    if (next < addons.length) timer = setTimeout(work)
  }
  timer = setTimeout(work)
  return () => clearTimeout(timer)
}

// ---- order ------------------------------------------------------------------------------------------------------

export const compareNames = new Intl.Collator('fr', { numeric: true, sensitivity: 'base' }).compare
type Sort = Exclude<CatalogSort, 'catalog'>
const textOf = (sort: Sort, addon: CatalogAddon) => addon[sort === 'newest' ? 'updatedAt' : sort]

const positionsBy = (sort: Sort, addons: readonly CatalogAddon[]): number[] => {
  const texts = addons.map((addon) => textOf(sort, addon))
  const positions = [...addons.keys()]
  if (sort === 'newest') {
    const times = texts.map((text) => Date.parse(text) || 0)
    return positions.sort((a, b) => (times[b] ?? 0) - (times[a] ?? 0))
  }
  return positions.sort((a, b) => compareNames(texts[a] ?? '', texts[b] ?? ''))
}

let lastOrder: { sort: Sort; addons: readonly CatalogAddon[]; positions: number[] } | undefined

/** Hydrating an add-on makes a new list in the same order: the positions found for the last one still hold. */
const inOrder = (sort: CatalogSort, addons: readonly CatalogAddon[]): readonly CatalogAddon[] => {
  if (sort === 'catalog') return addons
  const isOrderedAlike = (addon: CatalogAddon, other: CatalogAddon | undefined) =>
    addon === other || (other !== undefined && textOf(sort, addon) === textOf(sort, other))
  const isSameOrder = (known: readonly CatalogAddon[]) =>
    known.length === addons.length && addons.every((addon, index) => isOrderedAlike(addon, known[index]))
  if (lastOrder?.sort !== sort || !isSameOrder(lastOrder.addons)) {
    lastOrder = { sort, addons, positions: positionsBy(sort, addons) }
  }
  return lastOrder.positions.flatMap((position) => addons[position] ?? [])
}

type Search = { addons: readonly CatalogAddon[]; filters: CatalogFilters; savedIds?: ReadonlySet<string> }
let last: (Search & { found: CatalogAddon[] }) | undefined

/** Where to search: a longer query finds nothing that the shorter one before it had not found. */
const searched = ({ addons, filters, savedIds }: Search): readonly CatalogAddon[] => {
  const narrows =
    last?.addons === addons &&
    normalizeSearchText(filters.query).startsWith(normalizeSearchText(last.filters.query)) &&
    JSON.stringify({ ...last.filters, query: '' }) === JSON.stringify({ ...filters, query: '' }) &&
    last.savedIds === savedIds
  return narrows && last ? last.found : inOrder(filters.sort, addons)
}

/** Without `savedIds`, because they are unknown, the filter for saved add-ons lets all pass. */
export const filterCatalog = (
  addons: readonly CatalogAddon[],
  filters: CatalogFilters,
  savedIds?: ReadonlySet<string>,
): CatalogAddon[] => {
  const started = performance.now()
  const { query, type, simulator, feature, savedOnly } = filters
  const isAsked = query.trim() !== '' // without words, no search text has to be worked out
  const matches = wordMatcher(query)
  const found = searched({ addons, filters, savedIds }).filter(
    (addon) =>
      (type === 'all' || addon.type === type) &&
      (simulator === 'all' || addon.compatibility.includes(simulator)) &&
      (feature === '' || addon.tags.includes(feature)) &&
      (!savedOnly || !savedIds || savedIds.has(addon.id)) &&
      (!isAsked || matches(searchTextOf(addon))),
  )
  last = { addons, filters, savedIds, found }
  recordTiming('search', performance.now() - started)
  return found
}
