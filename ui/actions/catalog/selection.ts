// What the user does in the catalogue: choosing an add-on, filtering, and gathering add-ons for one install.
import type { CatalogAddon } from '../../rules/catalog/addon'
import { type CatalogFilters, noCatalogFilters } from '../../rules/catalog/filter'
import { hydrateWithRefresh } from '../../rules/catalog/hydrate'
import { fetchDisplayCatalog } from '../../rules/catalog/load-catalog'
import { hub } from '../../state/hub-state'
import { applyCatalog, catalogGeneration } from './catalog-loading'
import { mergePublications } from './publications'

export const searchFieldId = 'catalog-search'
export const addonTitleId = 'addon-title'

export const focusSearch = (): void => document.getElementById(searchFieldId)?.focus()

/** The sheet's title takes the focus on a narrow page, where it is below the list, and on a second click. */
export const selectAddon = (selectedAddonId: string, isSecondClick = false): void => {
  hub.setState({ selectedAddonId })
  if (isSecondClick || matchMedia('(max-width: 900px)').matches) {
    requestAnimationFrame(() => document.getElementById(addonTitleId)?.focus())
  }
}

export const changeFilters = (changes: Partial<CatalogFilters>): void =>
  hub.setState(({ catalogFilters }) => ({ catalogFilters: { ...catalogFilters, ...changes } }))

/** The sort order stays. */
const resetFilters = (): void => changeFilters({ ...noCatalogFilters, sort: hub.getState().catalogFilters.sort })

export const clearFilters = (): void => {
  resetFilters()
  focusSearch()
}

/** Selects the add-on and resets the filters, which could hide it. */
export const revealAddon = (addonId?: string): void => {
  resetFilters()
  if (addonId) selectAddon(addonId)
}

export const toggleQueued = (id: string): void =>
  hub.setState(({ installSelection: chosen }) => ({
    installSelection: chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id],
  }))

export const clearSelection = (): void => hub.setState({ installSelection: [] })

/** Loads the verified publication of the chosen add-on into the catalogue. */
export const verifyAddon = async (
  card: CatalogAddon,
  options: { forceRefresh: boolean; isCurrent: () => boolean },
): Promise<void> => {
  const generation = catalogGeneration.current
  const result = await hydrateWithRefresh(card, () => fetchDisplayCatalog(hub.getState().catalogStatus.url), {
    forceRefresh: options.forceRefresh,
    isCurrent: () => options.isCurrent() && catalogGeneration.isCurrent(generation),
  })
  // A newer load has started. It may fail and leave this card in place, so verify it again.
  if (!result && options.isCurrent()) return verifyAddon(card, { ...options, forceRefresh: false })
  const addon = result?.addon
  if (result?.refreshed) applyCatalog(result.refreshed)
  else if (addon) mergePublications([addon])
}
