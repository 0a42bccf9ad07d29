/** What the user can do with a linked account. */
import { disconnectAccount } from '../../bridge/commands'
import { translate } from '../../i18n/translate'
import { errorText } from '../../lib/text-rules'
import { accountDeviceTexts, isConnected } from '../../rules/account/identity'
import { noPairing } from '../../rules/account/pairing'
import { during, mayStart } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { showNotice } from '../../state/navigation'
import { runInstallListPass } from '../install-list/install-list'
import { refreshReviewerChannel } from '../review/channel'
import { pairingGeneration, syncInstallations } from './account-state'

export const syncAccount = async (): Promise<void> => {
  const { hubAccount, work } = hub.getState()
  if (work.has('accountSync') || work.has('account') || !isConnected(hubAccount)) return
  await during(['accountSync'], () =>
    Promise.allSettled([syncInstallations('startup'), refreshReviewerChannel(), runInstallListPass()]),
  )
}

/** Revokes this PC; call it after the user has confirmed. No file operation can start meanwhile. */
export const unlinkAccount = async (): Promise<void> => {
  if (!mayStart('disconnect')) return
  const { hubAccount } = hub.getState()
  try {
    const status = await during(['files', 'account'], disconnectAccount)
    const message = accountDeviceTexts(hubAccount).success
    pairingGeneration.next()
    hub.setState({ hubAccount: { ...status, message }, pairing: { ...noPairing, message } })
  } catch (failure) {
    const message = translate(errorText(failure) || 'La déconnexion n’a pas pu être terminée.')
    hub.setState(({ pairing }) => ({ pairing: { ...pairing, message } }))
    showNotice(message)
  }
}
