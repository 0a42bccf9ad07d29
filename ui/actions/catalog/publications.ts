import type { CatalogAddon } from '../../rules/catalog/addon'
import { hydrateCatalogAddon } from '../../rules/catalog/hydrate'
import { keepHydrated } from '../../rules/catalog/keep-hydrated'
import { hub } from '../../state/hub-state'

export const mergePublications = (hydrated: readonly CatalogAddon[]): void =>
  hub.setState(({ catalogItems }) => ({ catalogItems: keepHydrated(catalogItems, hydrated) }))

/** The add-on with its verified publication, which the catalogue gets too. */
export const loadPublication = async (addon: CatalogAddon): Promise<CatalogAddon> => {
  const hydrated = await hydrateCatalogAddon(addon)
  mergePublications([hydrated])
  return hydrated
}
