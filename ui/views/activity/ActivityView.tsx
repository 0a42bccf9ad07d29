import './activity.css'
import { CircleAlert, CircleCheck, CircleX, LoaderCircle } from 'lucide-react'
import { clearFinishedOperations, shownOperations } from '../../actions/install/operations'
import { translate } from '../../i18n/translate'
import type { OperationRecord } from '../../rules/install/operation-record'
import { operationMessage } from '../../rules/install/progress'
import { redactDiagnosticText } from '../../rules/support/redact'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { EmptyState } from '../../widgets/EmptyState'
import { Icon } from '../../widgets/Icon'
import { RelativeTime } from '../../widgets/RelativeTime'

const icons = { running: LoaderCircle, done: CircleCheck, error: CircleAlert, cancelled: CircleX }

const Operation = ({ record }: { record: OperationRecord }) => (
  <li className={`row operation operation-history ${record.status}`}>
    <Icon of={icons[record.status]} turning={record.status === 'running'} />
    <div>
      <strong>{record.addonName}</strong>
      <p className="note">{redactDiagnosticText(operationMessage(record))}</p>
    </div>
    <span className="note">
      <RelativeTime time={record.completedAt ?? record.startedAt} />
    </span>
  </li>
)

export const ActivityView = () => {
  const operations = shownOperations(useHub((state) => state.operations))
  if (operations.length === 0) {
    return (
      <EmptyState
        picture="sky"
        title={translate('Aucune opération en cours.')}
        text={translate('Les téléchargements, installations et mises à jour de cette session apparaîtront ici.')}
      />
    )
  }
  const finished = operations.some(({ status }) => status !== 'running')
  return (
    <section aria-labelledby="session-title">
      <header className="session-head">
        <div>
          <p className="eyebrow">{translate('Cette session')}</p>
          <h2 id="session-title">{translate('Téléchargements et opérations')}</h2>
        </div>
        <Button
          className="text-button flush"
          disabled={!finished}
          title={translate(
            'Efface les activités terminées, annulées ou en erreur. Les opérations en cours sont conservées.',
          )}
          onClick={clearFinishedOperations}
        >
          {translate('Effacer les activités terminées')}
        </Button>
      </header>
      <ul className="panel">
        {operations.map((record) => (
          <Operation key={record.id} record={record} />
        ))}
      </ul>
    </section>
  )
}
