import { checkHubUpdate } from '../../bridge/commands'
import { isNotBuiltYet } from '../../bridge/errors'
import { translate } from '../../i18n/translate'
import { hubVersion, webOrigin } from '../../lib/settings'
import { mayStart, setWork } from '../../state/busy'
import { type HubReleaseStatus, type HubState, hub } from '../../state/hub-state'

const updateManifestUrl = `${webOrigin}/media/talvena-hub/updates/production.json`

const unavailable = (failure: unknown): HubReleaseStatus => ({
  status: 'unavailable',
  checkedAt: new Date().toISOString(),
  currentVersion: hubVersion,
  url: isNotBuiltYet(failure) ? undefined : updateManifestUrl,
  message: 'La vérification des mises à jour est momentanément indisponible. Votre version actuelle reste utilisable.',
  updateAvailable: false,
})

export const checkForHubUpdate = async (): Promise<void> => {
  if (!mayStart('releaseCheck')) return
  setWork('releaseCheck', true)
  const hubRelease = await checkHubUpdate().catch(unavailable)
  setWork('releaseCheck', false)
  hub.setState({ hubRelease })
}

export const describeUpdateStatus = (status: HubReleaseStatus, checking: boolean): string => {
  if (checking || status.status === 'loading') return translate('Recherche des mises à jour…')
  if (status.status !== 'ready') {
    return status.url
      ? translate('Vérification indisponible. Réessayez plus tard.')
      : translate('Les mises à jour automatiques ne sont pas configurées pour cette version.')
  }
  return status.updateAvailable
    ? translate`Version ${status.release?.version ?? 'plus récente'} disponible`
    : translate`Talvena Hub ${status.currentVersion} est à jour`
}

export const updateStatusLine = ({ hubRelease, work }: HubState): string => {
  if (work.has('releaseInstallation')) return translate('Installation et redémarrage…')
  if (work.has('releasePreparation')) return translate('Téléchargement de la mise à jour…')
  return describeUpdateStatus(hubRelease, work.has('releaseCheck'))
}
