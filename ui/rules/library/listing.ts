// The installed add-ons as the library lists them: search, filters, and the reason for a repair.
import type { NativeRegistryEntry } from '../../bridge/records'
import { translate } from '../../i18n/translate'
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

/** Why an installation must be repaired, in the user's words. */
export const repairMessage = ({ records, integrity }: LibraryGroup): string =>
  records.some(({ integrityState }) => integrityState === 'unavailable')
    ? translate('Le dossier de cet add-on est introuvable. Vérifiez que son disque est connecté avant de le réparer.')
    : integrity.message
        .replace(translate('contrôle natif'), translate('contrôle du Hub'))
        .replace(translate('cette cible'), translate('cet emplacement'))
