import { type Language, resolveLanguage } from './language'

const detectFirst = { fr: 'Détectez d’abord un dossier MSFS.', en: 'First detect an MSFS folder.' }
const sessionNotStored = {
  fr: 'La session du compte n’a pas pu être enregistrée sur ce PC.',
  en: 'The account session could not be stored on this PC.',
}
const deviceKeyNotCreated = {
  fr: 'La clé de cet appareil n’a pas pu être créée.',
  en: 'The key of this device could not be created.',
}

/** Source texts that would be false on Linux. Those shown only in the browser preview need no entry. */
export const linuxTexts: ReadonlyMap<string, Record<Language, string>> = new Map(
  Object.entries({
    'L’heure de Windows est trop décalée pour autoriser le téléchargement. Dans les paramètres Windows, ouvrez « Date et heure », activez le réglage automatique et choisissez « Synchroniser maintenant », puis réessayez.':
      {
        fr: 'L’heure de cet ordinateur est trop décalée pour autoriser le téléchargement. Dans les paramètres du système, activez le réglage automatique de la date et de l’heure, puis réessayez.',
        en: 'This computer’s clock is too far off to authorise the download. In the system settings, turn on automatic date and time, then try again.',
      },
    'Windows n’a pas autorisé l’ouverture du navigateur. Ouvrez le lien Talvena manuellement.': {
      fr: 'Le système n’a pas autorisé l’ouverture du navigateur. Ouvrez le lien Talvena manuellement.',
      en: 'The system did not allow the browser to open. Open the Talvena link manually.',
    },
    'Le nom de ce PC Windows n’a pas pu être lu. Réessayez la connexion au compte.': {
      fr: 'Le nom de ce PC n’a pas pu être lu. Réessayez la connexion au compte.',
      en: 'The name of this PC could not be read. Try connecting your account again.',
    },
    'Secure Hub session is not available in Windows Credential Manager.': {
      fr: 'La session du compte est inaccessible. Déverrouillez le trousseau de clés et relancez le Hub, ou reconnectez cet appareil.',
      en: 'The account session cannot be reached. Unlock the keyring and restart the Hub, or reconnect this device.',
    },
    'Windows Credential Manager refused the Hub session.': sessionNotStored,
    'Secure Hub session exceeds the Windows credential limit.': sessionNotStored,
    'Unable to remove the Hub session from Windows Credential Manager.': {
      fr: 'La session du compte n’a pas pu être supprimée de ce PC.',
      en: 'The account session could not be removed from this PC.',
    },
    'Windows could not create the reviewer device identity.': deviceKeyNotCreated,
    'Windows could not finalize the reviewer device identity.': deviceKeyNotCreated,
    'Windows could not open the reviewer device identity.': {
      fr: 'La clé de cet appareil est illisible.',
      en: 'The key of this device cannot be read.',
    },
    'Impossible de protéger ce document avant son ouverture. Utilisez un dossier Documentation sur un disque NTFS accessible en écriture.':
      {
        fr: 'Impossible de protéger ce document avant son ouverture. Le dossier Documentation doit être sur un disque accessible en écriture qui accepte les attributs étendus, comme ext4 ou Btrfs.',
        en: 'This document could not be protected before opening. The Documentation folder must be on a writable disk that supports extended attributes, such as ext4 or Btrfs.',
      },
    'État Windows': { fr: 'État du système', en: 'System status' },
    'Une application Talvena pour Windows.': {
      fr: 'Une application Talvena pour Linux.',
      en: 'A Talvena application for Linux.',
    },
    'Détectez d’abord un dossier MSFS dans l’application Windows.': detectFirst,
    'Détectez d’abord le dossier MSFS dans l’application Talvena Hub pour Windows.': detectFirst,
  }),
)

/** The Linux wording of a source text or native message, in the user's language, if it has one. */
export const linuxWording = (source: string): string | undefined => linuxTexts.get(source)?.[resolveLanguage()]
