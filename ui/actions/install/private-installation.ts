import type { NativeRegistryEntry } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { openSettings, showNotice } from '../../state/navigation'

/** A version under test is changed only through the private channel, which needs a reviewer's account. */
export const managePrivateInstallation = (_installation: NativeRegistryEntry): void => {
  showNotice(
    translate('Connectez votre compte administrateur et actualisez le canal privé pour gérer cette installation.'),
  )
  openSettings('account')
}
