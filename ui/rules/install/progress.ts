/** How a running operation is shown: its stage, its steps, and messages in the user's words. */
import type { InstallProgressEvent, InstallStage } from '../../bridge/records'
import { formatFileSize } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { type ErrorRules, firstMatch, friendlyOperationError } from './friendly-errors'
import { isInstallKind, isRunning, type OperationRecord } from './operation-record'

const stageLabels: Record<InstallStage, string> = {
  queued: 'En attente d’une place de téléchargement',
  prepare: 'Préparation',
  cache: 'Vérification des fichiers déjà téléchargés',
  download: 'Téléchargement',
  verify: 'Vérification des fichiers',
  extract: 'Préparation des fichiers',
  manifest: 'Préparation de l’installation',
  deploy: 'Installation dans MSFS',
  done: 'Finalisation',
  cancelled: 'Annulation en cours',
}

export const stageLabel = (stage: InstallStage | undefined): string =>
  translate((stage && stageLabels[stage]) ?? 'Préparation')

export const installSteps = ['Téléchargement', 'Vérification', 'Préparation', 'Installation'] as const

/** The position in `installSteps`; none before the download and after a cancellation. */
export const stageStep = (stage: InstallStage | undefined): number | undefined => {
  const steps: Partial<Record<InstallStage, number>> = {
    download: 0,
    cache: 1,
    verify: 1,
    extract: 2,
    manifest: 3,
    deploy: 3,
    done: 3,
  }
  return stage && steps[stage]
}

export const isCount = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0
const ratio = (processed: unknown, total: unknown): number | undefined =>
  isCount(processed) && isCount(total) && total > 0 ? Math.min(100, Math.floor((processed / total) * 100)) : undefined

/** Of the present step, not of the whole operation. */
export const stagePercent = (record: OperationRecord): number | undefined => {
  if (record.status === 'done') return 100
  if (!isRunning(record) || record.cancelRequested || !record.transfer) return undefined
  const { stage, bytesProcessed, totalBytes, filesProcessed, totalFiles } = record.transfer
  const files = ratio(filesProcessed, totalFiles)
  if (stage === 'extract') return files
  const countsBytes = stage === 'download' || stage === 'verify' || stage === 'cache'
  return countsBytes ? (ratio(bytesProcessed, totalBytes) ?? files) : undefined
}

export const progressSummary = (event: InstallProgressEvent): string =>
  [
    event.totalBytes && `${formatFileSize(event.bytesProcessed)} / ${formatFileSize(event.totalBytes)}`,
    event.totalFiles && translate`${event.filesProcessed ?? 0} / ${event.totalFiles} fichier(s)`,
    event.cacheHit && translate('Cache local'),
  ]
    .filter(Boolean)
    .join(' · ')

// ---- messages -----------------------------------------------------------------------------------------------------

const failureRules: ErrorRules = [
  [
    /insufficient (?:disk )?space|no space left|not enough (?:disk )?space|espace (?:disque )?insuffisant/i,
    'L’espace disque est insuffisant. Libérez de la place, puis réessayez.',
  ],
  [
    /permission denied|access is denied|accès refusé/i,
    'Le Hub ne peut pas accéder au dossier. Vérifiez ses autorisations, puis réessayez.',
  ],
  [
    /connection reset|network (?:error|unreachable)|(?:request|connection|download|network).{0,40}(?:timed? out|timeout)|connexion internet/i,
    'La connexion a été interrompue. Vérifiez votre accès à Internet, puis réessayez.',
  ],
  [
    /sha-?256|checksum|signature (?:is )?invalid|signature invalide/i,
    'Les fichiers n’ont pas passé les vérifications de sécurité. Contactez l’assistance Talvena.',
  ],
  [
    /match its signed size/, // the package was cut short, or something else answered for it
    'Le fichier n’a pas pu être vérifié. L’installation est interrompue. Actualisez le catalogue et réessayez.',
  ],
]
const blockedByDiagnostic: ErrorRules = [
  [
    /diagnostic bloquant/i,
    'Une vérification est nécessaire avant l’installation. Consultez la fiche de l’add-on dans le Catalogue.',
  ],
]

const nativeMessages: Record<string, string> = {
  'Scan en cours': 'Recherche des add-ons installés…',
  'Scan interrompu': 'La recherche des add-ons n’a pas pu être terminée. Réessayez depuis Add-ons installés.',
  'Adoption du dossier': 'Ajout de l’installation à la bibliothèque…',
  'Ecriture du manifeste': 'Enregistrement de l’installation…',
  'Registre local mis a jour': 'Installation enregistrée dans la bibliothèque.',
  Adopte: 'Installation ajoutée à la bibliothèque.',
  'Adoption interrompue':
    'L’installation n’a pas pu être ajoutée. Relancez la détection du dossier MSFS, puis réessayez.',
  Annule: 'Opération annulée.',
}

const technical =
  /sha-?256|checksum|\bmanifest[e]?\b|\buuid\b|\breceipt\b|reçu de validation|\bnati(?:ve|f)\b|\b[0-9a-f]{64}\b|\b[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\b|[a-z]:[\\/]|https?:\/\/|\.tvpkg\b|candidateId|operationId|\b(?:Bearer|Basic)\s|\b(?:token|secret|password|authorization|credential|codeVerifier)\b|\beyJ[A-Za-z0-9_-]+\.[A-Za-z0-9_-]+/i

const withoutTechnicalTerms = ({ action, status }: OperationRecord): string => {
  if (status === 'error') {
    return 'L’opération n’a pas pu être terminée. Contactez l’assistance Talvena si le problème persiste.'
  }
  if (status === 'cancelled') return 'Opération annulée.'
  const done = status === 'done'
  if (action === 'review') {
    return done ? 'Vérification terminée. Consultez le résultat du test.' : 'Vérification en cours…'
  }
  return done ? 'Opération terminée.' : 'Opération en cours…'
}

/** What the user reads about a record. */
export const operationMessage = (record: OperationRecord): string => {
  const { message, detail, status, cancelRequested } = record
  if (isRunning(record) && cancelRequested) return translate('Annulation en cours…')
  if (status === 'error') {
    const text = `${message}\n${detail ?? ''}`.replace(/SHA-256 [0-9a-f]{64}/, '') // the published digest of a Hub update
    const friendly =
      friendlyOperationError(text) ?? firstMatch(failureRules, text) ?? firstMatch(blockedByDiagnostic, message)
    if (friendly) return friendly
  }
  const known = Object.hasOwn(nativeMessages, message) ? nativeMessages[message] : undefined
  if (known) return translate(known)
  return translate(technical.test(message) ? withoutTechnicalTerms(record) : message.trim())
}

/** For the debug mode; mask it before it is shown. */
export const supportDetail = (record: OperationRecord): string => {
  const packageName = record.transfer?.packageName
  const file = packageName && packageName !== 'private-review-candidate' && packageName !== record.addonName
  const lines = [
    record.message !== operationMessage(record) && record.message,
    record.detail,
    file && translate`Fichier : ${packageName}`,
  ]
  return [...new Set(lines.filter(Boolean))].join('\n')
}

export const failureLabel = (record: OperationRecord): string => {
  if (record.action === 'queue' && record.addonId !== 'queue') return translate('Installation bloquée')
  const downloads = isInstallKind(record) && record.action !== 'uninstall'
  return translate(downloads && record.transfer?.stage === 'download' ? 'Téléchargement échoué' : 'Échec')
}
