import { CircleAlert, X } from 'lucide-react'
import { translate } from '../i18n/translate'
import { friendlyError } from '../rules/install/friendly-errors'
import { useHub } from '../state/hub-state'
import { clearNotice, openSettings } from '../state/navigation'
import { Icon } from '../widgets/Icon'

export const ErrorStrip = () => {
  const notice = useHub((state) => state.notice)
  if (!notice) return null
  const { title = translate(notice.section ? 'Installation impossible' : 'Erreur'), message, section } = notice
  const action = notice.action ?? {
    label: translate(section ? 'Paramètres d’installation' : 'Aide et diagnostic'),
    run: () => openSettings(section ?? 'support'),
  }
  return (
    <div className="strip" role="alert">
      <Icon of={CircleAlert} />
      <div>
        <strong>{title}</strong>
        {notice.isTechnical ? friendlyError(message) : message}
      </div>
      <button type="button" className="button" onClick={action.run}>
        {action.label}
      </button>
      <button type="button" className="icon-button" aria-label={translate('Fermer ce message')} onClick={clearNotice}>
        <Icon of={X} />
      </button>
    </div>
  )
}
