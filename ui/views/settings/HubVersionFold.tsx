import { Download, RefreshCw } from 'lucide-react'
import { downloadHubUpdate, installHubUpdate, refreshHubRelease } from '../../actions/update/hub-release'
import { translate } from '../../i18n/translate'
import { readyInstaller } from '../../rules/update/release-status'
import { isInstallationBusy } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'
import { SettingFold } from './Setting'

export const HubVersionFold = () => {
  const release = useHub((state) => state.hubRelease)
  const isRefreshing = useHub(({ work }) => work.has('releaseCheck'))
  const isPreparing = useHub(({ work }) => work.has('releasePreparation'))
  const { status, updateAvailable, installerCheck, integrityCheck } = release
  const isChecking = isRefreshing || isPreparing || status === 'loading'
  const isBusy = useHub(isInstallationBusy) || isChecking
  const hasCheckFailed = installerCheck !== undefined && installerCheck.status !== 'verified'
  const isUnavailable = integrityCheck?.status === 'unavailable'
  const needsVerification = hasCheckFailed || (integrityCheck !== undefined && integrityCheck.status !== 'verified')
  const isReady = updateAvailable && !hasCheckFailed && readyInstaller(release) !== undefined

  const badge = (): string => {
    if (isChecking) return 'Vérification en cours…'
    if (status !== 'ready') return 'Vérification indisponible'
    if (hasCheckFailed) return 'Vérification nécessaire'
    return updateAvailable ? 'Mise à jour disponible' : 'À jour'
  }
  const tone = (): string => {
    if (hasCheckFailed) return 'error'
    return updateAvailable && !isChecking ? 'warning' : ''
  }
  const note = (): string => {
    if (isChecking) return translate('Le Hub vérifie les mises à jour disponibles.')
    if (status === 'ready' && updateAvailable) {
      if (needsVerification) return translate`La version ${release.release?.version} est disponible.`
      if (isReady) return translate('La mise à jour est prête à être installée.')
      return translate('Une nouvelle version est disponible. Téléchargez-la pour mettre le Hub à jour.')
    }
    if (status === 'ready' && !needsVerification) return translate('Vous utilisez la dernière version du Hub.')
    return translate('Vous pouvez relancer la vérification. Votre version actuelle reste utilisable.')
  }
  const warning = hasCheckFailed
    ? 'Le fichier de mise à jour n’a pas pu être validé. Recherchez de nouveau la mise à jour avant de réessayer.'
    : 'L’installation de cette version depuis le Hub est indisponible pour le moment. Vous pouvez relancer la vérification.'

  return (
    <SettingFold
      title={translate('Version du Hub')}
      note={`Talvena Hub ${release.currentVersion}`}
      badge={<span className={`badge ${tone()}`}>{translate(badge())}</span>}
      opens={isChecking || updateAvailable || needsVerification || status !== 'ready'}
    >
      <p>{note()}</p>
      {isPreparing && (
        <div role="status">
          <strong>{translate('Préparation et vérification du fichier…')}</strong>
          <progress
            max={100}
            value={integrityCheck?.progress}
            aria-label={translate('Préparation de la mise à jour')}
          />
        </div>
      )}
      <div className="buttons">
        <Button className="button" disabled={isBusy} onClick={refreshHubRelease}>
          <Icon of={RefreshCw} turning={isRefreshing} />
          {translate('Rechercher une mise à jour')}
        </Button>
        {updateAvailable && !isUnavailable && (
          <Button
            className="button primary"
            disabled={isBusy || needsVerification}
            onClick={isReady ? installHubUpdate : downloadHubUpdate}
          >
            <Icon of={isReady ? RefreshCw : Download} />
            {translate(isReady ? 'Installer et redémarrer' : 'Télécharger la mise à jour')}
          </Button>
        )}
      </div>
      {needsVerification && !isChecking && <Notice warning text={translate(warning)} />}
    </SettingFold>
  )
}
