// Search and filters of the installed add-ons.
import type { NativeRegistryEntry } from '../../bridge/records'
import { normalizeSearchText, wordMatcher } from '../../lib/text-rules'
import { isUnhydratedCard } from '../catalog/addon'
import { simulatorSearchWords } from '../catalog/filter'
import type { IntegrityState } from '../install/install-state'
import type { InstalledAddonGroup } from '../install/installations'

export type LibraryGroup = InstalledAddonGroup & { integrity: IntegrityState }

export type LibraryFilters = { query: string; filter: 'all' | 'updates' | 'repairs' | 'current' }
export const noLibraryFilters: LibraryFilters = { query: '', filter: 'all' }

export const needsRepair = ({ integrity }: LibraryGroup): boolean => integrity.status === 'repair'

const filters: Record<LibraryFilters['filter'], (group: LibraryGroup) => boolean> = {
  all: () => true,
  updates: ({ updateAvailable }) => updateAvailable,
  repairs: needsRepair,
  // a card does not know its files yet, so "unknown" is the best that it can be
  current: ({ addon, updateAvailable, integrity: { status } }) =>
    !updateAvailable && (status === 'healthy' || (status === 'unknown' && isUnhydratedCard(addon))),
}

const searchText = (record: NativeRegistryEntry, ...more: (string | undefined)[]): string =>
  normalizeSearchText(
    [record.packageName, simulatorSearchWords(record.simulatorId ?? ''), record.version, ...more].join(' '),
  )

export const filterInstalledGroups = (
  groups: readonly LibraryGroup[],
  { query, filter }: LibraryFilters,
): LibraryGroup[] => {
  const matches = wordMatcher(query)
  const isFound = ({ addon, record }: LibraryGroup) =>
    matches(searchText(record, addon.name, addon.author, addon.region, addon.package.rootFolder, ...addon.tags))
  return groups.filter((group) => filters[filter](group) && (query === '' || isFound(group)))
}

/** Without a catalogue entry there is no state to filter by. */
export const filterUncatalogued = (
  installations: readonly NativeRegistryEntry[],
  { query, filter }: LibraryFilters,
): NativeRegistryEntry[] => {
  const matches = wordMatcher(query)
  return filter === 'all' ? installations.filter((record) => matches(searchText(record))) : []
}
