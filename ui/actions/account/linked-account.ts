/** What the user can do with a linked account. */
import { disconnectAccount } from '../../bridge/commands'
import { translate } from '../../i18n/translate'
import { errorText } from '../../lib/text-rules'
import { accountDeviceTexts, isConnected } from '../../rules/account/identity'
import { noPairing } from '../../rules/account/pairing'
import { during, mayStart } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { showFailure } from '../../state/navigation'
import { askUser } from '../../state/question'
import { refreshInstallList } from '../install-list/install-list'
import { refreshReviewerChannel } from '../review/channel'
import { pairingGeneration, syncInstallations } from './account-state'

export const syncAccount = async (): Promise<void> => {
  const { hubAccount, work } = hub.getState()
  if (work.has('accountSync') || work.has('account') || !isConnected(hubAccount)) return
  await during(['accountSync'], () =>
    Promise.allSettled([syncInstallations('startup'), refreshReviewerChannel(), refreshInstallList()]),
  )
}

const revokeDevice = async (success: string): Promise<void> => {
  try {
    const status = await during(['account'], disconnectAccount)
    pairingGeneration.next()
    // The native message matters when the service could not confirm the revocation.
    const message = status.message.includes('Ma bibliothèque') ? translate(status.message) : success
    hub.setState({ hubAccount: { ...status, message }, pairing: { ...noPairing, message } })
  } catch (failure) {
    const reason = errorText(failure) || translate('La déconnexion n’a pas pu être terminée.')
    hub.setState(({ pairing }) => ({ pairing: { ...pairing, message: reason } }))
    showFailure(failure, reason)
  }
}

/** Revokes this PC once the user agrees. From the question on, neither the install list nor a link starts an install. */
export const unlinkAccount = async (): Promise<void> => {
  if (!mayStart('disconnect')) return
  const { question: title, consequence: text, success } = accountDeviceTexts(hub.getState().hubAccount)
  await during(['files'], async () => {
    if (await askUser({ label: translate('Déconnecter Talvena'), title, text })) await revokeDevice(success)
  })
}
