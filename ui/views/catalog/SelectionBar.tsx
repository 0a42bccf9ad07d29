import { X } from 'lucide-react'
import { clearSelection, focusSearch } from '../../actions/catalog/selection'
import { installSelection } from '../../actions/install/batch'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { blockedNotice, useMayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'

const hiddenText = (count: number) =>
  count === 1
    ? translate('1 add-on sélectionné hors des filtres.')
    : translate('{0} add-ons sélectionnés hors des filtres.', count)

/** The add-ons gathered for one install. */
export const SelectionBar = ({ found }: { found: readonly CatalogAddon[] }) => {
  const chosen = useHub((state) => state.installSelection)
  const running = useHub((state) => state.work.has('run'))
  const isBlocked = !useMayStart('folderChange')
  if (chosen.length === 0) return null
  const shown = new Set(found.map(({ id }) => id))
  const hidden = chosen.filter((id) => !shown.has(id)).length
  return (
    <div className="selection">
      <span>
        {chosen.length} {translate(chosen.length > 1 ? 'add-ons sélectionnés' : 'add-on sélectionné')}
      </span>
      <Button
        className="button primary"
        disabled={isBlocked}
        title={isBlocked ? blockedNotice() : undefined}
        onClick={installSelection}
      >
        {translate(running ? 'Installation en cours…' : 'Installer')} ({chosen.length})
      </Button>
      <button
        type="button"
        className="icon-button"
        aria-label={translate('Vider la sélection')}
        title={translate('Vider la sélection')}
        onClick={() => {
          clearSelection()
          focusSearch()
        }}
      >
        <Icon of={X} />
      </button>
      {hidden > 0 && <p className="note">{hiddenText(hidden)}</p>}
    </div>
  )
}
