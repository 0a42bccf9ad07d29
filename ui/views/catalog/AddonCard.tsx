import { memo } from 'react'
import { selectAddon, toggleQueued } from '../../actions/catalog/selection'
import { formatDownloadSize } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { installRefusal } from '../../rules/install/install-plan'
import type { InstalledAddon } from '../../rules/install/install-state'
import { AddonArtwork } from './AddonArtwork'
import { InstallStateLine, SimulatorBadges } from './AddonState'
import { SavedAddonButton } from './SavedAddons'

type AddonCardProps = {
  addon: CatalogAddon
  installed?: InstalledAddon
  selected: boolean
  /** Among the add-ons gathered for one install. */
  queued: boolean
  running: boolean
}

/** Memoised: a key press in the search field must not wait for the whole page to render. */
export const AddonCard = memo(({ addon, installed, selected, queued, running }: AddonCardProps) => {
  return (
    <li className="addon-card" data-talv-simulator={addon.compatibility.map((id) => id.replace('-', '')).join(' ')}>
      <button
        type="button"
        className="addon-open"
        aria-pressed={selected}
        onClick={() => selectAddon(addon.id, selected)}
      >
        <AddonArtwork key={addon.id} addon={addon} variant="addon-thumb" />
        <span>
          <strong className="addon-name" title={addon.name}>
            {addon.name}
          </strong>
          <span className="addon-author">{addon.author}</span>
          <span className="addon-meta">
            <InstallStateLine addon={addon} installed={installed} />
            <span>{formatDownloadSize(addon)}</span>
            <span className="simulators">
              <SimulatorBadges addon={addon} installed={installed} short />
            </span>
          </span>
        </span>
      </button>
      <input
        type="checkbox"
        className="check"
        checked={queued}
        disabled={running || (!queued && installRefusal(addon) !== undefined)}
        aria-label={`${translate('Sélectionner : ')}${addon.name}`}
        title={translate(queued ? 'Retirer de la sélection' : 'Ajouter à la sélection')}
        onChange={() => toggleQueued(addon.id)}
      />
      <SavedAddonButton addon={addon} />
    </li>
  )
})
