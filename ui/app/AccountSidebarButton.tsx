import { CircleUserRound } from 'lucide-react'
import type { HubAccountStatus } from '../bridge/records'
import { translate } from '../i18n/translate'
import { accountDisplayName, isConnected, mustReconnect } from '../rules/account/identity'
import { useHub } from '../state/hub-state'
import { openSettings } from '../state/navigation'
import { Icon } from '../widgets/Icon'

const texts = (account: HubAccountStatus, isLoaded: boolean) => {
  const name = accountDisplayName(account)
  if (mustReconnect(account)) {
    const title = translate('Reconnecter mon compte Talvena')
    return { note: translate('Compte Talvena'), text: translate('À reconnecter'), title }
  }
  if (name) return { note: translate('Compte associé'), text: name, title: translate`Compte associé : ${name}` }
  if (!isLoaded && !isConnected(account)) {
    const title = translate('Compte Talvena')
    return { note: title, text: translate('Vérification en cours…'), title }
  }
  return isConnected(account)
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
  const isLoaded = useHub((state) => state.accountLoaded)
  const { note, text, title } = texts(
    useHub((state) => state.hubAccount),
    isLoaded,
  )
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
