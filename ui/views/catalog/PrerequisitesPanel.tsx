import './prerequisites.css'
import { ChevronRight, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { isNativeRuntime } from '../../bridge/host'
import type { PrerequisiteItem, InstallPrerequisitesReport as PrerequisiteReport } from '../../bridge/records'
import { formatTime } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { friendlyLabel, groupByStatus } from '../../rules/catalog/prerequisites'
import { simulatorNames } from '../../rules/catalog/simulators'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { type Inspection, useInspections, usePrerequisiteTargets } from './use-prerequisites'

/** Prerequisites never block, so nothing here is red. */
const tones = { missing: 'warning', incomplete: 'warning', unverifiable: '', present: 'ok' }

const Item = ({ item: { label, required } }: { item: PrerequisiteItem }) => {
  const friendly = friendlyLabel(label)
  return (
    <li title={friendly && label}>
      {friendly ?? label}
      {!required && <span className="badge">{translate('Facultatif')}</span>}
    </li>
  )
}

const Report = ({ name, report, isLoading }: { name: string; report: PrerequisiteReport; isLoading: boolean }) => {
  const [expanded, setExpanded] = useState(false)
  const groups = groupByStatus(report)
  return (
    <>
      <button
        type="button"
        className="target"
        aria-expanded={expanded}
        aria-busy={isLoading}
        onClick={() => setExpanded(!expanded)}
      >
        <Icon of={ChevronRight} small />
        <span>{name}</span>
        {groups.map(({ status, count }) => (
          <span key={status} className={`badge ${tones[status]}`}>
            {count}
          </span>
        ))}
      </button>
      {expanded && (
        <div className="findings">
          {groups.map(({ status, label, byMessage }) => (
            <section key={status}>
              {groups.length > 1 && <h4 className={`state ${tones[status]}`}>{label}</h4>}
              {[...byMessage].map(([message, items]) => (
                <div key={message}>
                  {message && <p className="note">{translate(message)}</p>}
                  <ul>
                    {items.map((item) => (
                      <Item key={item.id} item={item} />
                    ))}
                  </ul>
                </div>
              ))}
            </section>
          ))}
          <p className="note">
            {translate('Vérifié à ')}
            <time dateTime={report.checkedAt}>{formatTime(report.checkedAt)}</time>
          </p>
        </div>
      )}
    </>
  )
}

const statusTexts: Record<Inspection['status'], string> = {
  impossible:
    'Les prérequis ne peuvent pas être vérifiés pour cette fiche et ce simulateur. Actualisez la fiche pour réessayer.',
  loading: 'Vérification des prérequis sur ce PC…',
  failed: 'La vérification est indisponible pour le moment. Vous pouvez réessayer avec « Actualiser ».',
  done: 'Aucun prérequis particulier n’est indiqué pour cet add-on.',
}

const Simulator = ({ inspection: { target, status, report } }: { inspection: Inspection }) => {
  const name = simulatorNames[target.simulatorId]
  if (report?.items.length) return <Report name={name} report={report} isLoading={status === 'loading'} />
  return (
    <div className="target" aria-busy={status === 'loading'}>
      <span>{name}</span>
      <p className="note">{translate(statusTexts[status])}</p>
    </div>
  )
}

type PanelProps = {
  addon: CatalogAddon
  /** The description has arrived, or never will: the inspection must not hold it up. */
  mayStart: boolean
}

/** For each selected simulator, which of the add-on's dependencies this PC has. */
export const PrerequisitesPanel = ({ addon, mayStart }: PanelProps) => {
  const { targets, message } = usePrerequisiteTargets(addon, mayStart)
  const { inspections, refresh } = useInspections(addon, targets)
  const isLoading = inspections.some(({ status }) => status === 'loading')
  return (
    <section className="prerequisites" aria-labelledby="prerequisites">
      <div className="panel-head">
        <h3 id="prerequisites">{translate('Prérequis de cet add-on')}</h3>
        {isNativeRuntime() && (
          <Button
            className="text-button flush"
            disabled={isLoading || inspections.every(({ status }) => status === 'impossible')}
            onClick={refresh}
          >
            <Icon of={RefreshCw} small turning={isLoading} />
            {translate(isLoading ? 'Vérification…' : 'Actualiser')}
          </Button>
        )}
      </div>
      <p className="note">{translate('Ces informations ne bloquent pas l’installation.')}</p>
      {targets.length === 0 && (
        <p className="no-target" role="status">
          {message}
        </p>
      )}
      {inspections.map((inspection) => (
        <Simulator key={inspection.key} inspection={inspection} />
      ))}
    </section>
  )
}
