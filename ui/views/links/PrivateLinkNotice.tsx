import { FlaskConical, X } from 'lucide-react'
import { closePrivateLink, openPrivateCandidateLink } from '../../actions/links/private-link'
import { translate } from '../../i18n/translate'
import { useHub } from '../../state/hub-state'
import { openSettings } from '../../state/navigation'
import { canViewPrivateChannel } from '../../state/review'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'

export const PrivateLinkNotice = () => {
  const notice = useHub((state) => state.privateLink?.notice)
  const hasAccess = useHub(canViewPrivateChannel)
  const isRefreshing = useHub((state) => state.work.has('reviewChannel'))
  if (!notice || (notice.status === 'opened' && !hasAccess)) return null
  const canRetry = notice.status === 'error' || notice.status === 'missing'
  const needsAccount = notice.status === 'waiting' || notice.status === 'forbidden'
  const isWarning = canRetry || needsAccount
  return (
    <Notice
      region={translate('Version de test ouverte depuis Talvena')}
      warning={isWarning}
      icon={isWarning ? undefined : FlaskConical}
      title={translate('Version de test')}
      text={notice.message}
    >
      {canRetry && (
        <Button className="text-button" disabled={isRefreshing} onClick={openPrivateCandidateLink}>
          {translate('Réessayer l’ouverture')}
        </Button>
      )}
      {needsAccount && (
        <Button className="text-button" onClick={() => openSettings('account')}>
          {translate('Voir mon compte')}
        </Button>
      )}
      <Button
        className="icon-button"
        aria-label={translate('Fermer le message de la version de test')}
        onClick={closePrivateLink}
      >
        <Icon of={X} />
      </Button>
    </Notice>
  )
}
