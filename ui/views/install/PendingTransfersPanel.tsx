import './resume.css'
import { CirclePause, Play } from 'lucide-react'
import { giveUpTransfer } from '../../actions/install/pending-transfers'
import { resumePendingTransfer } from '../../actions/install/resume'
import { translate } from '../../i18n/translate'
import { useShallow } from '../../lib/store'
import { simulatorNames } from '../../rules/catalog/simulators'
import { isRunning } from '../../rules/install/operation-record'
import { mayStart } from '../../state/busy'
import { type HubState, useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { RelativeTime } from '../../widgets/RelativeTime'

const interrupted = ({ pendingTransfers, operations }: HubState) =>
  pendingTransfers.filter(
    ({ key }) => !operations.some((record) => isRunning(record) && record.pendingTransfer?.key === key),
  )

export const PendingTransfersPanel = () => {
  const entries = useHub(useShallow(interrupted))
  const busy = useHub((state) => !mayStart('resume', state) || state.work.has('catalogLoad'))
  if (entries.length === 0) return null
  return (
    <section className="resume panel" aria-labelledby="resume-title">
      <h2 id="resume-title">{translate('Téléchargements à reprendre')}</h2>
      <p className="note">
        {translate(
          'Ces transferts ont été interrompus. Le Hub vérifiera la version et le simulateur avant de reprendre les fichiers disponibles.',
        )}
      </p>
      <ul className="scrolls">
        {entries.map((entry) => (
          <li key={entry.key} className="row">
            <Icon of={CirclePause} />
            <div>
              <p>
                <strong>{entry.name}</strong>{' '}
                <span className="note">
                  {entry.version} · {simulatorNames[entry.simulatorId]}
                </span>
              </p>
              <p className="note">
                <RelativeTime time={entry.savedAt} label={translate('Enregistré')} />
              </p>
            </div>
            <div>
              <Button className="text-button quiet" disabled={busy} onClick={() => giveUpTransfer(entry)}>
                {translate('Retirer de la liste')}
              </Button>
              <Button className="button" disabled={busy} onClick={() => resumePendingTransfer(entry)}>
                <Icon of={Play} />
                {translate('Reprendre')}
              </Button>
            </div>
          </li>
        ))}
      </ul>
    </section>
  )
}
