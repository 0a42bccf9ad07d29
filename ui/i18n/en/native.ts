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

  // the account
  'La demande de connexion a changé. Recommencez depuis Talvena Hub.':
    'The connection request has changed. Start again from Talvena Hub.',
  'L’adresse de connexion a changé. Recommencez depuis Talvena Hub.':
    'The connection address has changed. Start again from Talvena Hub.',
  'Le compte doit être reconnecté.': 'The account must be connected again.',
  'Le compte Talvena doit être reconnecté sur cet appareil.':
    'The Talvena account must be connected again on this device.',
  'La session Talvena n’a pas pu être renouvelée.': 'The Talvena session could not be renewed.',
  'Compte mémorisé sur cet appareil. Vérification en ligne indisponible.':
    'Account remembered on this device. It cannot be checked online at the moment.',
  'Aucun compte Talvena relié.': 'No Talvena account linked.',
  'Les métadonnées du compte sont illisibles.': 'The stored account information cannot be read.',
  'Aucun appareil Talvena n’était relié.': 'No Talvena device was linked.',
  'Aucun appareil Talvena n’est appairé.': 'No Talvena device is linked.',
  'Le compte Talvena a été déconnecté sur ce PC. Les add-ons installés sont conservés.':
    'The Talvena account has been disconnected on this PC. The installed add-ons are kept.',
  'Appareil relié au compte Talvena.': 'Device linked to the Talvena account.',
  'État local synchronisé.': 'Local state synchronised.',

  // files and the catalogue
  'Un autre disque ou dossier est monté dans cet add-on : {0}. Démontez-le, puis réessayez.':
    'Another disk or folder is mounted inside this add-on: {0}. Unmount it, then try again.',
  'L’opération a été interrompue. Relancez le Hub pour vérifier son état avant de réessayer.':
    'The operation was interrupted. Restart the Hub to check its state before trying again.',
  'L’ancien accès au catalogue a été retiré. Actualisez le catalogue du Hub.':
    'The former access to the catalogue has been removed. Refresh the Hub’s catalogue.',
  'Le cache de téléchargements ne peut pas être inspecté.': 'The download cache cannot be inspected.',
  'Impossible de vérifier le cache.': 'Unable to check the cache.',
  'Impossible de vérifier un fichier du cache.': 'Unable to check a file in the cache.',
  'Impossible de vérifier le cache avant nettoyage.': 'Unable to check the cache before cleaning it.',
  'Ce lien de description n’est pas une adresse HTTPS autorisée.':
    'This link in the description is not an allowed HTTPS address.',

  // the Hub's own update
  'Impossible de lire une ancienne mise à jour.': 'Unable to read an old update.',
  'Impossible de lire les anciens fichiers de mise à jour.': 'Unable to read the old update files.',
  'Impossible de lire les anciennes mises à jour.': 'Unable to read the old updates.',
  'Impossible de vérifier une ancienne mise à jour.': 'Unable to check an old update.',
  'La mise à jour du Hub est déjà en cours, ou une autre instance est encore ouverte.':
    'The Hub is already being updated, or another instance is still open.',
  'La vérification des mises à jour a été interrompue.': 'The check for updates was interrupted.',
  'La préparation de la mise à jour a été interrompue.': 'Preparing the update was interrupted.',
  'La vérification du fichier a été interrompue.': 'The file check was interrupted.',
  'La mise à jour a été interrompue avant le redémarrage.': 'The update was interrupted before the restart.',
  'Impossible de préparer le redémarrage du Hub.': 'Unable to prepare the Hub’s restart.',
  'La préparation du redémarrage a échoué. Le Hub reste ouvert.':
    'The restart could not be prepared. The Hub stays open.',
  'Le téléchargement de la mise à jour est indisponible.': 'The update cannot be downloaded at the moment.',
  'Le téléchargement de la mise à jour a été interrompu.': 'The update’s download was interrupted.',
  'Espace insuffisant pour préparer la mise à jour.': 'Not enough space to prepare the update.',
  'Le fichier reçu ne correspond pas à la publication signée Talvena.':
    'The received file does not match the signed Talvena publication.',
  'Le fichier de mise à jour invalide ne peut pas être remplacé.': 'The damaged update file cannot be replaced.',
  'L’intégrité de la mise à jour n’a pas pu être confirmée. Téléchargez-la à nouveau.':
    'The update’s integrity could not be confirmed. Download it again.',
  'Le service de mise à jour est momentanément inaccessible.': 'The update service cannot be reached at the moment.',
  'Le Hub utilise déjà cette version ou une version plus récente.': 'The Hub already uses this version or a newer one.',
  'Le fichier de mise à jour est indisponible ou utilisé par un autre programme.':
    'The update file is unavailable or in use by another program.',
  'Une mise à jour du Hub utilise actuellement ce cache. Réessayez à la fin de l’opération.':
    'An update of the Hub is using this cache. Try again when it has finished.',
  'Un fichier de mise à jour est encore utilisé. Réessayez lorsque la mise à jour est terminée.':
    'An update file is still in use. Try again when the update has finished.',
  'La mise à jour du Hub va démarrer. Attendez sa fin avant de lancer une opération.':
    'The Hub’s update is about to start. Wait until it has finished before you start an operation.',
  'Attendez la fin des opérations en cours avant de mettre à jour le Hub.':
    'Wait for the current operations to finish before updating the Hub.',

  // reviewer tests
  'Cette installation appartient à une session du canal privé. Ouvrez le canal privé pour la réparer ou la désinstaller. Aucun fichier n’a été modifié.':
    'This installation belongs to a session of the private channel. Open the private channel to repair or uninstall it. No file was changed.',
  'L’opération de test a été interrompue. Relancez le Hub pour vérifier la restauration avant de réessayer.':
    'The test operation was interrupted. Restart the Hub to check the restoration before trying again.',
  'Le dossier « {0} » existe déjà dans le dossier MSFS sélectionné. Aucun fichier personnel n’a été écrasé. Déplacez ou renommez ce dossier avant de réinstaller l’add-on.':
    'The folder “{0}” already exists in the selected MSFS folder. No personal file was overwritten. Move or rename this folder before you install the add-on again.',
  'Cette installation doit être réparée. Ouvrez le canal privé et choisissez « Réparer ». Aucun fichier n’a été modifié.':
    'This installation needs a repair. Open the private channel and choose “Repair”. No file was changed.',
  '{0} L’installation et les fichiers personnels présents avant la réparation ont été restaurés.':
    '{0} The installation and the personal files from before the repair have been restored.',
  'L’add-on a été réparé dans le dossier MSFS sélectionné.':
    'The add-on has been repaired in the selected MSFS folder.',
  'L’installation a été retrouvée. Certains fichiers doivent être réparés.':
    'The installation was found. Some files need a repair.',
  'L’installation a été retrouvée dans le dossier MSFS sélectionné.':
    'The installation was found in the selected MSFS folder.',
  'Cette session de test a expiré. L’installation est inchangée. Abandonnez et restaurez l’état précédent, puis relancez l’installation.':
    'This test session has expired. The installation is unchanged. Abandon it and restore the previous state, then start the installation again.',
  'L’autorisation privée n’est plus disponible. L’installation n’a pas été modifiée. Vous pouvez la désinstaller, puis la réinstaller lorsqu’elle sera de nouveau disponible.':
    'The private authorisation is no longer available. The installation was not changed. You can uninstall it, then install it again once it is available.',
  'La validation précédente attend sa confirmation. Finalisez-la avant de modifier cette installation.':
    'The previous validation is waiting for its confirmation. Finalise it before you change this installation.',
  'L’add-on a été désinstallé. Vos fichiers ajoutés personnellement ont été conservés.':
    'The add-on has been uninstalled. The files that you added yourself have been kept.',
  'L’image est temporairement indisponible.': 'The picture is temporarily unavailable.',
  'L’image privée est indisponible ou l’accès a été retiré.':
    'The private picture is unavailable, or the access to it has been withdrawn.',
  'La réponse de l’image est invalide.': 'The service’s answer holds no usable picture.',
  'Le chargement de l’image a échoué.': 'The picture could not be loaded.',
  'Le canal de validation est réservé aux administrateurs Talvena autorisés.':
    'The validation channel is reserved for authorised Talvena administrators.',
  'Le test local a été abandonné et Community a été restauré.':
    'The local test has been abandoned and Community has been restored.',
  'Le test local a été abandonné et Community a été restauré : {0}':
    'The local test has been abandoned and Community has been restored: {0}',
  'Aucun test local n’était actif pour cette version.': 'No local test was active for this version.',
  'Cette version exacte a été testée dans Community ; les preuves de réparation et de désinstallation sont scellées dans Talvena.':
    'This exact version was tested in Community; the proofs of repair and uninstall are sealed at Talvena.',
  'La validation terminée a été scellée dans Talvena.': 'The finished validation is sealed at Talvena.',
  'La validation est scellée, mais un test plus récent doit être terminé avant approbation.':
    'The validation is sealed, but a newer test must be finished before approval.',
  'Une validation terminée attend encore son envoi ; relancez « Finaliser » avant de l’abandonner.':
    'A finished validation is still waiting to be sent; choose Finalise again before you abandon it.',
  '{0} La validation de ce test attend encore son envoi.':
    '{0} The validation of this test is still waiting to be sent.',
  'La validation de ce test a été abandonnée. Community n’a pas été modifié.':
    'The validation of this test has been abandoned. Community was not changed.',
  'Reliez ce Hub à votre compte Talvena.': 'Link this Hub to your Talvena account.',
  'La session Talvena doit être reconnectée.': 'The Talvena session must be connected again.',
  'Ce compte ne dispose pas du rôle de test Creator.': 'This account does not have the role of a Creator tester.',
} satisfies Record<string, string>
