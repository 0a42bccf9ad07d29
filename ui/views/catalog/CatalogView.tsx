import './catalog.css'
import './sheet.css'
import { RefreshCw } from 'lucide-react'
import { memo, type RefObject, useDeferredValue, useEffect, useMemo, useState } from 'react'
import { refreshCatalogActivity } from '../../actions/catalog/catalog-loading'
import { addonTitleId, clearFilters } from '../../actions/catalog/selection'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { filterCatalog, prepareSearch } from '../../rules/catalog/filter'
import type { InstalledAddon } from '../../rules/install/install-state'
import { useHub } from '../../state/hub-state'
import { installedAddons } from '../../state/library'
import { canViewPrivateChannel } from '../../state/review'
import { savedAddonsOf } from '../../state/saved-addons'
import { Button } from '../../widgets/Button'
import { EmptyState } from '../../widgets/EmptyState'
import { Icon } from '../../widgets/Icon'
import { Pager, usePages } from '../../widgets/Pager'
import { PendingInstallPanel } from '../links/PendingInstallPanel'
import { AddonCard } from './AddonCard'
import { AddonDetail } from './AddonDetail'
import { CatalogTools } from './CatalogTools'
import { useEmptyCatalog } from './empty-catalog'
import { SelectionBar } from './SelectionBar'

// ---- without add-ons -----------------------------------------------------------------------------------------------

const EmptyCatalog = () => {
  const { title, text, isLoading, isOut } = useEmptyCatalog()
  return (
    <div role="status">
      <EmptyState picture={isOut ? 'beacon' : 'sky'} title={title} text={text}>
        <Button className="button" disabled={isLoading} onClick={refreshCatalogActivity}>
          <Icon of={RefreshCw} turning={isLoading} />
          {translate('Actualiser le catalogue')}
        </Button>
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

const cardsPerFrame = 2

/** A page of cards is drawn a few at a time, from the top: a key pressed meanwhile never waits for all of them. */
const useCardsInTurn = (shown: readonly CatalogAddon[]): readonly CatalogAddon[] => {
  const [cards, setCards] = useState(shown)
  useEffect(() => {
    const firstStale = cards.findIndex((addon, place) => addon !== shown[place])
    const drawn = firstStale < 0 ? cards.length : firstStale
    if (drawn === shown.length && drawn === cards.length) return
    const next = drawn + cardsPerFrame
    const frame = requestAnimationFrame(() => setCards([...shown.slice(0, next), ...cards.slice(next, shown.length)]))
    return () => cancelAnimationFrame(frame)
  }, [shown, cards])
  return cards
}

type AddonListProps = {
  shown: readonly CatalogAddon[]
  selectedId?: string
  installed: ReadonlyMap<string, InstalledAddon>
  list: RefObject<HTMLUListElement | null>
}

const AddonList = memo(({ shown, selectedId, installed, list }: AddonListProps) => {
  const queued = useHub((state) => state.installSelection)
  const running = useHub((state) => state.work.has('run'))
  return (
    <ul className="addon-list scrolls" ref={list}>
      {useCardsInTurn(shown).map((addon, place) => (
        // keyed by position: updating texts is much quicker than creating elements
        <AddonCard
          key={place}
          addon={addon}
          installed={installed.get(addon.id)}
          selected={addon.id === selectedId}
          queued={queued.includes(addon.id)}
          running={running}
        />
      ))}
    </ul>
  )
})

const typingPauseMs = 300

/** Whether the results hold the selected add-on. Debounced, so that typing does not repaint the large sheet. */
const useSheetShown = (id: string | undefined, isFound: boolean): boolean => {
  const [sheet, setSheet] = useState({ id, isShown: isFound })
  if (sheet.id !== id) setSheet({ id, isShown: isFound })
  useEffect(() => {
    if (sheet.isShown === isFound) return
    const timer = setTimeout(() => setSheet({ id, isShown: isFound }), typingPauseMs)
    return () => clearTimeout(timer)
  }, [sheet, id, isFound])
  return sheet.isShown
}

const Workspace = () => {
  const addons = useHub((state) => state.catalogItems)
  const selectedId = useHub((state) => state.selectedAddonId)
  // the field shows a key press at once; the list follows when there is time
  const filters = useDeferredValue(useHub((state) => state.catalogFilters))
  const installed = useHub(installedAddons)

  useEffect(() => prepareSearch(addons), [addons])
  const savedIds = useHub((state) => (filters.savedOnly ? savedAddonsOf(state)?.ids : undefined))
  const found = useMemo(() => filterCatalog(addons, filters, savedIds), [addons, filters, savedIds])
  const selected = addons.find(({ id }) => id === selectedId) ?? addons[0]
  const isSheetShown = useSheetShown(selected?.id, selected !== undefined && found.includes(selected))
  // deferred like the filters: a link changes both, and its add-on must be looked up in the new results
  const listed = useDeferredValue(selected)
  const pages = usePages(found, {
    size: 24,
    resetOn: JSON.stringify(filters),
    chosen: listed && { id: listed.id, position: found.indexOf(listed) },
  })
  // On a narrow page, the list above the sheet may have grown since the sheet's title took the focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a newly chosen add-on moves the page
  useEffect(() => {
    const title = document.getElementById(addonTitleId)
    if (title && title === document.activeElement) title.scrollIntoView({ block: 'nearest' })
  }, [listed?.id])
  const role = useHub(canViewPrivateChannel) ? 'tabpanel' : undefined
  return (
    <section className="catalog" id="channel-panel-public" role={role} aria-label={translate('Catalogue')}>
      <div className="catalog-list scrolls">
        <div className="catalog-tools">
          <CatalogTools found={found.length} filters={filters} />
          <Pager pages={pages} />
        </div>
        <SelectionBar found={found} />
        {found.length === 0 && <NoResult />}
        <AddonList shown={pages.shown} selectedId={selected?.id} installed={installed} list={pages.list} />
      </div>
      <div className="sheet">
        <div className="chosen" hidden={!isSheetShown}>
          {selected && <AddonDetail key={selected.id} addon={selected} installed={installed.get(selected.id)} />}
          {selected && <PendingInstallPanel addon={selected} />}
        </div>
        {!isSheetShown && (
          <div className="detail scrolls panel empty">
            <p>{translate('Sélectionnez un add-on pour voir sa fiche et son installation.')}</p>
          </div>
        )}
      </div>
    </section>
  )
}

export const CatalogView = () => {
  const isEmpty = useHub((state) => state.catalogItems.length === 0)
  return isEmpty ? <EmptyCatalog /> : <Workspace />
}
