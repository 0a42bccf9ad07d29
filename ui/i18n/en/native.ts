/** Messages of the native side that the page translates. All others are shown as they come. */
export default {
  'Ce code a expiré. Demandez un nouveau code.': 'This code has expired. Request a new code.',
  'Le code d’appairage a expiré. Demandez un nouveau code.': 'The pairing code has expired. Request a new code.',
  'Cette demande de connexion n’est plus active. Vous pouvez recommencer.':
    'This connection request is no longer active. You can start again.',
  'La connexion n’a pas été autorisée. Vous pouvez recommencer.':
    'The connection was not authorised. You can start again.',
  'La connexion à Talvena n’a pas pu être confirmée. Réessayez.':
    'The connection to Talvena could not be confirmed. Try again.',
  'La durée de validité du code est incorrecte. Demandez un nouveau code.':
    'The code’s validity period is incorrect. Request a new code.',
  'Aucun navigateur disponible n’a pu être ouvert. Ouvrez le lien Talvena manuellement.':
    'No browser could be opened. Open the Talvena link manually.',
  'Le navigateur n’a pas pu être ouvert. Ouvrez le lien Talvena manuellement.':
    'The browser could not be opened. Open the Talvena link manually.',
  'Ce PC a oublié le compte Talvena. « Ma bibliothèque » peut encore l’afficher : retirez-le sur Talvena.':
    'This PC has forgotten the Talvena account. “My library” may still list this PC: remove it on Talvena.',
  'La session n’autorise plus la révocation. Utilisez Ma bibliothèque sur Talvena.':
    'The session no longer allows revocation. Use My library on Talvena.',
  'La session sécurisée est absente. Reconnectez cet appareil.':
    'The secure session is missing. Reconnect this device.',
  'La session sécurisée est absente. Révoquez cet appareil depuis Ma bibliothèque.':
    'The secure session is missing. Revoke this device in “My library” on the Talvena website.',
  'Add-on repéré dans ce simulateur.': 'Add-on found in this simulator.',
  'Présent dans les fichiers locaux de ce simulateur.': 'Present in this simulator’s local files.',
  'Cet add-on n’a pas été repéré dans ce simulateur.': 'This add-on was not found in this simulator.',
  'Non trouvé dans les fichiers locaux. Consultez le gestionnaire de contenu du simulateur.':
    'Not found in the local files. Check the simulator’s Content Manager.',
  'Des fichiers locaux sont manquants ou incomplets. Vérifiez ce contenu dans le simulateur.':
    'Some local files are missing or incomplete. Check this content in the simulator.',
  'Présence locale non confirmée. Le contenu disponible en streaming ne peut pas être vérifié ici.':
    'Not confirmed on this PC. Streamed content cannot be checked here.',
  'Le Hub ne peut pas confirmer la présence de cet élément.': 'The Hub cannot confirm that this item is present.',
  'Votre Hub est à jour.': 'Your Hub is up to date.',
  'Mise à jour prête à être installée': 'Update ready to install',
  'Publication Talvena signée et vérifiée.': 'Talvena publication signed and verified.',
  'Mise à jour signée, prête à être installée.': 'Signed update, ready to install.',
} satisfies Record<string, string>
