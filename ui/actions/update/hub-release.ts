/** The Hub's own update: looking for it, downloading it, and handing over to its installer. */
import {
  checkHubUpdate,
  inspectHubUpdate,
  launchHubUpdate,
  prepareHubUpdate,
  subscribeInstallProgress,
} from '../../bridge/commands'
import { isCancellation } from '../../bridge/errors'
import { isNativeRuntime } from '../../bridge/host'
import type { InstallProgressEvent } from '../../bridge/records'
import { formatFileSize } from '../../i18n/format'
import { translate, translateNative } from '../../i18n/translate'
import { hubVersion, webOrigin } from '../../lib/settings'
import { readStored, writeStored } from '../../lib/storage'
import { errorText } from '../../lib/text-rules'
import { friendlyError } from '../../rules/install/friendly-errors'
import {
  clampPercent,
  describeUpdateStatus,
  type HubReleaseStatus,
  type IntegrityCheck,
  isSameRelease,
  outcomeKey,
  readyInstaller,
  releaseDetail,
  verifiedIntegrity,
  withIntegrity,
} from '../../rules/update/release-status'
import { during, mayStart, refuseHubFileChange, setWork } from '../../state/busy'
import { type HubState, hub } from '../../state/hub-state'
import { showNotice } from '../../state/navigation'
import { startOperation } from '../install/operations'
import { refreshInstallerCacheStatus } from '../settings/cache-status'
import { recordReleaseStep, releaseRecord } from './release-record'

const updateManifestUrl = `${webOrigin}/media/talvena-hub/updates/production.json`

const unavailable = (): HubReleaseStatus => ({
  status: 'unavailable',
  checkedAt: new Date().toISOString(),
  currentVersion: hubVersion,
  url: updateManifestUrl,
  message: translate(
    'La vérification des mises à jour est momentanément indisponible. Votre version actuelle reste utilisable.',
  ),
  updateAvailable: false,
})

const inUserLanguage = (answer: HubReleaseStatus): HubReleaseStatus => {
  const { updateAvailable, release, message } = answer
  const offer = updateAvailable && release && translate`La version ${release.version} est disponible.`
  return { ...answer, message: offer || translate(message) }
}

/** An installer that was downloaded earlier can be launched at once. */
const inspectCachedInstaller = async (status: HubReleaseStatus): Promise<HubReleaseStatus> => {
  if (status.status !== 'ready' || !status.platform || !status.updateAvailable) return status
  try {
    const prepared = await inspectHubUpdate()
    const integrity = prepared && verifiedIntegrity(prepared, status)
    return integrity ? withIntegrity(status, integrity) : status
  } catch {
    const message = translate('L’installation de cette version depuis le Hub est indisponible pour le moment.')
    return withIntegrity(status, { status: 'unavailable', message })
  }
}

const recordReleaseCheck = (status: HubReleaseStatus, reason: 'manual' | 'auto'): void => {
  if (reason === 'auto') {
    const { seenReleaseOutcomes } = hub.getState()
    if (seenReleaseOutcomes.includes(outcomeKey(status))) return
    hub.setState({ seenReleaseOutcomes: [...seenReleaseOutcomes, outcomeKey(status)] })
  }
  recordReleaseStep(`release-${reason}`, {
    status: status.status === 'ready' ? 'done' : 'error',
    message: status.message,
    detail: releaseDetail(status),
    notifyOnSuccess: reason === 'manual',
  })
}

const toldFailureKey = 'talvena-hub-told-update-failure'

/** The helper could not tell: there was no window. */
const tellFailedUpdate = ({ failedUpdate }: HubReleaseStatus): void => {
  if (!failedUpdate || readStored(toldFailureKey) === failedUpdate.id) return
  writeStored(toldFailureKey, failedUpdate.id)
  const title = translate`Le Hub n’a pas pu être mis à jour vers la version ${failedUpdate.version}.`
  const reason = failedUpdate.reason
    ? translateNative(failedUpdate.reason, friendlyError(failedUpdate.reason))
    : translate('La mise à jour a été interrompue avant sa fin.')
  showNotice(reason, { title })
  recordReleaseStep('release-failed', { addonName: title, status: 'error', message: reason })
}

const runUpdateCheck = async (reason: 'manual' | 'auto'): Promise<void> => {
  if (!mayStart('releaseCheck')) return
  if (reason === 'manual') hub.setState({ updateNotice: { isManual: true, dismissedVersion: '' } })
  await during(['releaseCheck'], async () => {
    const hubRelease = await inspectCachedInstaller(await checkHubUpdate().then(inUserLanguage, unavailable))
    hub.setState({ hubRelease })
    recordReleaseCheck(hubRelease, reason)
    tellFailedUpdate(hubRelease)
  })
}

export const checkForHubUpdate = (): Promise<void> => runUpdateCheck('auto')

/** The user asked: the notice tells the outcome, whatever it is. */
export const refreshHubRelease = (): Promise<void> => runUpdateCheck('manual')

export const hideUpdateNotice = (): void =>
  hub.setState(({ hubRelease }) => ({
    updateNotice: { isManual: false, dismissedVersion: hubRelease.release?.version ?? '' },
  }))

