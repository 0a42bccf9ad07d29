import './drawer.css'
import { translate } from '../../i18n/translate'
import { filterOperations, operationsSummary } from '../../rules/install/operation-card'
import { isInstallKind, type OperationRecord } from '../../rules/install/operation-record'
import { useHub } from '../../state/hub-state'
import { setDrawerOpen } from '../../state/navigation'
import { Dialog } from '../../widgets/Dialog'
import { EndedOperations, OperationCards } from './OperationCard'
import { SessionPlan } from './SessionPlan'
import { WaitingQueueSection } from './WaitingQueue'

type GroupProps = { label: string; title: string; records: OperationRecord[] }

const Group = ({ label, title, records }: GroupProps) =>
  records.length > 0 && (
    <section className="operation-group" aria-label={label}>
      <h3>{title}</h3>
      <EndedOperations records={records} />
    </section>
  )

const footnote = (running: number, all: number): string => {
  if (running > 0) return translate('Les opérations continuent si vous masquez cette fenêtre.')
  if (all > 0) return translate('Retrouvez ces opérations dans Activité.')
  return translate('Lancez une installation depuis le catalogue ou votre liste.')
}

const hide = () => setDrawerOpen(false)

const OpenDrawer = () => {
  const records = useHub((state) => state.operations).filter(isInstallKind)
  const isWaiting = useHub((state) => state.downloadQueue.pending.length > 0)
  const running = filterOperations(records, 'running')
  return (
    <Dialog
      className="transfer-dialog"
      title={translate('Téléchargements et installations')}
      description={translate('Vos add-ons, du téléchargement à l’installation.')}
      closeLabel={translate('Masquer les téléchargements')}
      onClose={hide}
      footer={
        <>
          <p className="note">{footnote(running.length, records.length)}</p>
          <button type="button" className="button" onClick={hide}>
            {translate(running.length > 0 ? 'Masquer' : 'Fermer')}
          </button>
        </>
      }
    >
      <SessionPlan />
      <p className="note" role="status">
        {operationsSummary(records)}
      </p>
      {running.length > 0 && (
        <div className="running">
          <OperationCards records={running} />
        </div>
      )}
      {records.length === 0 && !isWaiting && <p>{translate('Aucun téléchargement pour le moment.')}</p>}
      <WaitingQueueSection />
      <Group
        label={translate('Opérations en erreur')}
        title={translate('Erreurs')}
        records={filterOperations(records, 'error')}
      />
      <Group
        label={translate('Historique des opérations')}
        title={translate('Historique')}
        records={filterOperations(records, 'done')}
      />
    </Dialog>
  )
}

/** Follows the installs above any view but the activity itself. Hiding it stops nothing. */
export const ActivityDrawer = () =>
  useHub(({ drawerOpen, view }) => drawerOpen && view !== 'downloads') && <OpenDrawer />
