// The order in which add-ons and the add-ons that they require are installed: dependencies first.
import type { CatalogAddon } from '../catalog/addon'

/** What cannot be had is left out: a dependency never keeps its add-on from being installed. */
export const orderDependencies = (
  addons: readonly CatalogAddon[],
  catalog: readonly CatalogAddon[],
  isInstalled: (addonId: string) => boolean,
): CatalogAddon[] => {
  const catalogById = new Map(catalog.map((addon) => [addon.id, addon]))
  const visited = new Set<string>()
  const ordered: CatalogAddon[] = []

  const visit = (addon: CatalogAddon): void => {
    if (visited.has(addon.id)) return
    visited.add(addon.id)
    for (const { kind, required, addonId } of addon.package.dependencies) {
      if (kind !== 'addon' || !required || !addonId || isInstalled(addonId)) continue
      const needed = catalogById.get(addonId)
      if (needed?.package.downloadUrl && needed.package.sha256) visit(needed)
    }
    ordered.push(addon)
  }

  addons.forEach(visit)
  return ordered
}
