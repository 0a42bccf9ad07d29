import './account.css'
import { useEffect, useId, useRef, useState } from 'react'
import { openKorvaPage } from '../../bridge/commands'
import { translate } from '../../i18n/translate'
import { isConnected } from '../../rules/account/identity'
import { useHub } from '../../state/hub-state'
import { Fold } from '../../widgets/Fold'
import { Notice } from '../../widgets/Notice'
import { DownloadPlanPanel } from '../install/DownloadPlanPanel'
import { LinkedAccount } from './LinkedAccount'
import { PrivateChannelWarning } from './PrivateChannelWarning'
import { SignIn } from './SignIn'

const AccountPlan = () => {
  const [hasFailed, setFailed] = useState(false)
  const openKorva = () => {
    setFailed(false)
    openKorvaPage().catch(() => setFailed(true))
  }
  return (
    <>
      <DownloadPlanPanel compact onOpenKorva={openKorva} />
      {hasFailed && (
        <Notice
          warning
          text={translate('La page Korva n’a pas pu être ouverte. Réessayez lorsque votre navigateur est disponible.')}
        />
      )}
    </>
  )
}

export const AccountSettingsPanel = () => {
  const account = useHub((state) => state.hubAccount)
  const authorization = useHub((state) => state.pairing.authorization)
  const panel = useRef<HTMLElement>(null)
  const titleId = useId()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of either can remove the focused button
  useEffect(() => {
    if (document.activeElement === document.body) panel.current?.focus({ preventScroll: true })
  }, [account, authorization])
  return (
    <>
      <section ref={panel} tabIndex={-1} className="account panel" aria-labelledby={titleId}>
        {isConnected(account) ? (
          <LinkedAccount titleId={titleId} plan={<AccountPlan />} />
        ) : (
          <>
            <SignIn titleId={titleId} />
            {account.downloadPolicyEnabled && (
              <Fold title={translate('Téléchargements sans compte')}>
                <AccountPlan />
              </Fold>
            )}
          </>
        )}
      </section>
      {isConnected(account) && <PrivateChannelWarning />}
    </>
  )
}
