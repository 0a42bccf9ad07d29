import { LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { clearFinishedOperations } from '../../actions/install/operations'
import { translate } from '../../i18n/translate'
import { type ActivityFilter, filterOperations } from '../../rules/install/operation-card'
import { isRunning, type OperationRecord, shownOperations } from '../../rules/install/operation-record'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { EmptyState } from '../../widgets/EmptyState'
import { Icon } from '../../widgets/Icon'
import { Segments } from '../../widgets/Segments'
import { EndedOperations, OperationCards } from './OperationCard'
import { SessionPlan } from './SessionPlan'
import { WaitingQueueSection } from './WaitingQueue'

const filters: Record<ActivityFilter, { name: string; empty: string }> = {
  all: { name: 'Tout', empty: 'Aucune opération en cours.' },
  running: { name: 'En cours', empty: 'Aucune opération en cours.' },
  error: { name: 'Erreurs', empty: 'Aucune opération en erreur.' },
  done: { name: 'Historique', empty: 'Aucune opération terminée pour le moment.' },
}

type FilterProps = { records: OperationRecord[]; filter: ActivityFilter; onFilter: (filter: ActivityFilter) => void }

const SessionHead = ({ records, filter, onFilter }: FilterProps) => {
  const clear = () => {
    clearFinishedOperations()
    onFilter('all')
  }
  const options = (Object.keys(filters) as ActivityFilter[]).map((value) => {
    const count = filterOperations(records, value).length
    const className = value === 'error' && count > 0 ? 'error' : undefined
    return { value, text: `${translate(filters[value].name)} ${count}`, className }
  })
  return (
    <>
      <header className="session-head">
        <div>
          <p className="eyebrow">{translate('Cette session')}</p>
          <h2>{translate('Téléchargements et opérations')}</h2>
        </div>
        {records.length > 0 && (
          <Button
            className="text-button quiet flush"
            disabled={records.every(isRunning)}
            title={translate(
              'Efface les activités terminées, annulées ou en erreur. Les opérations en cours sont conservées.',
            )}
            onClick={clear}
          >
            {translate('Effacer les activités terminées')}
          </Button>
        )}
      </header>
      {records.length > 0 && (
        <Segments label={translate('Filtrer les opérations')} value={filter} options={options} onChange={onFilter} />
      )}
    </>
  )
}

const NoOperations = ({ records, filter, onFilter }: FilterProps) =>
  records.length === 0 ? (
    <EmptyState
      picture="sky"
      title={translate(filters.all.empty)}
      text={translate('Les téléchargements, installations et mises à jour de cette session apparaîtront ici.')}
    />
  ) : (
    <div className="panel empty history">
      <p>{translate(filters[filter].empty)}</p>
      <button type="button" className="button" onClick={() => onFilter('all')}>
        {translate('Voir toute l’activité')}
      </button>
    </div>
  )

export const ActivityView = () => {
  const operations = useHub((state) => state.operations)
  const [filter, setFilter] = useState<ActivityFilter>('all')
  const records = shownOperations(operations)
  const filtered = filterOperations(records, filter)
  const running = filtered.filter(isRunning)
  const ended = filtered.filter((record) => !isRunning(record))
  // of the running records, only a batch's own is hidden
  const isPreparing = operations.some(isRunning) && !records.some(isRunning)
  const isEmpty = filtered.length === 0 && !(isPreparing && (records.length === 0 || filter === 'running'))
  const filtering = { records, filter, onFilter: setFilter }
  return (
    <div className="activity">
      {running.length > 0 && (
        <div className="running" role="group" aria-label={translate('Opérations en cours')}>
          <OperationCards records={running} />
        </div>
      )}
      {isPreparing && (
        <p className="notice panel" role="status">
          <Icon of={LoaderCircle} turning />
          {translate('Préparation des installations…')}
        </p>
      )}
      <div className="session">
        <section>
          <SessionHead {...filtering} />
          {ended.length > 0 && (
            <div className="panel history">
              <EndedOperations records={ended} filter={filter} />
            </div>
          )}
          {isEmpty && <NoOperations {...filtering} />}
        </section>
        <aside>
          <SessionPlan />
          <WaitingQueueSection />
        </aside>
      </div>
    </div>
  )
}
