import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import {
  type CatalogStatus,
  defaultCatalogUrl,
  fetchDisplayCatalog,
  type LoadedCatalog,
} from '../../rules/catalog/load-catalog'
import { setWork } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { updateCount } from '../../state/library'
import { clearNotice, showNotice } from '../../state/navigation'
import { startOperation } from '../install/operations'
import { reloadRegistry, showRegistryFailure } from '../install/registry'

export const catalogGeneration = new Generation()

export const applyCatalog = ({ addons, ...catalogStatus }: LoadedCatalog): void =>
  hub.setState(({ selectedAddonId, installSelection }) => {
    const ids = new Set(addons.map(({ id }) => id))
    return {
      catalogItems: addons,
      catalogStatus,
      installSelection:
        catalogStatus.status === 'ready' ? installSelection.filter((id) => ids.has(id)) : installSelection,
      selectedAddonId: ids.has(selectedAddonId) ? selectedAddonId : (addons[0]?.id ?? ''),
    }
  })

/** A failed load takes nothing away, unless it brought a signed index that must not be trusted. */
const mayApply = ({ status, isRefused }: CatalogStatus): boolean =>
  status === 'ready' || isRefused === true || hub.getState().catalogStatus.status !== 'ready'

/** Only the latest load is applied. */
export const loadCatalog = async (url?: string): Promise<LoadedCatalog> => {
  const generation = catalogGeneration.next()
  setWork('catalogLoad', true)
  try {
    const catalog = await fetchDisplayCatalog(url ?? defaultCatalogUrl)
    if (catalogGeneration.isCurrent(generation) && mayApply(catalog)) applyCatalog(catalog)
    if (catalogGeneration.isCurrent(generation) && !url) hub.setState({ linkedCatalog: null })
    return catalog
  } finally {
    if (catalogGeneration.isCurrent(generation)) setWork('catalogLoad', false)
  }
}

/** The refresh button: the same load, recorded in the activity. It also reads what is installed. */
export const refreshCatalogActivity = async (): Promise<void> => {
  clearNotice()
  const operation = startOperation({
    id: `scan-catalog-${Date.now()}`,
    addonId: 'catalog',
    addonName: translate('Catalogue Talvena'),
    action: 'scan',
    message: translate('Synchronisation du catalogue'),
  })
  try {
    const [catalog, registryFailure] = await Promise.all([loadCatalog(), reloadRegistry().catch(showRegistryFailure)])
    const updates = updateCount(hub.getState())
    if (catalog.status === 'fallback') {
      operation.finish('error', catalog.message, catalog.technicalDetail)
      if (hub.getState().catalogStatus.status === 'ready') showNotice(catalog.message) // else the empty catalogue says it
    } else if (registryFailure) operation.finish('error', 'Synchronisation interrompue', registryFailure)
    else if (updates > 0) operation.finish('done', translate`${updates} mise(s) à jour disponible(s)`)
    else operation.finish('done', translate('Catalogue à jour'))
  } catch {
    operation.finish('error', 'Synchronisation interrompue')
  }
}
