import './library.css'
import { Compass, Folder } from 'lucide-react'
import type { NativeRegistryEntry } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { navigateTo } from '../../state/navigation'
import { EmptyState } from '../../widgets/EmptyState'
import { Icon } from '../../widgets/Icon'

const simulatorNames: Record<string, string> = { 'msfs-2020': 'MSFS 2020', 'msfs-2024': 'MSFS 2024' }

const Installation = ({ entry }: { entry: NativeRegistryEntry }) => (
  <li className="row">
    <Icon of={Folder} />
    <div>
      <strong>{entry.packageName}</strong>
      <p className="note">
        {translate('Version')} {entry.version}
      </p>
    </div>
    <span className="note">{simulatorNames[entry.simulatorId ?? ''] ?? translate('Dossier sélectionné')}</span>
  </li>
)

export const LibraryView = () => {
  const installations = useHub((state) => state.installedRegistry)
  if (installations.size === 0) {
    return (
      <EmptyState picture="stand" title={translate('Vous n’avez pas encore installé d’add-on avec le Hub.')}>
        <button type="button" className="button primary" onClick={() => navigateTo('catalog')}>
          <Icon of={Compass} />
          {translate('Parcourir le catalogue')}
        </button>
      </EmptyState>
    )
  }
  return (
    <section className="panel">
      <ul aria-label={translate('Installés sur cet ordinateur')}>
        {[...installations].map(([id, entry]) => (
          <Installation key={id} entry={entry} />
        ))}
      </ul>
    </section>
  )
}
