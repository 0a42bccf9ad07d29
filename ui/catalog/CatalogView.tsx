import './catalog.css'
import { RefreshCw } from 'lucide-react'
import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { translate } from '../i18n/translate'
import { refreshCatalogActivity } from '../shell/catalog-loading'
import { useHub } from '../shell/hub-state'
import { EmptyState } from '../shell/parts/EmptyState'
import { Icon } from '../shell/parts/Icon'
import { Pager, usePages } from '../shell/parts/Pager'
import { AddonCard } from './AddonCard'
import { AddonDetail } from './AddonDetail'
import type { CatalogAddon } from './addon'
import { CatalogTools } from './CatalogTools'
import { filterCatalog, prepareSearch } from './filter'
import { installedInFolder } from './install-state'
import type { CatalogStatus } from './load-catalog'
import { SelectionBar } from './SelectionBar'
import { clearFilters } from './selection'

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

const NoResult = () => (
  <div className="no-result">
    <p>{translate('Aucun résultat avec ces filtres.')}</p>
    <button type="button" className="button" onClick={clearFilters}>
      {translate('Effacer les filtres')}
    </button>
  </div>
)

const cardsInOneGo = 4

/** A page of cards is drawn a few at a time, from the top: a key pressed meanwhile never waits for all of them. */
const useCardsInTurn = (shown: readonly CatalogAddon[]): readonly CatalogAddon[] => {
  const [cards, setCards] = useState(shown)
  useEffect(() => {
    let drawn = 0
    let frame = 0
    const drawNext = () => {
      drawn += cardsInOneGo
      setCards((before) => [...shown.slice(0, drawn), ...before.slice(drawn, shown.length)])
      if (drawn < shown.length) frame = requestAnimationFrame(drawNext)
    }
    drawNext()
    return () => cancelAnimationFrame(frame)
  }, [shown])
  return cards
}

const Workspace = () => {
  const addons = useHub((state) => state.catalogItems)
  const selectedId = useHub((state) => state.selectedAddonId)
  // the field shows a key press at once; the list follows when there is time
  const filters = useDeferredValue(useHub((state) => state.catalogFilters))

  const registry = useHub((state) => state.installedRegistry)
  const target = useHub((state) => state.selectedTarget)
  const queued = useHub((state) => state.installSelection)
  const running = useHub((state) => state.work.has('run'))

  useEffect(() => prepareSearch(addons), [addons])
  const installed = useMemo(() => installedInFolder(addons, registry, target), [addons, registry, target])
  const found = useMemo(() => filterCatalog(addons, filters), [addons, filters])
  const selected = addons.find(({ id }) => id === selectedId) ?? addons[0]
  const position = selected ? found.indexOf(selected) : -1
  const pages = usePages(found, {
    size: 24,
    resetOn: JSON.stringify(filters),
    chosen: selected && { id: selected.id, position },
  })
  const cards = useCardsInTurn(pages.shown)
  return (
    <section className="catalog" aria-label={translate('Catalogue')}>
      <div className="catalog-list">
        <div className="catalog-tools">
          <CatalogTools found={found.length} />
          <Pager pages={pages} />
        </div>
        <SelectionBar found={found} />
        {found.length === 0 && <NoResult />}
        <ul className="addon-list" ref={pages.list}>
          {cards.map((addon, place) => (
            // a place keeps its elements: changing their texts is much quicker than making new ones
            <AddonCard
              key={place}
              addon={addon}
              installed={installed.get(addon.id)}
              selected={addon.id === selected?.id}
              queued={queued.includes(addon.id)}
              running={running}
            />
          ))}
        </ul>
      </div>
      <div className="sheet" hidden={position < 0}>
        {selected && <AddonDetail key={selected.id} addon={selected} installed={installed.get(selected.id)} />}
      </div>
      {position < 0 && (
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
