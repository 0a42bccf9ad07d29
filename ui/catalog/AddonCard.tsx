import type { NativeRegistryEntry } from '../bridge/records'
import { formatDownloadSize } from '../i18n/format'
import { translate } from '../i18n/translate'
import { useHub } from '../shell/hub-state'
import { AddonArtwork } from './AddonArtwork'
import { InstallStateLine, SimulatorBadges } from './AddonState'
import type { CatalogAddon } from './addon'
import type { IntegrityState } from './install-state'
import { canBeQueued, toggleQueued } from './selection'

type AddonCardProps = {
  addon: CatalogAddon
  entry?: NativeRegistryEntry
  integrity?: IntegrityState
  selected: boolean
  onOpen: (id: string) => void
}

export const AddonCard = ({ addon, entry, integrity, selected, onOpen }: AddonCardProps) => {
  const queued = useHub((state) => state.installSelection.includes(addon.id))
  const running = useHub((state) => state.work.has('run'))
  return (
    <li className="addon-card" data-talv-simulator={addon.compatibility.map((id) => id.replace('-', '')).join(' ')}>
      <button type="button" className="addon-open" aria-pressed={selected} onClick={() => onOpen(addon.id)}>
        <AddonArtwork addon={addon} variant="addon-thumb" />
        <span>
          <strong className="addon-name" title={addon.name}>
            {addon.name}
          </strong>
          <span className="addon-author">{addon.author}</span>
          <span className="addon-meta">
            <InstallStateLine addon={addon} entry={entry} integrity={integrity} />
            <span>{formatDownloadSize(addon)}</span>
            <SimulatorBadges addon={addon} entry={entry} short />
          </span>
        </span>
      </button>
      <input
        type="checkbox"
        className="check"
        checked={queued}
        disabled={running || !(queued || canBeQueued(addon))}
        aria-label={`${translate('Sélectionner : ')}${addon.name}`}
        title={translate(queued ? 'Retirer de la sélection' : 'Ajouter à la sélection')}
        onChange={() => toggleQueued(addon.id)}
      />
    </li>
  )
}
