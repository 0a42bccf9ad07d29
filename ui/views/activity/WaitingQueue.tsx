import { memo } from 'react'
import { stopRun } from '../../actions/install/run'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { SimulatorBadge } from '../catalog/AddonState'

/** The installs of a batch that have not started yet. */
export const WaitingQueueSection = memo(() => {
  const { active, pending } = useHub((state) => state.downloadQueue)
  if (pending.length === 0) return null
  return (
    <section className="waiting panel" aria-label={translate('File d’attente')}>
      <div className="panel-head">
        <strong>
          {pending.length} {translate('en attente')}
        </strong>
        <button type="button" className="text-button quiet flush" onClick={stopRun}>
          {translate('Annuler la file restante')}
        </button>
      </div>
      <ul className="scrolls">
        {pending.map(({ addonName, simulatorId }, position) => (
          // counted from the end: the queue empties from its head, and the other rows stay as they are
          <li key={pending.length - position}>
            <span>{addonName}</span>
            <SimulatorBadge id={simulatorId} />
          </li>
        ))}
      </ul>
      <p className="note">
        {translate('Les prochains téléchargements démarreront automatiquement. Les dépendances passent en premier.')}
      </p>
      {active > 0 && (
        <p className="note">{translate('Annuler une opération du lot empêche aussi les suivantes de démarrer.')}</p>
      )}
    </section>
  )
})
