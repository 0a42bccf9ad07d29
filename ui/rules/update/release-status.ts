/** What is known of the published Hub and of its installer on this PC, and how that is put into words. */
import type { HubReleaseAnswer, PreparedHubUpdate } from '../../bridge/records'
import { formatFileSize } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { upgradeAdvice } from '../install/friendly-errors'

/** The installer on this PC. */
export type IntegrityCheck = {
  status: 'checking' | 'verified' | 'unavailable'
  message: string
  downloadedBytes?: number
  totalBytes?: number
  progress?: number
  cachePath?: string
  cacheHit?: boolean
  sha256?: string
}

export type HubReleaseStatus = Partial<Omit<HubReleaseAnswer, 'status'>> & {
  status: 'loading' | 'ready' | 'unavailable'
  currentVersion: string
  message: string
  updateAvailable: boolean
  integrityCheck?: IntegrityCheck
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

const versionSentence = ({ updateAvailable, release, currentVersion }: HubReleaseStatus): string => {
  if (!updateAvailable) return translate`Talvena Hub est à jour en ${currentVersion}.`
  return release ? translate`Version ${release.version} disponible.` : translate('Version publiée disponible.')
}

const integritySentence = ({ status, cachePath, message }: IntegrityCheck): string =>
  status === 'verified' ? translate(cachePath ? 'Installeur vérifié en cache.' : 'SHA-256 confirmé.') : message

const composeReleaseMessage = (status: HubReleaseStatus, integrityCheck: IntegrityCheck): string =>
  [versionSentence(status), translate('Fichier de mise à jour disponible.'), integritySentence(integrityCheck)].join(
    ' ',
  )

export const withIntegrity = (status: HubReleaseStatus, integrityCheck: IntegrityCheck): HubReleaseStatus => ({
  ...status,
  integrityCheck,
  checkedAt: new Date().toISOString(),
  message: composeReleaseMessage(status, integrityCheck),
})

/** For support. */
export const releaseDetail = (status: HubReleaseStatus): string => {
  const { release, platform, installerCheck, integrityCheck: local } = status
  const labelled = (label: string, value: string | number | undefined) => value && `${label} ${value}`
  return [
    labelled('Installee', status.currentVersion),
    release && `Publiee ${release.version} (${release.channel})`,
    platform && `${platform.id} - ${platform.fileName} - ${formatFileSize(platform.sizeBytes)}`,
    installerCheck && translate`Fichier ${installerCheck.message}`,
    labelled('Integrite', local?.message),
    labelled('Octets lus', local?.downloadedBytes),
    labelled('Octets attendus', local?.totalBytes),
    local?.progress !== undefined && `Progression ${local.progress}%`,
    local?.cacheHit !== undefined && `Cache ${local.cacheHit ? 'hit' : 'new'}`,
    labelled('Chemin', local?.cachePath),
    labelled('SHA calcule', local?.sha256),
    labelled('SHA-256', platform?.sha256),
    labelled('Manifeste', status.url),
  ]
    .filter(Boolean)
    .join(' | ')
}

const identityOf = ({ release, platform }: HubReleaseStatus) =>
  release && platform && JSON.stringify([release.version, platform.sha256, platform.sizeBytes, platform.fileName])

export const isSameRelease = (a: HubReleaseStatus, b: HubReleaseStatus): boolean =>
  identityOf(a) !== undefined && identityOf(a) === identityOf(b)

/** Automatic checks with the same key tell nothing new. */
export const outcomeKey = ({ url, status, release }: HubReleaseStatus): string =>
  [url, status, release?.version ?? 'unknown'].join(':')

/** Undefined when the prepared installer is not the one that `status` announces. */
export const verifiedIntegrity = (
  { sizeBytes, sha256, cachePath, cacheHit, message }: PreparedHubUpdate,
  { platform }: HubReleaseStatus,
): IntegrityCheck | undefined => {
  if (sha256 !== platform?.sha256 || sizeBytes !== platform.sizeBytes) return undefined
  const sizes = { downloadedBytes: sizeBytes, totalBytes: sizeBytes }
  return { status: 'verified', ...sizes, progress: 100, cachePath, cacheHit, sha256, message: translate(message) }
}

export const clampPercent = (percent: number): number => Math.min(100, Math.max(0, Math.round(percent)))

/** The path of an installer that is verified and may be launched. */
export const readyInstaller = ({ integrityCheck }: HubReleaseStatus): string | undefined =>
  integrityCheck?.status === 'verified' ? integrityCheck.cachePath : undefined

/** Why running the offered installer again can't help yet. The Hub doesn't notice when the system has been upgraded. */
export const systemTooOld = ({ failedUpdate, platform }: HubReleaseStatus): string | undefined =>
  failedUpdate && failedUpdate.sha256 === platform?.sha256 ? upgradeAdvice(failedUpdate.reason) : undefined

/** Where the update stands while no check or download is under way. "failed": the download can be tried again. */
export type UpdateStage = 'unknown' | 'current' | 'offered' | 'failed' | 'ready'

export const updateStage = (release: HubReleaseStatus): UpdateStage => {
  if (release.status !== 'ready') return 'unknown'
  if (!release.updateAvailable) return 'current'
  if (readyInstaller(release)) return 'ready'
  return release.integrityCheck?.status === 'unavailable' ? 'failed' : 'offered'
}
