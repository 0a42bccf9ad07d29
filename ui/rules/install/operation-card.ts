// What the card of an operation says, and how the activity counts and filters its records.
import type { InstallProgressEvent } from '../../bridge/records'
import { formatCount, formatDuration, formatTransferBytes } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { redactDiagnosticText } from '../support/redact'
import { isInstallKind, isRunning, type OperationAction, type OperationRecord } from './operation-record'
import { failureLabel, isCount, operationMessage, stageLabel } from './progress'

/** Files of his own, and not a folder that he chose to move. */
export const hasKeptFiles = ({ action, quarantinePaths }: OperationRecord): boolean =>
  quarantinePaths !== undefined && action !== 'resolve'

const setAsideText = (record: OperationRecord): string => {
  const paths = record.quarantinePaths?.join(', ')
  if (!paths) return ''
  return hasKeptFiles(record)
    ? translate(
        'Vos fichiers modifiés ou personnels sont conservés. Reprenez ce qu’il vous faut avant de supprimer ce dossier : {0}',
        paths,
      )
    : translate('Fichiers mis de côté, qui occupent de l’espace disque jusqu’à ce que vous les supprimiez : {0}', paths)
}

/** A scan of a Community folder counts add-ons. */
const scanProgress = (record: OperationRecord): string | undefined => {
  const { filesProcessed, totalFiles } = record.transfer ?? {}
  const isScan = isRunning(record) && !isInstallKind(record) && !record.cancelRequested
  return isScan && isCount(filesProcessed) && isCount(totalFiles)
    ? translate('{0} add-on(s) lus sur {1}', formatCount(filesProcessed), formatCount(totalFiles))
    : undefined
}

/** Native messages may quote secrets and control characters. For files that were set aside, it also says where to. */
export const cardMessage = (record: OperationRecord): string =>
  [redactDiagnosticText(operationMessage(record)), setAsideText(record), scanProgress(record)]
    .filter(Boolean)
    .join(' · ')

const actionWords: Partial<Record<OperationAction, string>> = {
  repair: 'Réparation',
  update: 'Mise à jour',
  uninstall: 'Désinstallation',
  review: 'Validation',
}

export const metaLine = ({ simulatorLabel, action, channel }: OperationRecord): string =>
  [simulatorLabel, translate(actionWords[action] ?? ''), channel === 'private' && translate('Version de test')]
    .filter(Boolean)
    .join(' · ')

export const stateText = (record: OperationRecord): string => {
  if (record.status === 'error') return failureLabel(record)
  if (record.status === 'cancelled') return translate('Annulé')
  if (record.status === 'done') return translate('Terminé')
  if (record.cancelRequested) return translate('Annulation en cours…')
  if (record.paused) return translate('En pause')
  if (record.action === 'link') return translate('En attente') // for its install to begin
  if (!isInstallKind(record)) return translate('En cours')
  return record.action === 'uninstall' ? translate('Désinstallation') : stageLabel(record.transfer?.stage)
}

/** Steps, figures and the pause button belong to an install that is going forward. */
export const isAdvancing = (record: OperationRecord): boolean =>
  isRunning(record) && isInstallKind(record) && !record.cancelRequested

export const isVerifying = ({ stage }: InstallProgressEvent): boolean => stage === 'cache' || stage === 'verify'

const outOf = (format: (value: number) => string, processed: number, total: unknown): string =>
  isCount(total) && total > 0 ? `${format(processed)} / ${format(total)}` : format(processed)

/** The figures of the present step, as pairs of French label and value. */
export const transferMetrics = (transfer: InstallProgressEvent, paused = false): [string, string][] => {
  const { bytesProcessed, totalBytes, filesProcessed, totalFiles, bytesPerSecond, elapsedSeconds } = transfer
  const metrics: [string, string][] = []
  const add = (label: string, value: string) => metrics.push([label, value])
  const isDownload = transfer.stage === 'download'

  if (isCount(bytesProcessed)) {
    const label = isDownload ? 'Téléchargé' : isVerifying(transfer) ? 'Vérifié' : 'Préparé'
    add(label, outOf(formatTransferBytes, bytesProcessed, totalBytes))
  }
  if (isCount(filesProcessed)) add('Fichiers', outOf(formatCount, filesProcessed, totalFiles))
  if (!isDownload) return metrics

  const speed = isCount(bytesPerSecond) ? `${formatTransferBytes(bytesPerSecond)}/s` : translate('Mesure en cours…')
  add('Débit', paused ? '—' : speed)
  if (isCount(elapsedSeconds)) add('Temps écoulé', formatDuration(elapsedSeconds))
  const remaining = transfer.estimatedSecondsRemaining
  if (totalBytes && isCount(remaining)) add('Temps restant estimé', paused ? '—' : formatDuration(remaining))
  return metrics
}

// ---- several records -------------------------------------------------------------------------------------------------

export type ActivityFilter = 'all' | 'running' | 'error' | 'done'

/** "done" includes the cancelled ones. */
export const filterOperations = (records: readonly OperationRecord[], filter: ActivityFilter): OperationRecord[] =>
  records.filter(({ status }) => filter === 'all' || filter === (status === 'cancelled' ? 'done' : status))

const summaryTexts = {
  running: '{0} en cours',
  done: '{0} terminé{1}',
  error: '{0} erreur{1}',
  cancelled: '{0} annulé{1}',
}

export const operationsSummary = (records: readonly OperationRecord[]): string =>
  Object.entries(summaryTexts)
    .flatMap(([status, text]) => {
      const count = records.filter((record) => record.status === status).length
      return count > 0 ? translate(text, count, count > 1 ? 's' : '') : []
    })
    .join(' · ')
