import { CircleUserRound } from 'lucide-react'
import type { HubAccountStatus } from '../bridge/records'
import { translate } from '../i18n/translate'
import { useHub } from '../state/hub-state'
import { openSettings } from '../state/navigation'
import { Icon } from '../widgets/Icon'

/** What the service calls the user; "" when no account is linked or it could not say. */
export const accountDisplayName = ({ status, user }: HubAccountStatus): string => {
  if (status !== 'connected' || !user) return ''
  return [user.username, user.email, user.name].map((name) => name.trim()).find(Boolean) ?? ''
}

const texts = (account: HubAccountStatus) => {
  const name = accountDisplayName(account)
  if (name) return { note: translate('Compte associé'), text: name, title: translate`Compte associé : ${name}` }
  return account.status === 'connected'
    ? {
        note: translate('Compte associé'),
        text: translate('Identité à actualiser'),
        title: translate('Compte associé — identité à actualiser'),
      }
    : {
        note: translate('Compte Talvena'),
        text: translate('Se connecter'),
        title: translate('Associer mon compte Talvena'),
      }
}

export const AccountSidebarButton = () => {
  const { note, text, title } = texts(useHub((state) => state.hubAccount))
  return (
    <button type="button" className="nav-item" title={title} aria-label={title} onClick={() => openSettings('account')}>
      <Icon of={CircleUserRound} />
      <span>
        {text}
        <small>{note}</small>
      </span>
    </button>
  )
}
