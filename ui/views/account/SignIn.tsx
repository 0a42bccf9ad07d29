import { ExternalLink, LoaderCircle } from 'lucide-react'
import { useEffect, useState } from 'react'
import { abandonPairing, showPairingPage, startPairing } from '../../actions/account/pairing'
import { isNativeRuntime } from '../../bridge/host'
import type { PairingAuthorization } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { every } from '../../lib/ticker'
import { mustReconnect, reconnectText } from '../../rules/account/identity'
import { hasPairingFailed, pairingCountdown, pairingWarning } from '../../rules/account/pairing'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'
import { Disconnect } from './LinkedAccount'

const useCountdown = (expiresAt: string) => {
  const [now, setNow] = useState(Date.now)
  useEffect(() => every(1000, () => setNow(Date.now())), [])
  return pairingCountdown(expiresAt, now)
}

const PairingSteps = ({ authorization }: { authorization: PairingAuthorization }) => {
  const isBusy = useHub((state) => state.work.has('account'))
  const isRetrying = useHub((state) => state.pairing.phase === 'error')
  const countdown = useCountdown(authorization.expiresAt)
  const isExpired = countdown === '0:00'
  return (
    <div className="pairing">
      <b>1</b>
      <div>
        <h3>{translate('Confirmez ce code sur Talvena')}</h3>
        <p className="note">{translate('Le code affiché dans le navigateur doit être identique.')}</p>
        <p className="line-up">
          <span className={isExpired ? 'user-code expired' : 'user-code'}>{authorization.userCode}</span>
          {isExpired ? (
            <span className="state warning">{translate('Code expiré')}</span>
          ) : (
            countdown && <span className="note">{translate('Expire dans ') + countdown}</span>
          )}
        </p>
        <p className="note pairing-address">{authorization.verificationUri}</p>
        <div className="line-up">
          <Button className="button primary" disabled={isBusy || isExpired} onClick={showPairingPage}>
            <Icon of={ExternalLink} />
            {translate('Ouvrir Talvena dans le navigateur')}
          </Button>
          <Button className="text-button quiet" disabled={isBusy} onClick={abandonPairing}>
            {translate('Annuler la connexion')}
          </Button>
        </div>
      </div>
      <b>2</b>
      <div role="status">
        <h3>{translate('Revenez ici après votre confirmation')}</h3>
        <p className="note">
          {translate(
            isRetrying ? 'La vérification sera retentée automatiquement.' : 'En attente de votre autorisation…',
          )}
        </p>
      </div>
    </div>
  )
}

const SignInButton = () => {
  const isBusy = useHub((state) => state.work.has('account'))
  const isLoaded = useHub((state) => state.accountLoaded)
  const hasFailed = useHub((state) => hasPairingFailed(state.pairing))
  const label = hasFailed ? translate('Demander un nouveau code') : translate('Se connecter à Talvena')
  return (
    <Button className="button primary" disabled={isBusy || !isLoaded || !isNativeRuntime()} onClick={startPairing}>
      <Icon of={isBusy ? LoaderCircle : ExternalLink} turning={isBusy} />
      {isBusy ? translate('Préparation de la connexion…') : label}
    </Button>
  )
}

export const SignIn = ({ titleId }: { titleId: string }) => {
  const pairing = useHub((state) => state.pairing)
  const account = useHub((state) => state.hubAccount)
  const isLoaded = useHub((state) => state.accountLoaded)
  const { authorization, phase, message } = pairing
  return (
    <div className="sign-in">
      <div>
        <header>
          <h2 id={titleId}>{translate('Votre compte Talvena')}</h2>
          <span className="badge">{translate(isLoaded ? 'Non connecté' : 'Vérification en cours…')}</span>
        </header>
        <p>
          {translate(
            isNativeRuntime()
              ? 'Connectez-vous sur Talvena dans votre navigateur, puis autorisez cet appareil. Votre mot de passe n’est jamais demandé dans le Hub.'
              : 'La connexion au compte est disponible dans l’application Talvena Hub installée sur Windows.',
          )}
        </p>
        {mustReconnect(account) && <Notice warning text={translate(reconnectText(account))} />}
        {phase === 'idle' && <Notice text={message} />}
        {authorization ? (
          <PairingSteps key={authorization.deviceCode} authorization={authorization} />
        ) : (
          <SignInButton />
        )}
        <Notice warning text={pairingWarning(pairing)} />
        {mustReconnect(account) && <Disconnect account={account} />}
      </div>
    </div>
  )
}
