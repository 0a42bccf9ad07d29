import { openDescriptionLink } from '../../bridge/commands'
import { resolveLanguage } from '../../i18n/language'
import { translate } from '../../i18n/translate'
import { webOrigin } from '../../lib/settings'
import { showNotice } from '../../state/navigation'

/** Opens the help centre in the browser, at its contact form with `contact`. */
export const openHelpCenter = async ({ contact = false } = {}): Promise<void> => {
  const path = resolveLanguage() === 'en' ? '/help-center' : '/fr/centre-aide'
  await openDescriptionLink(webOrigin + path + (contact ? '?contact=1#talv-help-contact' : '')).catch(() =>
    showNotice(translate('L’aide n’a pas pu être ouverte dans votre navigateur. Réessayez.')),
  )
}
