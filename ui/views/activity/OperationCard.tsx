import './activity.css'
import { Check, CircleAlert, CirclePause, LoaderCircle, X } from 'lucide-react'
import { memo, useEffect, useState } from 'react'
import { cancelOperation, togglePause } from '../../actions/install/operations'
import { translate } from '../../i18n/translate'
import {
  cardMessage,
  isAdvancing,
  isVerifying,
  metaLine,
  stateText,
  transferMetrics,
} from '../../rules/install/operation-card'
import { canPause, isInstallKind, isRunning, type OperationRecord } from '../../rules/install/operation-record'
import { installSteps, stagePercent, stageStep, supportDetail } from '../../rules/install/progress'
import { Button } from '../../widgets/Button'
import { Fact } from '../../widgets/Fact'
import { Icon } from '../../widgets/Icon'
import { Pager, usePages } from '../../widgets/Pager'
import { RelativeTime } from '../../widgets/RelativeTime'
import { useInTurn } from '../../widgets/use-in-turn'
import { SupportDetails } from './SupportDetails'

const stallMs = 5000
const stalledFigures = { bytesPerSecond: 0, elapsedSeconds: null, estimatedSecondsRemaining: null }

type CardProps = { record: OperationRecord }

const OperationTime = ({ record }: CardProps) => {
  const end = isRunning(record) ? undefined : record.completedAt
  return <RelativeTime time={end ?? record.startedAt} label={end ? undefined : translate('Début')} />
}

const FinishedCard = ({ record }: CardProps) => {
  const state = stateText(record)
  const message = cardMessage(record)
  const kind = isInstallKind(record) ? '' : 'operation-event'
  return (
    <article className={`operation transfer-operation operation-history row ${kind} ${record.status}`}>
      <Icon of={record.status === 'done' ? Check : X} />
      <div>
        <strong>{record.addonName}</strong>
        <p className="note">{[metaLine(record), message !== state && message].filter(Boolean).join(' · ')}</p>
        <SupportDetails text={supportDetail(record)} />
      </div>
      <p className="note">
        <span>{state}</span>
        <OperationTime record={record} />
      </p>
    </article>
  )
}

// ---- running or failed -----------------------------------------------------------------------------------------------

const Controls = ({ record }: CardProps) => {
  const { addonName, paused, transfer, canCancel, cancelRequested } = record
  const verb = translate(paused ? 'Reprendre' : 'Mettre en pause')
  return (
    <div className="controls">
      {isAdvancing(record) && (paused || transfer?.stage === 'download') && (
        <Button
          className="text-button"
          aria-label={translate('{0} le téléchargement de {1}', verb, addonName)}
          disabled={!canPause(record)}
          onClick={() => togglePause(record)}
        >
          {translate(paused ? 'Reprendre' : 'Pause')}
        </Button>
      )}
      {canCancel && !cancelRequested && (
        <Button
          className="text-button quiet"
          aria-label={translate('Annuler l’opération pour {0}', addonName)}
          onClick={() => cancelOperation(record)}
        >
          {translate('Annuler')}
        </Button>
      )}
    </div>
  )
}

const Steps = memo(({ current = -1, paused }: { current?: number; paused?: boolean }) => (
  <ol aria-label={translate('Étapes de l’installation')}>
    {installSteps.map((step, position) => {
      const isComplete = position < current
      const state = isComplete ? 'terminé' : position > current ? 'à venir' : paused ? 'En pause' : 'en cours'
      return (
        <li
          key={step}
          className={isComplete ? 'complete' : undefined}
          aria-current={position === current ? 'step' : undefined}
          aria-label={`${translate(step)} : ${translate(state)}`}
        >
          {isComplete && <Icon of={Check} />}
          {translate(step)}
        </li>
      )
    })}
  </ol>
))

