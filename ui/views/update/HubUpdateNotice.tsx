import './update.css'
import { Download, RefreshCw, X } from 'lucide-react'
import {
  downloadHubUpdate,
  hideUpdateNotice,
  installHubUpdate,
  refreshHubRelease,
} from '../../actions/update/hub-release'
import { translate } from '../../i18n/translate'
import { isRunning } from '../../rules/install/operation-record'
import { describeUpdateStatus, type HubReleaseStatus, readyInstaller } from '../../rules/update/release-status'
import { mayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'

/** What the user can do next about an available update. */
const offerOf = (status: HubReleaseStatus) => {
  if (status.installerCheck?.status !== 'verified') {
    return {
      title: 'Vérification de la mise à jour nécessaire',
      line: translate(
        'Le fichier de mise à jour n’a pas pu être vérifié. Relancez la vérification avant de le télécharger.',
      ),
      label: 'Relancer la vérification',
      icon: RefreshCw,
      run: refreshHubRelease,
    }
  }
  if (readyInstaller(status)) {
    return {
      title: 'La mise à jour est prête',
      line: translate('Installez-la maintenant. Vos add-ons et vos réglages seront conservés.'),
      label: 'Installer et redémarrer',
      icon: RefreshCw,
      run: installHubUpdate,
    }
  }
  const hasFailed = status.integrityCheck?.status === 'unavailable'
  return {
    title: 'Une nouvelle version du Hub',
    line: hasFailed
      ? translate('Le téléchargement n’a pas abouti. Vous pouvez réessayer.')
      : translate`La version ${status.release?.version} est disponible. Téléchargez-la quand vous le souhaitez.`,
    label: hasFailed ? 'Réessayer' : 'Télécharger',
    icon: Download,
    run: downloadHubUpdate,
  }
}

export const HubUpdateNotice = () => {
  const status = useHub((state) => state.hubRelease)
  const { isManual, dismissedVersion } = useHub((state) => state.updateNotice)
  const isChecking = useHub(({ work }) => work.has('releaseCheck'))
  const isPreparing = useHub(({ work }) => work.has('releasePreparation'))
  const isInstalling = useHub(({ work }) => work.has('releaseInstallation'))
  const isBusy = useHub((state) => !mayStart('folderChange', state) || state.operations.some(isRunning))
  const offer = status.status === 'ready' && status.updateAvailable ? offerOf(status) : undefined
  if (!isManual && (!offer || status.release?.version === dismissedVersion)) return null

  const texts = (): [title: string, line: string] => {
    if (isInstalling) return ['Mise à jour du Hub…', translate('Le Hub va se fermer puis redémarrer.')]
    if (isPreparing) {
      const line = translate`Préparation de la version ${status.release?.version}. Vous pouvez masquer ce message.`
      return ['Téléchargement de la mise à jour', line]
    }
    if (!offer) return ['Mises à jour du Hub', describeUpdateStatus(status, isChecking)]
    return [
      offer.title,
      isBusy ? translate('La mise à jour sera possible à la fin des opérations en cours.') : offer.line,
    ]
  }
  const [title, line] = texts()
  const { integrityCheck } = status
  return (
    <aside className="floating update-notice" aria-label={translate('Mise à jour de Talvena Hub')}>
      <header>
        <Icon of={RefreshCw} turning={isPreparing || isInstalling || isChecking} />
        <h3>{translate(title)}</h3>
        <Button
          className="icon-button"
          aria-label={translate('Masquer la notification de mise à jour')}
          onClick={hideUpdateNotice}
        >
          <Icon of={X} />
        </Button>
      </header>
      <p role="status">{line}</p>
      {isPreparing && (
        <progress
          max={100}
          value={integrityCheck?.status === 'checking' ? integrityCheck.progress : undefined}
          aria-label={translate('Téléchargement de la mise à jour du Hub')}
        />
      )}
      {offer && !isPreparing && !isInstalling && (
        <footer>
          <Button className="button primary" disabled={isBusy || isChecking} onClick={offer.run}>
            <Icon of={offer.icon} />
            {translate(offer.label)}
          </Button>
          <Button className="text-button quiet" onClick={hideUpdateNotice}>
            {translate('Plus tard')}
          </Button>
        </footer>
      )}
      {status.status === 'unavailable' && status.url && !isChecking && (
        <footer>
          <Button className="button" onClick={refreshHubRelease}>
            {translate('Réessayer')}
          </Button>
        </footer>
      )}
    </aside>
  )
}
