import { Bookmark } from 'lucide-react'
import { loadSavedAddons, toggleSavedAddon } from '../../actions/account/saved-addons'
import { changeFilters } from '../../actions/catalog/selection'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { useHub } from '../../state/hub-state'
import { savedAddonsOf } from '../../state/saved-addons'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'

export const SavedAddonButton = ({ addon }: { addon: CatalogAddon }) => {
  const saved = useHub(savedAddonsOf)
  if (!saved) return null
  const isSaved = saved.ids.has(addon.id)
  return (
    <Button
      className="icon-button"
      aria-pressed={isSaved}
      aria-label={translate(isSaved ? 'Retirer de Voir plus tard : ' : 'Voir plus tard : ') + addon.name}
      title={translate(isSaved ? 'Retirer de Voir plus tard' : 'Voir plus tard')}
      disabled={saved.status !== 'ready' || saved.pending.has(addon.id)}
      onClick={() => toggleSavedAddon(addon.id)}
    >
      <Icon of={Bookmark} />
    </Button>
  )
}

export const SavedFilter = () => {
  const status = useHub((state) => savedAddonsOf(state)?.status)
  const savedOnly = useHub((state) => state.catalogFilters.savedOnly)
  if (!status) return null
  return (
    <div className="saved-filter">
      <label className="choice">
        <input
          type="checkbox"
          className="check"
          checked={savedOnly}
          onChange={(event) => changeFilters({ savedOnly: event.target.checked })}
        />
        {translate('Voir plus tard')}
      </label>
      <span className="note" role="status">
        {status === 'loading' && translate('Synchronisation…')}
        {status === 'error' && translate('Synchronisation indisponible.')}
      </span>
      {status === 'error' && (
        <Button className="text-button flush" onClick={loadSavedAddons}>
          {translate('Réessayer')}
        </Button>
      )}
    </div>
  )
}
