import { ChevronDown } from 'lucide-react'
import { memo, useMemo, useState } from 'react'
import { changeFilters, clearFilters, searchFieldId } from '../../actions/catalog/selection'
import { translate } from '../../i18n/translate'
import { addonTypes } from '../../rules/catalog/display-index'
import { type CatalogFilters, countAdvancedFilters, isFiltered } from '../../rules/catalog/filter'
import { simulatorIds, simulatorNames } from '../../rules/catalog/simulators'
import { typeNames } from '../../rules/install/words'
import { useHub } from '../../state/hub-state'
import { Choice } from '../../widgets/Choice'
import { Icon } from '../../widgets/Icon'
import { SearchField } from '../../widgets/SearchField'
import { SavedFilter } from './SavedAddons'

const SearchBox = memo(() => (
  <SearchField
    id={searchFieldId}
    label={translate('Rechercher un add-on dans le catalogue')}
    placeholder={translate('Rechercher un add-on…')}
    query={useHub((state) => state.catalogFilters.query)}
    onChange={(query) => changeFilters({ query })}
  />
))

type SelectProps = {
  label: string
  filter: 'type' | 'simulator' | 'feature' | 'sort'
  options: readonly (readonly [value: string, label: string])[]
}

const FilterSelect = ({ label, filter, options }: SelectProps) => {
  const value = useHub((state) => state.catalogFilters[filter])
  const change = (chosen: string) => changeFilters({ [filter]: chosen } as Partial<CatalogFilters>)
  return <Choice label={label} value={value} options={options} onChange={change} />
}

const AdvancedFilters = () => {
  const addons = useHub((state) => state.catalogItems)
  const features = useMemo(
    () => [...new Set(addons.flatMap(({ tags }) => tags))].sort(new Intl.Collator('fr').compare),
    [addons],
  )
  return (
    <div className="advanced">
      <FilterSelect
        label={translate('Type')}
        filter="type"
        options={[
          ['all', translate('Tous les types')],
          ...addonTypes.map((type) => [type, translate(typeNames[type].several)] as const),
        ]}
      />
      <FilterSelect
        label={translate('Simulateur')}
        filter="simulator"
        options={[['all', translate('Tous')], ...simulatorIds.map((id) => [id, simulatorNames[id]] as const)]}
      />
      <FilterSelect
        label={translate('Caractéristique')}
        filter="feature"
        options={[['', translate('Toutes')], ...features.map((tag) => [tag, tag] as const)]}
      />
      <FilterSelect
        label={translate('Trier par')}
        filter="sort"
        options={[
          ['catalog', translate('Ordre du catalogue')],
          ['newest', translate('Modifiés récemment')],
          ['name', translate('Nom')],
          ['author', translate('Auteur')],
        ]}
      />
      <SavedFilter />
    </div>
  )
}

const AdvancedSearch = memo(() => {
  const active = useHub((state) => countAdvancedFilters(state.catalogFilters))
  const [isOpen, setOpen] = useState(false)
  return (
    <details className="fold" onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary className="text-button quiet flush">
        {translate('Recherche avancée')}
        {active > 0 && <span className="badge">{active}</span>}
        <Icon of={ChevronDown} small />
      </summary>
      {isOpen && <AdvancedFilters />}
    </details>
  )
})

type CatalogToolsProps = {
  found: number
  /** The filters that found them: the search field may be ahead. */
  filters: CatalogFilters
}

export const CatalogTools = ({ found, filters }: CatalogToolsProps) => {
  const total = useHub((state) => state.catalogItems.length)
  const filtered = isFiltered(filters)
  return (
    <>
      <SearchBox />
      <AdvancedSearch />
      <p className={filtered && found > 0 ? 'note filtered' : 'note'} role="status">
        {found} {found === 1 ? 'add-on' : 'add-ons'}
        {filtered && ` ${translate('sur')} ${total}`}
      </p>
      {filtered && found > 0 && (
        <button type="button" className="text-button flush" onClick={clearFilters}>
          {translate('Effacer les filtres')}
        </button>
      )}
    </>
  )
}
