import './catalog.css'
import { RefreshCw } from 'lucide-react'
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { translate } from '../i18n/translate'
import { refreshCatalogActivity } from '../shell/catalog-loading'
import { useHub } from '../shell/hub-state'
import { EmptyState } from '../shell/parts/EmptyState'
import { Icon } from '../shell/parts/Icon'
import { Pager, usePages } from '../shell/parts/Pager'
import { AddonCard } from './AddonCard'
import { AddonDetail, type Verification } from './AddonDetail'
import { type CatalogAddon, isHydratable } from './addon'
import { CatalogTools } from './CatalogTools'
import { filterCatalog, prepareSearch } from './filter'
import { groupIntegrityState } from './install-state'
import { installationsForTarget } from './installations'
import type { CatalogStatus } from './load-catalog'
import { SelectionBar } from './SelectionBar'
import { clearFilters, selectAddon, verifyAddon } from './selection'

// ---- without add-ons -----------------------------------------------------------------------------------------------

const emptyTexts = ({ status, availabilityReason }: CatalogStatus, isLoading: boolean) => {
  if (isLoading || status === 'loading') {
    return { title: 'Chargement du catalogue…', text: 'Les add-ons se chargent. Patientez un instant.' }
  }
  if (availabilityReason) {
    return {
      title: 'Aucun add-on disponible',
      text: 'Aucun add-on n’est disponible pour le moment. Vous pourrez retrouver les nouveautés ici.',
    }
  }
  if (status === 'fallback') {
    return {
      title: 'Catalogue indisponible',
      text: 'Vérifiez votre connexion Internet, puis réessayez. Vos add-ons installés restent sur cet ordinateur.',
    }
  }
  return {
    title: 'Aucun add-on publié pour le moment',
    text: 'Aucun add-on n’est disponible pour le moment. Revenez consulter le catalogue plus tard.',
  }
}

const EmptyCatalog = () => {
  const catalog = useHub((state) => state.catalogStatus)
  const isLoading = useHub((state) => state.work.has('catalogLoad'))
  const { title, text } = emptyTexts(catalog, isLoading)
  const isOut = catalog.status === 'fallback' && !catalog.availabilityReason && !isLoading
  return (
    <div role="status">
      <EmptyState picture={isOut ? 'beacon' : 'sky'} title={translate(title)} text={translate(text)}>
        <button type="button" className="button" disabled={isLoading} onClick={refreshCatalogActivity}>
          <Icon of={RefreshCw} turning={isLoading} />
          {translate('Actualiser le catalogue')}
        </button>
      </EmptyState>
    </div>
  )
}

// ---- list and sheet --------------------------------------------------------------------------------------------------

/** Verifies the chosen add-on's publication; a retry asks for a new catalogue first. */
const useVerification = (addon: CatalogAddon | undefined): Verification => {
  const [failed, setFailed] = useState<CatalogAddon>()
  const [retried, setRetried] = useState<{ addon?: CatalogAddon }>({})
  // before painting: a publication that is known already shows at once
  useLayoutEffect(() => {
    if (!addon || !isHydratable(addon)) return
    let isCurrent = true
    setFailed(undefined)
    verifyAddon(addon, { forceRefresh: retried.addon === addon, isCurrent: () => isCurrent }).catch(() => {
      if (isCurrent) setFailed(addon)
    })
    return () => {
      isCurrent = false
    }
  }, [addon, retried])
  return { failed: failed !== undefined && failed === addon, retry: () => setRetried({ addon }) }
}

const narrow = '(max-width: 900px)'

const Workspace = () => {
  const addons = useHub((state) => state.catalogItems)
  const filters = useHub((state) => state.catalogFilters)
  const selectedId = useHub((state) => state.selectedAddonId)
  const registry = useHub((state) => state.installedRegistry)
  const target = useHub((state) => state.selectedTarget)
  const search = useRef<HTMLInputElement>(null)
  const title = useRef<HTMLHeadingElement>(null)

  useEffect(() => prepareSearch(addons), [addons])
  const found = useMemo(() => filterCatalog(addons, filters), [addons, filters])
  const installed = useMemo(
    () => (target ? installationsForTarget(registry, target.targetToken) : new Map()),
    [registry, target],
  )
  const selected = addons.find(({ id }) => id === selectedId) ?? addons[0]
  const position = selected ? found.indexOf(selected) : -1
  const pages = usePages(found, {
    size: 24,
    resetOn: JSON.stringify(filters),
    chosen: selected && { id: selected.id, position },
  })
  const verification = useVerification(selected)

  const stateOf = (addon: CatalogAddon) => {
    const entry = installed.get(addon.id)
    if (!entry) return { addon }
    const records = [...registry.values()].filter(
      ({ addonId, targetToken }) => addonId === addon.id && targetToken === entry.targetToken,
    )
    return { addon, entry, integrity: groupIntegrityState(addon, records, undefined, target ?? undefined) }
  }
  const open = (id: string) => {
    selectAddon(id)
    if (matchMedia(narrow).matches) requestAnimationFrame(() => title.current?.focus())
  }
  const clear = () => {
    clearFilters()
    search.current?.focus()
  }

  return (
    <section className="catalog" aria-label={translate('Catalogue')}>
      <div className="catalog-list">
        <div className="catalog-tools">
          <CatalogTools field={search} found={found.length} />
          <Pager pages={pages} />
        </div>
        <SelectionBar found={found} />
        {found.length === 0 ? (
          <div className="no-result">
            <p>{translate('Aucun résultat avec ces filtres.')}</p>
            <button type="button" className="button" onClick={clear}>
              {translate('Effacer les filtres')}
            </button>
          </div>
        ) : (
          <ul className="addon-list" ref={pages.list}>
            {pages.shown.map((addon) => (
              <AddonCard key={addon.id} {...stateOf(addon)} selected={addon === selected} onOpen={open} />
            ))}
          </ul>
        )}
      </div>
      {selected && position >= 0 ? (
        <AddonDetail
          key={selected.id}
          {...stateOf(selected)}
          installed={installed}
          verification={verification}
          title={title}
          onBack={() => search.current?.focus()}
        />
      ) : (
        <div className="detail panel empty">
          <p>{translate('Sélectionnez un add-on pour voir sa fiche et son installation.')}</p>
        </div>
      )}
    </section>
  )
}

export const CatalogView = () => {
  const isEmpty = useHub((state) => state.catalogItems.length === 0)
  return isEmpty ? <EmptyCatalog /> : <Workspace />
}