/** The bar stands over the present step; without one it takes the whole width. */
const Progress = ({ record, percent }: CardProps & { percent?: number }) => {
  const hasSteps = isAdvancing(record) && record.action !== 'uninstall'
  const step = hasSteps ? stageStep(record.transfer?.stage) : undefined
  return (
    <div className="legs" data-leg={step === undefined ? undefined : step + 1}>
      <progress
        max={100}
        value={percent}
        aria-label={translate('Progression de {0}', record.addonName)}
        aria-valuetext={percent === undefined ? stateText(record) : `${stateText(record)} : ${percent} %`}
      />
      {hasSteps && <Steps current={step} paused={record.paused} />}
    </div>
  )
}

/** Progress is reported when bytes arrive, so the last speed would stand there for as long as the connection stalls. */
const useStalled = (transfer: OperationRecord['transfer']): boolean => {
  const [stalled, setStalled] = useState<typeof transfer>()
  useEffect(() => {
    const timer = setTimeout(setStalled, stallMs, transfer)
    return () => clearTimeout(timer)
  }, [transfer])
  return transfer !== undefined && transfer === stalled
}

const Metrics = ({ record: { transfer, paused } }: CardProps) => {
  const isStalled = useStalled(transfer)
  const metrics = transfer ? transferMetrics(isStalled ? { ...transfer, ...stalledFigures } : transfer, paused) : []
  if (metrics.length === 0) return null
  return (
    <dl className="facts metrics-line">
      {metrics.map(([label, value]) => (
        <Fact key={label} label={label}>
          {value}
        </Fact>
      ))}
    </dl>
  )
}

const OpenCard = ({ record }: CardProps) => {
  const running = isRunning(record)
  const state = stateText(record)
  const percent = isInstallKind(record) ? stagePercent(record) : undefined
  const message = isAdvancing(record) ? state : cardMessage(record)
  const icon = !running ? CircleAlert : record.paused ? CirclePause : LoaderCircle
  return (
    <article className={`operation transfer-operation running-card panel ${running ? '' : 'error'}`}>
      <header className="operation-top">
        <Icon of={icon} turning={icon === LoaderCircle} />
        <div>
          <h3 title={record.addonName}>{record.addonName}</h3>
          <p className="note">{metaLine(record)}</p>
          <p className="note">
            <OperationTime record={record} />
          </p>
        </div>
        {running && <Controls record={record} />}
      </header>
      <div className="operation-progress">
        <p className="operation-state">
          {state}
          {percent !== undefined && (
            <>
              <b>{translate`${percent} %`}</b>
              <small>{translate('de cette étape')}</small>
            </>
          )}
        </p>
        {running && isInstallKind(record) && <Progress record={record} percent={percent} />}
        {isAdvancing(record) && <Metrics record={record} />}
      </div>
      {isAdvancing(record) && record.transfer?.cacheHit && isVerifying(record.transfer) && (
        <p className="note outcome">{translate('Fichiers déjà téléchargés · vérification en cours')}</p>
      )}
      {message !== state && <p className="outcome">{message}</p>}
      <SupportDetails text={supportDetail(record)} />
    </article>
  )
}

const Card = memo(({ record }: CardProps) =>
  record.status === 'done' || record.status === 'cancelled' ? (
    <FinishedCard record={record} />
  ) : (
    <OpenCard record={record} />
  ),
)

/** A change of state shows at once. New figures wait for a frame of their own: painting distant cards together is expensive. */
const OperationCard = memo(({ record }: CardProps) => {
  const state = [stateText(record), record.transfer?.stage, record.canCancel, record.pausePending].join()
  return <Card record={useInTurn(record, state)} />
})

type CardsProps = { records: readonly OperationRecord[] }

export const OperationCards = ({ records }: CardsProps) =>
  records.map((record) => <OperationCard key={record.id} record={record} />)

/** A batch keeps all its failures: they show a page at a time. */
export const EndedOperations = ({ records, filter = '' }: CardsProps & { filter?: string }) => {
  const pages = usePages(records, { size: 24, resetOn: filter })
  return (
    <>
      <Pager pages={pages} />
      <OperationCards records={pages.shown} />
    </>
  )
}