const offerAgain = (): void =>
  hub.setState(({ updateNotice }) => ({ updateNotice: { ...updateNotice, dismissedVersion: '' } }))

const setIntegrity = (started: HubReleaseStatus, integrity: IntegrityCheck): void =>
  hub.setState(({ hubRelease }) =>
    isSameRelease(hubRelease, started) ? { hubRelease: withIntegrity(hubRelease, integrity) } : {},
  )

const integrityOfProgress = (event: InstallProgressEvent): IntegrityCheck => ({
  status: event.stage === 'cancelled' ? 'unavailable' : 'checking',
  downloadedBytes: event.bytesProcessed ?? undefined,
  totalBytes: event.totalBytes ?? undefined,
  progress: clampPercent(event.progress),
  message: translate(event.message),
})

const prepareInstaller = async (operationId: string, started: HubReleaseStatus): Promise<IntegrityCheck> => {
  const unsubscribe = subscribeInstallProgress((event) => {
    if (event.operationId === operationId) setIntegrity(started, integrityOfProgress(event))
  })
  const prepared = await prepareHubUpdate(operationId).finally(unsubscribe)
  if (!prepared) throw new Error(translate('Le Hub n’a pas confirmé la préparation de l’installeur.'))
  const integrity = verifiedIntegrity(prepared, started)
  if (!integrity) throw new Error(translate('La version disponible a changé. Recherchez de nouveau la mise à jour.'))
  return integrity
}

export const downloadHubUpdate = async (): Promise<void> => {
  if (refuseHubFileChange()) return
  if (!isNativeRuntime())
    return showNotice(translate('La préparation de l’installeur nécessite l’application Talvena Hub pour Windows.'))
  const started = hub.getState().hubRelease
  const { platform } = started
  if (!platform) {
    const message = translate('Aucun installeur Hub n’est disponible à vérifier.')
    return recordReleaseStep('release-integrity-missing', { status: 'error', message, detail: releaseDetail(started) })
  }
  await during(['releasePreparation'], async () => {
    offerAgain()
    const record = releaseRecord('release-integrity')
    const operation = startOperation({
      ...record,
      canCancel: true,
      message: translate('Téléchargement de la mise à jour du Hub.'),
      detail: `${platform.fileName} - ${formatFileSize(platform.sizeBytes)}`,
    })
    const end = (status: 'done' | 'error' | 'cancelled', integrity: IntegrityCheck, message = integrity.message) => {
      setIntegrity(started, integrity)
      operation.finish(status, message, releaseDetail(withIntegrity(started, integrity)))
    }
    try {
      end('done', await prepareInstaller(record.id, started))
      offerAgain()
    } catch (failure) {
      const text = errorText(failure) || translate('erreur inconnue')
      const isCancelled = isCancellation(text)
      const message = isCancelled ? 'Preparation installeur annulee.' : `Verification installeur echouee (${text}).`
      const shown = isCancelled ? 'Opération annulée.' : 'Le téléchargement n’a pas abouti. Vous pouvez réessayer.'
      end(isCancelled ? 'cancelled' : 'error', { status: 'unavailable', progress: 100, message }, translate(shown))
    }
  })
  refreshInstallerCacheStatus()
}

/** The refusal of a Hub that its installer did not put in place. Checking again cannot help there. */
const runsFromElsewhere = 'Cette version du Hub se met à jour avec un nouvel installateur Talvena.'
const launchFailed = 'La mise à jour n’a pas pu démarrer. Le Hub reste ouvert ; relancez la recherche de mise à jour.'

/** On success the native side closes the Hub; until then nothing else may start. */
export const installHubUpdate = async (): Promise<void> => {
  if (refuseHubFileChange()) return
  const { hubRelease } = hub.getState()
  const installer = readyInstaller(hubRelease)
  if (!installer) {
    const message = translate('Aucun installeur Hub vérifié n’est prêt à lancer.')
    return recordReleaseStep('release-launch-missing', { status: 'error', message, detail: releaseDetail(hubRelease) })
  }
  setWork('releaseInstallation', true)
  offerAgain()
  try {
    await launchHubUpdate()
    const message = translate('Installation de la mise à jour et redémarrage du Hub.')
    recordReleaseStep('release-launch', { status: 'done', message, detail: installer })
  } catch (failure) {
    setWork('releaseInstallation', false)
    recordReleaseStep('release-launch-error', {
      status: 'error',
      message: "Lancement de l'installeur Hub impossible.",
      detail: errorText(failure) || translate('erreur inconnue'),
    })
    const isElsewhere = errorText(failure) === translateNative(runsFromElsewhere)
    showNotice(translate(isElsewhere ? runsFromElsewhere : launchFailed))
  }
}

export const updateStatusLine = ({ hubRelease, work }: HubState): string => {
  if (work.has('releaseInstallation')) return translate('Installation et redémarrage…')
  if (work.has('releasePreparation')) return translate('Téléchargement de la mise à jour…')
  return describeUpdateStatus(hubRelease, work.has('releaseCheck'))
}
