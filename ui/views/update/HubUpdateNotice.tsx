import './update.css'
import { Download, type LucideIcon, RefreshCw, X } from 'lucide-react'
import {
  downloadHubUpdate,
  hideUpdateNotice,
  installHubUpdate,
  refreshHubRelease,
} from '../../actions/update/hub-release'
import { translate } from '../../i18n/translate'
import { isRunning } from '../../rules/install/operation-record'
import { describeUpdateStatus, systemTooOld, type UpdateStage, updateStage } from '../../rules/update/release-status'
import { mayStart } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'

type Offer = { title: string; line: string; label: string; icon: LucideIcon; run: () => void }

/** What the user can do next. `{0}` is the new version. */
const offers: Partial<Record<UpdateStage, Offer>> = {
  offered: {
    title: 'Une nouvelle version du Hub',
    line: 'La version {0} est disponible. Téléchargez-la quand vous le souhaitez.',
    label: 'Télécharger',
    icon: Download,
    run: downloadHubUpdate,
  },
  failed: {
    title: 'Une nouvelle version du Hub',
    line: 'Le téléchargement n’a pas abouti. Vous pouvez réessayer.',
    label: 'Réessayer',
    icon: Download,
    run: downloadHubUpdate,
  },
  ready: {
    title: 'La mise à jour est prête',
    line: 'Installez-la maintenant. Vos add-ons et vos réglages seront conservés.',
    label: 'Installer et redémarrer',
    icon: RefreshCw,
    run: installHubUpdate,
  },
}

export const HubUpdateNotice = () => {
  const status = useHub((state) => state.hubRelease)
  const { isManual, dismissedVersion } = useHub((state) => state.updateNotice)
  const isChecking = useHub(({ work }) => work.has('releaseCheck'))
  const isPreparing = useHub(({ work }) => work.has('releasePreparation'))
  const isInstalling = useHub(({ work }) => work.has('releaseInstallation'))
  const isBusy = useHub((state) => !mayStart('folderChange', state) || state.operations.some(isRunning))
  const offer = offers[updateStage(status)]
  const advice = systemTooOld(status)
  if (!isManual && (!offer || advice || status.release?.version === dismissedVersion)) return null

  const texts = (): [title: string, line: string] => {
    if (isInstalling) return ['Mise à jour du Hub…', translate('Le Hub va se fermer puis redémarrer.')]
    if (isPreparing) {
      const line = translate`Préparation de la version ${status.release?.version}. Vous pouvez masquer ce message.`
      return ['Téléchargement de la mise à jour', line]
    }
    if (!offer) return ['Mises à jour du Hub', describeUpdateStatus(status, isChecking)]
    if (advice) return ['Une nouvelle version du Hub', advice]
    return [
      offer.title,
      isBusy
        ? translate('La mise à jour sera possible à la fin des opérations en cours.')
        : translate(offer.line, status.release?.version),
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
