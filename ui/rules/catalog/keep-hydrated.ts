// How many add-ons of a list stay hydrated: their signed publications are large, and there may be thousands.
import { type CatalogAddon, entryKey, isUnhydratedCard, notInstallable } from './addon'

const maxHydrated = 64
const maxEnvelopeBytes = 16 * 1024 * 1024

export const dehydrateAddon = (addon: CatalogAddon): CatalogAddon => {
  const { catalogEntry: entry, package: hydrated } = addon
  if (!entry) return addon
  return {
    ...addon,
    media: undefined,
    checksum: '',
    packageName: '',
    catalogEntry: { ...entry, hydrated: false },
    hub: notInstallable(),
    package: {
      formatVersion: entry.descriptor.packageProfile,
      minHubVersion: entry.descriptor.minimumHubVersion,
      downloadSizeBytes: hydrated.downloadSizeBytes,
      downloadSizeMb: hydrated.downloadSizeMb,
      dependencies: [],
      conflicts: [],
    },
  }
}

/** Puts the add-ons in the place of their cards. Those just supplied stay hydrated first, then the others in list order. */
export const keepHydrated = (
  list: readonly CatalogAddon[],
  supplied: readonly CatalogAddon[],
): readonly CatalogAddon[] => {
  const byId = new Map(supplied.map((addon) => [addon.id, addon]))
  const replaced = new Set<CatalogAddon>()
  const merged = list.map((addon) => {
    const hydrated = byId.get(addon.id)
    if (!hydrated || !isUnhydratedCard(addon) || entryKey(addon) !== entryKey(hydrated)) return addon
    replaced.add(hydrated)
    return hydrated
  })
  if (replaced.size === 0) return list

  const kept = new Set<CatalogAddon>()
  let bytes = 0
  for (const addon of [...replaced, ...merged]) {
    const size = addon.catalogEntry?.descriptor.envelopeByteSize ?? 0
    if (isUnhydratedCard(addon) || kept.has(addon) || kept.size === maxHydrated || bytes + size > maxEnvelopeBytes)
      continue
    kept.add(addon)
    bytes += size
  }
  return merged.map((addon) => (isUnhydratedCard(addon) || kept.has(addon) ? addon : dehydrateAddon(addon)))
}
