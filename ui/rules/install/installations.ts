// What the native registry says is installed, and which add-on of the catalogue each installation belongs to.
import type { NativeRegistryEntry } from '../../bridge/records'
import { groupBy } from '../../lib/group-by'
import { isNative } from '../../lib/settings'
import { isUuidShape } from '../../lib/uuid'
import { compareVersions } from '../../lib/versions'
import type { CatalogAddon } from '../catalog/addon'
import { compareNames } from '../catalog/filter'

/** Installation id → entry; native installations only. Of two with one id, the second's key also names its folder. */
export type InstalledRegistry = ReadonlyMap<string, NativeRegistryEntry>

/** An add-on in one Community folder, with every installation that it has there. */
export type InstalledAddonGroup = {
  addon: CatalogAddon
  record: NativeRegistryEntry
  records: NativeRegistryEntry[]
  updateAvailable: boolean
}

/** Entries written before installations had an id get one from what they are; it stays the same at each reading. */
const installationIdOf = (entry: NativeRegistryEntry): string => {
  if (entry.installationId?.trim()) return entry.installationId.trim()
  const parts = [
    entry.addonId,
    entry.simulatorId || 'unknown-simulator',
    entry.targetToken || entry.targetName || 'unknown-target',
    entry.packageName,
  ]
  return ['legacy-installation', ...parts.map((part) => encodeURIComponent((part ?? '').trim().toLowerCase()))].join(
    ':',
  )
}

/** An entry that is complete already stays the same object, so that what was derived from it is kept. */
const normalizeRegistryEntry = (entry: NativeRegistryEntry): NativeRegistryEntry => {
  const installationId = installationIdOf(entry)
  const { checkedAt, integrityState } = entry
  if (installationId === entry.installationId && checkedAt && integrityState) return entry
  return {
    ...entry,
    installationId,
    checkedAt: checkedAt || entry.installedAt,
    integrityState: integrityState ?? 'unknown',
  }
}

export const indexRegistryEntries = (entries: readonly NativeRegistryEntry[]): InstalledRegistry => {
  const registry = new Map<string, NativeRegistryEntry>()
  for (const entry of entries.filter(isNative)) {
    const id = installationIdOf(entry)
    // A package folder that the user copied to another simulator has brought its id along.
    registry.set(registry.has(id) ? `${id}\n${entry.targetToken}` : id, normalizeRegistryEntry(entry))
  }
  return registry
}

// ---- versions under test --------------------------------------------------------------------------------------------------

const reviewPrefix = 'review-candidate:'

export const isPrivateCandidateRecord = (entry: NativeRegistryEntry): boolean =>
  isNative(entry) && entry.catalogId?.startsWith(reviewPrefix) === true

export const privateCandidateIdOf = (entry: NativeRegistryEntry): string | undefined => {
  const id = isPrivateCandidateRecord(entry) ? entry.catalogId?.slice(reviewPrefix.length) : undefined
  return isUuidShape(id) ? id : undefined
}

// ---- one entry for an add-on ------------------------------------------------------------------------------------------------

const lastChecked = (entries: [NativeRegistryEntry, ...NativeRegistryEntry[]]): NativeRegistryEntry =>
  entries.reduce((latest, entry) => (entry.checkedAt > latest.checkedAt ? entry : latest))

/** Add-on id → its installation in the given folder. Without a folder, the one that was checked last. */
export const installationsForTarget = (
  registry: InstalledRegistry,
  targetToken?: string,
): Map<string, NativeRegistryEntry> => {
  const entries = [...registry.values()].filter((entry) => !targetToken || entry.targetToken === targetToken)
  const groups = groupBy(entries, ({ addonId }) => addonId)
  return new Map([...groups].map(([addonId, group]) => [addonId, targetToken ? group[0] : lastChecked(group)]))
}

/** Every package that an add-on has in one folder. */
export const entriesOn = (
  registry: InstalledRegistry,
  addonId: string,
  targetToken: string | null | undefined,
): NativeRegistryEntry[] =>
  [...registry.values()].filter((entry) => entry.addonId === addonId && entry.targetToken === targetToken)

// ---- the registry beside the catalogue ----------------------------------------------------------------------------------------

export const hasCatalogueUpdate = (addon: CatalogAddon, entry: NativeRegistryEntry): boolean =>
  isNative(entry) && compareVersions(entry.version, addon.version) < 0

const addonAndTarget = ({ addonId, targetToken, simulatorId, targetName }: NativeRegistryEntry) =>
  [addonId, targetToken || `${simulatorId || 'unknown'}\n${targetName}`].join('\n')

/** The folder that stands for the add-on; a bundle has several. */
export const rootFolderOf = ({ package: { rootFolder, packageMappings } }: CatalogAddon): string | undefined =>
  rootFolder || packageMappings?.[0]?.destination

/** By name: the registry's own order changes when it is read again after an install. */
export const installedCatalogueAddons = (
  catalog: readonly CatalogAddon[],
  registry: InstalledRegistry,
): InstalledAddonGroup[] => {
  const addons = new Map(catalog.map((addon) => [addon.id, addon]))
  const entries = [...registry.values()].filter((entry) => !isPrivateCandidateRecord(entry))
  const groups = [...groupBy(entries, addonAndTarget).values()].flatMap((records) => {
    const addon = addons.get(records[0].addonId)
    if (!addon) return []
    const record = records.find(({ packageName }) => packageName === rootFolderOf(addon)) ?? lastChecked(records)
    return { addon, record, records, updateAvailable: records.some((entry) => hasCatalogueUpdate(addon, entry)) }
  })
  return groups.sort((a, b) => compareNames(a.addon.name, b.addon.name))
}

export const addonsWithUpdates = (groups: readonly InstalledAddonGroup[]): InstalledAddonGroup[] =>
  groups.filter(({ updateAvailable }) => updateAvailable)

export const uncataloguedInstallations = (
  catalog: readonly CatalogAddon[],
  registry: InstalledRegistry,
): NativeRegistryEntry[] => {
  const known = new Set(catalog.map(({ id }) => id))
  const entries = [...registry.values()].filter((entry) => !known.has(entry.addonId) || isPrivateCandidateRecord(entry))
  return [...groupBy(entries, addonAndTarget).values()].map(lastChecked)
}

export const latestInstalled = (groups: readonly InstalledAddonGroup[], count = 3): InstalledAddonGroup[] => {
  const time = ({ record }: InstalledAddonGroup) => Date.parse(record.installedAt) || -Infinity
  const newestFirst = (a: InstalledAddonGroup, b: InstalledAddonGroup) => (time(a) === time(b) ? 0 : time(b) - time(a))
  return groups.toSorted(newestFirst).slice(0, Math.max(0, count))
}
