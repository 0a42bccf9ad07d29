import { LogOut, RefreshCw, UserRound } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { syncAccount, unlinkAccount } from '../../actions/account/linked-account'
import type { HubAccountStatus } from '../../bridge/records'
import { formatMoment } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { accountDeviceTexts, accountDisplayName } from '../../rules/account/identity'
import { downloadPlanUnavailable } from '../../rules/install/download-plan'
import { isFirstSync, isInstallationBusy } from '../../state/busy'
import { useHub } from '../../state/hub-state'
import { Button } from '../../widgets/Button'
import { Fact } from '../../widgets/Fact'
import { Icon } from '../../widgets/Icon'
import { Notice } from '../../widgets/Notice'

/** What a synchronisation may mend; "" when all is well. */
const attentionText = (account: HubAccountStatus): string => {
  if (!accountDisplayName(account)) return translate('L’identité du compte n’a pas pu être récupérée.')
  if (downloadPlanUnavailable(account)) {
    return translate('Les conditions de téléchargement de votre compte n’ont pas pu être récupérées.')
  }
  return (account.lastSyncStatus ?? 'ok') === 'ok' ? '' : translate('La dernière synchronisation n’a pas abouti.')
}

const AccountIdentity = ({ account }: { account: HubAccountStatus }) => {
  const displayName = accountDisplayName(account)
  const name = account.user?.name.trim()
  if (!displayName) {
    return (
      <p role="status">
        {translate('Cet appareil est associé, mais l’identité du compte n’est pas encore disponible.')}{' '}
        {translate('Cliquez sur « Synchroniser » pour la récupérer lorsque vous êtes en ligne.')}
      </p>
    )
  }
  return (
    <dl className="facts identity" aria-label={translate('Identité du compte associé')}>
      <Fact label="Compte associé">
        <strong>{displayName}</strong> {name !== displayName && <span>{name}</span>}
      </Fact>
      <Fact label="Adresse e-mail">{account.user?.email.trim() || translate('Non communiquée')}</Fact>
    </dl>
  )
}

const SyncButton = ({ quiet }: { quiet?: boolean }) => {
  const isSyncing = useHub((state) => state.work.has('accountSync'))
  const isBusy = useHub((state) => state.work.has('account'))
  return (
    <Button className={quiet ? 'text-button flush' : 'button'} disabled={isBusy || isSyncing} onClick={syncAccount}>
      <Icon of={RefreshCw} small={quiet} turning={isSyncing} />
      {isSyncing ? translate('Synchronisation…') : translate('Synchroniser')}
    </Button>
  )
}

export const Disconnect = ({ account }: { account: HubAccountStatus }) => {
  const { action } = accountDeviceTexts(account)
  const isBusy = useHub(isInstallationBusy)
  const isSyncing = useHub((state) => state.work.has('accountSync'))
  const scopeId = useId()
  return (
    <div className="disconnect">
      <Button
        className="button"
        aria-label={action}
        aria-describedby={scopeId}
        title={isBusy ? translate('Disponible à la fin de l’opération en cours.') : action}
        disabled={isBusy || isSyncing}
        onClick={unlinkAccount}
      >
        <Icon of={LogOut} />
        {translate('Déconnecter Talvena')}
      </Button>
      <small className="note" id={scopeId}>
        {translate('Sur ce PC uniquement')}
      </small>
      <p className="note">{translate('La déconnexion conserve vos add-ons installés.')}</p>
    </div>
  )
}

export const LinkedAccount = ({ titleId, plan }: { titleId: string; plan: ReactNode }) => {
  const account = useHub((state) => state.hubAccount)
  const isSyncing = useHub((state) => state.work.has('accountSync'))
  const isDisconnecting = useHub((state) => state.work.has('account'))
  const { deviceLabel, deviceName } = accountDeviceTexts(account)
  const attention = useHub(isFirstSync) ? '' : attentionText(account)
  const lastSync = formatMoment(Date.parse(account.lastSyncAt ?? ''), Date.now())?.absolute
  return (
    <>
      <div className="linked">
        <header>
          <h2 id={titleId}>{translate('Compte Talvena')}</h2>
          <span className="badge ok">{translate('Connecté')}</span>
          <span className="note" role="status">
            {isDisconnecting && translate('Opération en cours…')}
            {isSyncing && !attention && translate('Synchronisation en cours…')}
          </span>
        </header>
        {attention && (
          <Notice warning text={attention + translate(' Synchronisez votre compte pour réessayer.')}>
            <SyncButton />
          </Notice>
        )}
        <div className="who">
          <Icon of={UserRound} />
          <AccountIdentity account={account} />
          <dl className="facts">
            <Fact label={deviceLabel}>{deviceName}</Fact>
          </dl>
          <Disconnect account={account} />
        </div>
        <div>
          <h3>{translate('Téléchargements')}</h3>
          {account.downloadPolicyEnabled ? (
            plan
          ) : (
            <p className="note">
              {translate('Les limites de téléchargement ne sont pas disponibles pour cette connexion.')}
            </p>
          )}
        </div>
      </div>
      <footer className="panel-head">
        <dl className="facts">
          <Fact label="Dernière synchronisation">{lastSync ?? translate('Pas encore effectuée')}</Fact>
        </dl>
        {!attention && <SyncButton quiet />}
      </footer>
    </>
  )
}
