export default {
  'Version MSFS 2020': 'MSFS 2020 version',
  'Compatibilité MSFS 2020': 'MSFS 2020 compatibility',
  'Version MSFS 2024': 'MSFS 2024 version',
  '{0} add-on(s) sur {1} peuvent être installés, mis à jour ou réparés ici.':
    '{0} of {1} add-on(s) can be installed, updated or repaired here.',
  'Aucun add-on sélectionné ne peut être installé dans cette destination.':
    'No selected add-on can be installed in this destination.',
  'Une destination sélectionnée n’est plus disponible. Actualisez la détection avant de continuer.':
    'A selected destination is no longer available. Refresh the detection before continuing.',
  'Une version privée est installée ici. Gérez-la depuis le canal privé.':
    'A private version is installed here. Manage it from the private channel.',
  'L’installation enregistrée ne correspond pas au simulateur détecté. Vérifiez Add-ons installés avant de continuer.':
    'The recorded installation does not match the detected simulator. Check Installed add-ons before continuing.',
  'Cet add-on ne peut pas être vérifié.': 'This add-on cannot be verified.',
  'Installation à vérifier avant de continuer.': 'The installation needs checking before you continue.',
  'Informations d’installation vérifiées avant le téléchargement.':
    'Installation information is verified before downloading.',
  'Cet add-on n’est pas compatible avec cette destination.': 'This add-on is not compatible with this destination.',
  'Cet add-on n’est pas compatible avec {0}.': 'This add-on is not compatible with {0}.',
  'Cet add-on ne s’installe pas dans cette destination.': 'This add-on does not install in this destination.',
  'Pas encore installé dans ce simulateur.': 'Not installed in this simulator yet.',
  'Une mise à jour est disponible dans ce simulateur.': 'An update is available in this simulator.',
  'Cette installation nécessite une réparation.': 'This installation needs repair.',
  'Cette installation nécessite une réparation, indisponible pour le moment.':
    'This installation needs repair, which is unavailable at the moment.',
  'Déjà installé dans ce simulateur.': 'Already installed in this simulator.',
  'Installer / mettre à jour': 'Install / update',
  'Dossier configuré': 'Configured folder',
  'Dossier standard': 'Standard folder',
  'Cet add-on indique plusieurs dossiers pour le même simulateur. Sa destination doit être clarifiée avant l’installation.':
    'This add-on names several folders for the same simulator. Its destination must be clarified before installing.',
  'Cet add-on n’est pas compatible avec ce simulateur.': 'This add-on is not compatible with this simulator.',
  'Cette destination n’est pas disponible.': 'This destination is not available.',
  'Les informations de cette destination ne sont plus disponibles.':
    'Information about this destination is no longer available.',
  '{0} add-on(s) sur {1} peuvent être installés, mis à jour ou réparés dans ce simulateur.':
    '{0} of {1} add-on(s) can be installed, updated or repaired in this simulator.',
  'Les add-ons sélectionnés sont déjà installés dans ce simulateur.':
    'The selected add-ons are already installed in this simulator.',
  'Aucun add-on sélectionné ne peut être installé dans ce simulateur.':
    'No selected add-on can be installed in this simulator.',
  'Cette destination ne peut pas recevoir l’add-on.': 'This destination cannot receive the add-on.',
  'La destination indiquée par le lien n’est plus disponible. Ouvrez l’add-on depuis le Hub.':
    'The destination named by the link is no longer available. Open the add-on from the Hub.',
  'Aucun simulateur n’est sélectionné pour les installations. Choisissez au moins un simulateur dans les paramètres d’installation.':
    'No simulator is selected for installations. Choose at least one simulator in installation settings.',
  'Vos simulateurs sélectionnés ({0}) ne sont plus détectés. Relancez la détection dans les paramètres d’installation.':
    'Your selected simulators ({0}) are no longer detected. Run detection again in installation settings.',
  'Un simulateur sélectionné n’est plus détecté. Relancez la détection dans les paramètres d’installation avant de continuer.':
    'A selected simulator is no longer detected. Run detection again in installation settings before continuing.',
  'Une installation sélectionnée ne peut pas recevoir cet add-on. Vérifiez ses informations dans le Hub.':
    'A selected installation cannot receive this add-on. Check its information in the Hub.',
  'Cet add-on': 'This add-on',
  'les add-ons sélectionnés': 'the selected add-ons',
  'Le Hub ne peut pas déterminer une destination compatible pour {0}. Actualisez le catalogue, puis réessayez.':
    'The Hub cannot determine a compatible destination for {0}. Refresh the catalogue, then try again.',
  'Le Hub n’a pas trouvé de dossier d’installation compatible pour {0} dans {1}. Relancez la détection des simulateurs dans les paramètres d’installation.':
    'The Hub found no compatible installation folder for {0} in {1}. Run simulator detection again in installation settings.',
  'L’add-on « {0} » est prévu pour {1}. Votre sélection actuelle : {2}.':
    '{0} is made for {1}. Your current selection: {2}.',
  'Les add-ons sélectionnés sont prévus pour {0}. Votre sélection actuelle : {1}.':
    'The selected add-ons are made for {0}. Your current selection: {1}.',
  'Sélectionnez {0} dans les paramètres d’installation.': 'Select {0} in installation settings.',
  'Sélectionnez un simulateur compatible dans les paramètres d’installation.':
    'Select a compatible simulator in installation settings.',
  'Ce simulateur n’est pas détecté. Installez-le ou relancez sa détection dans les paramètres d’installation.':
    'This simulator is not detected. Install it or run detection again in installation settings.',
  'Aucun de ces simulateurs n’est détecté. Installez-en un ou relancez la détection dans les paramètres d’installation.':
    'None of these simulators is detected. Install one or run detection again in installation settings.',
  'Sélectionnez un dossier MSFS détecté par le Hub.': 'Select an MSFS folder detected by the Hub.',
  'Sélectionnez des simulateurs détectés par le Hub.': 'Select simulators detected by the Hub.',
  'La sélection de simulateurs ne peut pas être enregistrée.': 'The simulator selection cannot be saved.',
  'Le simulateur choisi n’est plus accessible. Relancez sa détection avant de réessayer.':
    'The chosen simulator is no longer accessible. Run detection again before retrying.',
  "File d'installation": 'Installation queue',
  'Aucun add-on disponible dans la sélection. Actualisez le catalogue, puis sélectionnez un add-on.':
    'No add-on in the selection is available. Refresh the catalogue, then select an add-on.',
  'L’installation des add-ons nécessite l’application Talvena Hub pour Windows.':
    'Installing add-ons requires the Talvena Hub application for Windows.',
  'Diagnostic bloquant': 'Blocking diagnostic',
  'L’installation ne peut pas démarrer. Consultez les points à vérifier sur la fiche de l’add-on.':
    'The installation cannot start. See the points to check in the add-on’s details.',
  Préparation: 'Preparation',
  'Mise à jour terminée': 'Update complete',
  'Archive reutilisee depuis le cache local': 'Archive reused from the local cache',
  'paquets installés comme un seul lot': 'packages installed as one set',
  Annule: 'Cancelled',
  'Installation interrompue': 'Installation interrupted',
  "L'installation n'a pas pu être terminée.": 'The installation could not be completed.',
  'Déjà installé dans les simulateurs sélectionnés compatibles':
    'Already installed in the compatible selected simulators',
  'Les simulateurs disponibles ont changé. Relancez l’installation pour confirmer les destinations.':
    'The available simulators have changed. Start the installation again to confirm the destinations.',
  'Préparation des installations choisies': 'Preparing the chosen installations',
  '{0} installation(s) terminée(s). Les installations restantes ont été annulées.':
    '{0} installation(s) complete. The remaining installations were cancelled.',
  '{0} installation(s) terminée(s), {1} en erreur': '{0} installation(s) complete, {1} failed',
  '{0} installation(s) terminée(s){1}': '{0} installation(s) complete{1}',
  '. {0} add-on reste dans votre sélection.': '. {0} add-on remains in your selection.',
  '. {0} add-ons restent dans votre sélection.': '. {0} add-ons remain in your selection.',
  'Les installations ont été interrompues.': 'The installations were interrupted.',
  'La destination choisie n’est plus valide. Relancez la détection des simulateurs.':
    'The chosen destination is no longer valid. Run simulator detection again.',
  'Cet add-on n’est plus disponible dans le catalogue. Actualisez-le avant de continuer.':
    'This add-on is no longer available in the catalogue. Refresh it before continuing.',
  'Cet add-on ne peut pas être installé dans la destination choisie.':
    'This add-on cannot be installed in the chosen destination.',
  'L’installation n’a pas pu se terminer dans ce simulateur.':
    'The installation could not be completed in this simulator.',
  'Cet add-on n’a pas pu être vérifié.': 'This add-on could not be verified.',
  'La désinstallation nécessite une installation réelle gérée par le Hub pour Windows.':
    'Uninstalling requires a real installation managed by the Hub for Windows.',
  'Cette installation a changé. Actualisez vos installations, puis sélectionnez-la à nouveau.':
    'This installation has changed. Refresh your installations, then select it again.',
  'Cette installation a changé pendant la confirmation. Sélectionnez-la à nouveau avant de la désinstaller.':
    'This installation changed while you were confirming. Select it again before uninstalling it.',
  Suppression: 'Removing',
  'Désinstallation interrompue': 'Uninstall interrupted',
  'La nouvelle version est installée, mais l’ancienne reste dans {0}. Relancez la mise à jour pour la retirer, ou supprimez ce dossier vous-même.':
    'The new version is installed, but the old one is still in {0}. Start the update again to remove it, or delete that folder yourself.',
  'L’add-on est installé, mais une autre copie se trouve dans {0}. Le simulateur charge les deux : déplacez cette copie hors de Community, ou supprimez-la.':
    'The add-on is installed, but another copy is in {0}. The simulator loads both: move that copy out of Community, or delete it.',
  "La désinstallation n'a pas pu être terminée.": 'The uninstall could not be completed.',
  'Simulateur de cette installation': 'This installation’s simulator',
  'Dossier de cette installation': 'This installation’s folder',
  'Désinstaller cet add-on ?': 'Uninstall this add-on?',
  'Le Hub ne suivra plus cet add-on. Les fichiers que vous avez copiés restent dans Community.':
    'The Hub will no longer follow this add-on. The files that you copied stay in Community.',
  'Les fichiers gérés par le Hub seront retirés de cette installation.':
    'The files managed by the Hub will be removed from this installation.',
  'Add-on': 'Add-on',
  Emplacement: 'Location',
  Annuler: 'Cancel',
  'La prise en charge d’un dossier existant nécessite le Hub pour Windows et une destination MSFS détectée.':
    'Adding an existing folder to the Hub requires the Hub for Windows and a detected MSFS destination.',
  'Cet add-on ne figure plus dans le catalogue actuellement chargé.':
    'This add-on is no longer in the loaded catalogue.',
  'Prise en charge de l’add-on': 'Adding the add-on to the Hub',
  'Ajout aux installations du Hub': 'Adding to the Hub’s installations',
  'Actualisation de vos installations': 'Refreshing your installations',
  'L’add-on est bien pris en charge par le Hub, mais la liste n’a pas pu être actualisée. Relancez « Détecter les add-ons ».':
    'The Hub now manages the add-on, but the list could not be refreshed. Run “Detect add-ons” again.',
  'Pris en charge par le Hub': 'Managed by the Hub',
  'Prise en charge interrompue': 'Adding to the Hub interrupted',
  'Le Hub n’a pas pu prendre en charge cette installation. Relancez la détection du dossier MSFS, puis réessayez.':
    'The Hub could not take over this installation. Detect the MSFS folder again, then retry.',
  'L’annulation n’a pas pu être envoyée. Réessayez.': 'The cancellation could not be sent. Try again.',
  'La commande de pause n’a pas pu être appliquée. Le transfert reste accessible dans Activité.':
    'The pause command could not be applied. The transfer remains available in Activity.',
  'Ce dossier n’est plus dans Community. Relancez « Détecter les add-ons ».':
    'This folder is no longer in Community. Run “Detect add-ons” again.',
  'Le dossier « {0} » de Community porte le nom de cet add-on, aux majuscules près. Déplacez-le hors de Community, puis réessayez.':
    'The folder “{0}” in Community has the name of this add-on, except for letter case. Move it out of Community, then try again.',
  'Une autre session utilise ce dossier Community en ce moment. Réessayez quand elle aura terminé.':
    'Another session is using this Community folder right now. Try again when it has finished.',
  'Le dossier Community choisi est introuvable. Connectez son disque ou, si le simulateur a été déplacé ou désinstallé, choisissez de nouveau vos simulateurs dans les paramètres.':
    'The chosen Community folder cannot be found. Connect its disk, or, if the simulator was moved or uninstalled, choose your simulators again in the settings.',
  'Gérer l’installation privée': 'Manage private installation',
  'Cette version de test a été supprimée ou modifiée. Choisissez « Abandonner et restaurer l’état précédent ».':
    'This test version was deleted or changed. Choose “Abandon and restore the previous state”.',
  'Le dossier « {0} » de Community est incompatible avec cet add-on. Déplacez-le hors de Community, puis réessayez. Dans Add-ons installés, « Détecter les add-ons » permet de l’ouvrir.':
    'The folder “{0}” in Community is incompatible with this add-on. Move it out of Community, then try again. In Installed add-ons, “Detect add-ons” lets you open it.',
  'Disponible dans l’application Talvena Hub pour Windows.': 'Available in the Talvena Hub application for Windows.',
  'à confirmer': 'to confirm',
  'Une destination sélectionnée n’est plus disponible.': 'A selected destination is no longer available.',
  'Cette destination ne permet pas d’installer cet add-on. Vérifiez son dossier dans les paramètres.':
    'This add-on cannot be installed in this destination. Check its folder in settings.',
  'En attente de la fermeture de Microsoft Flight Simulator. Votre liste reprendra automatiquement ; laissez le Hub ouvert.':
    'Waiting for Microsoft Flight Simulator to close. Your list will resume automatically; keep the Hub open.',
  'La liste n’a pas pu être synchronisée. Vérifiez la connexion et actualisez-la. Les demandes restent conservées sur votre compte.':
    'The list could not be synced. Check your connection and refresh it. Your requests remain saved in your account.',
  'Le téléchargement n’a pas abouti. Le Hub le reprendra automatiquement.':
    'The download did not complete. The Hub will resume it automatically.',
  'Cet add-on demande Talvena Hub {0} ou une version plus récente. Mettez le Hub à jour ; la demande reprendra ensuite.':
    'This add-on needs Talvena Hub {0} or newer. Update the Hub; the request will then resume.',
  'Cette version du Hub ne peut pas lire cet add-on. Recherchez une mise à jour du Hub ; s’il n’y en a pas, retirez la demande de votre liste sur Talvena.':
    'This version of the Hub cannot read this add-on. Check for a Hub update; if there is none, remove the request from your list on Talvena.',
  'Relancez cette demande depuis votre liste sur Talvena.': 'Retry this request from your list on Talvena.',
  'Talvena a refusé cette demande pour le moment. Le Hub réessaiera ; si le refus persiste, relancez ou retirez la demande sur Talvena.':
    'Talvena has refused this request for now. The Hub will try again; if it is still refused, retry or remove the request on Talvena.',
  'Cet add-on n’a pas pu être préparé. Le Hub réessaiera automatiquement ; si cela persiste, retirez la demande de votre liste sur Talvena.':
    'This add-on could not be prepared. The Hub will try again automatically; if this persists, remove the request from your list on Talvena.',
  'Les destinations n’ont pas pu être confirmées. Actualisez la liste, puis réessayez. Si un autre PC reçoit votre liste, consultez le Hub sur l’autre ordinateur.':
    'The destinations could not be confirmed. Refresh the list, then try again. If another PC receives your list, check the Hub on that computer.',
  'La liste n’a pas pu être ouverte dans le navigateur. Réessayez.':
    'The list could not be opened in the browser. Try again.',
  'Choisir et installer': 'Choose and install',
  'Ma liste d’installation': 'My installation list',
  'À installer': 'To install',
  Téléchargement: 'Download',
  Annulé: 'Cancelled',
  'Dépendance manquante': 'Missing dependency',
  'Une dépendance doit être installée. Ouvrez la fiche dans le Hub pour la préparer, puis relancez cette demande sur le site.':
    'A dependency must be installed. Open the add-on in the Hub to prepare it, then start this request again on the website.',
  'Espace disque insuffisant': 'Not enough disk space',
  'Libérez de l’espace sur le disque d’installation, puis relancez la demande sur Talvena.':
    'Free up space on the installation disk, then retry it in your list on the Talvena website.',
  'Conflit d’installation': 'Installation conflict',
  'Un conflit avec un add-on déjà présent empêche l’installation. Consultez le détail dans « Activité » avant de réessayer.':
    'A conflict with an add-on already present prevents installation. See the details in Activity before trying again.',
  'Dossier indisponible': 'Folder unavailable',
  'Le dossier d’installation n’est plus accessible. Reconnectez le disque ou choisissez une autre destination, puis relancez la demande sur Talvena.':
    'The installation folder is no longer accessible. Reconnect the disk or choose another destination, then retry it in your list on the Talvena website.',
  'Simulateur ouvert': 'Simulator running',
  'Fermez le simulateur, puis relancez la demande sur Talvena.':
    'Close the simulator, then retry it in your list on the Talvena website.',
  'Cet add-on est prévu pour un autre simulateur. Choisissez une destination compatible, puis relancez la demande depuis votre liste sur le site.':
    'This add-on is made for another simulator. Choose a compatible destination, then retry it in your list on the Talvena website.',
  'Version indisponible': 'Version unavailable',
  'Cette version n’est plus disponible. Choisissez une version actuelle sur le site.':
    'This version is no longer available. Choose a current version on the website.',
  'Téléchargement échoué': 'Download failed',
  'Le téléchargement n’a pas abouti. Vérifiez votre connexion, puis relancez la demande sur Talvena.':
    'The download did not complete. Check your connection, then retry it in your list on the Talvena website.',
  'Installation échouée': 'Installation failed',
  'Consultez le détail dans « Activité », puis relancez la demande sur Talvena une fois le problème corrigé.':
    'See the details in Activity, then retry it in your list on the Talvena website once the problem is fixed.',
  'Le Hub reprendra cette demande après synchronisation.': 'The Hub will resume this request after syncing.',
  'Demande liée à un autre PC': 'Request linked to another PC',
  'Cette demande appartient à un autre PC.': 'This request belongs to another PC.',
  'En cours sur ce PC': 'In progress on this PC',
  'Pour les add-ons ajoutés à votre liste sur Talvena. Le Hub les installe lorsqu’il est ouvert et que les simulateurs concernés sont fermés.':
    'For add-ons added to your list on Talvena. The Hub installs them while it is open and the relevant simulators are closed.',
  'Connectez votre compte dans l’onglet Compte pour retrouver votre liste.':
    'Connect your account in the Account tab to see your list.',
  'Votre liste est traitée sur un autre PC': 'Another PC handles your list',
  'Simulateurs à confirmer': 'Simulators to confirm',
  'Choisissez vos simulateurs sur ce PC': 'Choose your simulators on this PC',
  'Liste temporairement indisponible': 'List temporarily unavailable',
  'Chargement de votre liste…': 'Loading your list…',
  'Ouvrez le Hub sur l’autre ordinateur pour suivre les installations. Une seule machine traite votre liste.':
    'Open the Hub on that computer to follow the installations. Only one machine processes your list.',
  'Il peut s’agir d’une ancienne connexion de ce PC, que vous pouvez retirer dans « Ma bibliothèque ».':
    'It may be an earlier connection of this PC, which you can remove in “My library”.',
  'Choisissez vos simulateurs ci-dessus pour appliquer le même choix à votre liste.':
    'Choose your simulators above to apply the same choice to your list.',
  'Utilisez « Choisir mes simulateurs » ci-dessus pour terminer la configuration.':
    'Use “Choose my simulators” above to finish the setup.',
  'Le choix enregistré pour votre liste n’est pas confirmé sur ce PC. Vérifiez vos simulateurs pour reprendre les installations.':
    'The choice saved for your list is not confirmed on this PC. Check your simulators to resume installations.',
  'Ce PC n’est pas encore confirmé pour recevoir votre liste. Vérifiez vos simulateurs pour terminer la configuration.':
    'This PC is not confirmed to receive your list yet. Check your simulators to finish the setup.',
  'Choisissez les simulateurs et leurs dossiers sur ce PC pour installer votre liste.':
    'Choose the simulators and their folders on this PC to install your list.',
  'Si un add-on est compatible avec plusieurs de vos simulateurs, le Hub vous demandera où l’installer avant de démarrer.':
    'If an add-on is compatible with several of your simulators, the Hub will ask where to install it before starting.',
  'Demandes de votre liste': 'Requests in your list',
  'Actualiser la liste': 'Refresh the list',
  'État des demandes': 'Request status',
  'en cours': 'in progress',
  'en attente': 'waiting',
  'Demandes à traiter': 'Requests to process',
  'Aucune demande en attente.': 'No requests waiting.',
  'Voir les {0} demandes': 'View all {0} requests',
  'Réduire la liste': 'Collapse the list',
  'Historique (': 'History (',
  'Demandes terminées ou annulées': 'Completed or cancelled requests',
  'Ouvrir ma liste sur Talvena': 'Open my list on Talvena',
  'Pour ajouter, retirer ou relancer une demande.': 'To add, remove or restart a request.',
  'Choisissez les simulateurs pour cet add-on avant de démarrer.':
    'Choose the simulators for this add-on before starting.',
  'La demande avait été arrêtée pour un simulateur incompatible. Votre sélection actuelle inclut {0}, compatible{1} avec cet add-on. Relancez la demande depuis votre liste sur Talvena.':
    'The request was stopped because of an incompatible simulator. Your current selection includes {0}, compatible with this add-on. Start the request again from your list on Talvena.',
  '{0} {1} avec cet add-on, mais l’installation automatique n’est pas prête sur ce PC. {2}':
    '{0} {1} with this add-on, but automatic installation is not ready on this PC. {2}',
  'sont compatibles': 'are compatible',
  'est compatible': 'is compatible',
  'Vérifiez vos simulateurs, puis relancez la demande sur Talvena.':
    'Check your simulators, then retry it in your list on the Talvena website.',
  'Votre liste est gérée par un autre PC. Vérifiez sa configuration dans le Hub de cet ordinateur avant de relancer la demande sur Talvena.':
    'Your list is managed by another PC. Check its setup in the Hub on that computer before starting the request again on Talvena.',
  'Cet add-on nécessite {0}.{1} Choisissez un simulateur compatible, puis relancez la demande sur Talvena. Si vous ne l’utilisez pas, retirez cette demande de votre liste.':
    'This add-on requires {0}.{1} Choose a compatible simulator, then retry it in your list on the Talvena website. If you do not use it, remove this request from your list.',
  'Votre liste utilise {0}.': 'Your list uses {0}.',
  'Aucun simulateur n’est choisi pour votre liste.': 'No simulator is chosen for your list.',
  'Le simulateur choisi lors de la tentative n’est pas compatible avec cet add-on. Consultez sa fiche pour connaître les versions prises en charge, puis relancez ou retirez la demande sur Talvena.':
    'The simulator chosen for the attempt is not compatible with this add-on. See its details for the supported versions, then restart or remove the request on Talvena.',
  'Installation interrompue. Relancez cette demande depuis votre liste sur le site.':
    'Installation interrupted. Start this request again from your list on the website.',
  'L’installation n’a pas pu continuer. Consultez « Activité » pour le détail, puis relancez ou retirez la demande sur Talvena.':
    'The installation could not continue. See Activity for details, then restart or remove the request on Talvena.',
  'À confirmer': 'Needs confirming',
  'À relancer': 'Needs restarting',
  'Configuration à confirmer': 'Setup not confirmed',
  'Géré sur un autre PC': 'Managed on another PC',
  'Cette demande est en cours sur un autre PC.': 'This request is in progress on another PC.',
  'Vérifier mes simulateurs': 'Check my simulators',
  'Choisir mes simulateurs': 'Choose my simulators',
  'Où installer les add-ons de votre liste ?': 'Where should the add-ons in your list be installed?',
  'Choisissez les simulateurs et leurs dossiers sur ce PC. Le Hub téléchargera et installera les add-ons ajoutés à votre liste Talvena lorsqu’il est ouvert et que les simulateurs concernés sont fermés.':
    'Choose the simulators and their folders on this PC. The Hub will download and install the add-ons in your Talvena list while it is open and the relevant simulators are closed.',
  'Vos demandes restent dans la liste tant qu’aucune destination n’est choisie.':
    'Your requests stay in the list until you choose a destination.',
  'Terminer plus tard': 'Finish later',
  'Le choix n’a pas pu être enregistré. Réessayez.': 'Your choice could not be saved. Try again.',
  'Étapes de préparation': 'Setup steps',
  Bienvenue: 'Welcome',
  'Votre compte': 'Your account',
  'Vos simulateurs': 'Your simulators',
  'Prêt à utiliser le Hub': 'Ready to use the Hub',
  'Vos choix restent modifiables dans les paramètres.': 'You can change your choices later in settings.',
  'Bienvenue dans Talvena Hub': 'Welcome to Talvena Hub',
  'Préparons votre compte et vos simulateurs pour installer vos add-ons.':
    'Let’s set up your account and simulators so that you can install add-ons.',
  'MSFS 2020, MSFS 2024, ou les deux': 'MSFS 2020, MSFS 2024, or both',
  'Le Hub détecte les dossiers disponibles. Vous confirmez où vos add-ons seront installés.':
    'The Hub detects the available folders. You confirm where your add-ons will be installed.',
  'Vous pourrez interrompre cet assistant et le reprendre depuis le menu Aide.':
    'You can leave this assistant and resume it from the Help menu.',
  Commencer: 'Start',
  'Connectez votre compte Talvena': 'Connect your Talvena account',
  'Retrouvez votre bibliothèque, votre liste d’installation et votre accès Korva si vous en avez un.':
    'Get your library, your installation list and, if you have it, your Korva access.',
  'Parfait, votre compte est connecté.': 'Your account is connected.',
  'Vous pouvez passer au choix de vos simulateurs.': 'You can now choose your simulators.',
  Continuer: 'Continue',
  'Validez la connexion dans votre navigateur': 'Confirm the connection in your browser',
  'Revenez ensuite dans le Hub : cette étape se mettra à jour automatiquement.':
    'Then come back to the Hub: this step will update automatically.',
  'Code de connexion': 'Sign-in code',
  'Rouvrir la page de connexion': 'Open the sign-in page again',
  'La connexion se fait sur le site Talvena': 'You sign in on the Talvena website',
  'Votre mot de passe n’est jamais demandé dans le Hub.': 'The Hub never asks for your password.',
  'Connecter mon compte': 'Connect my account',
  'Ouverture de la connexion…': 'Opening the connection…',
  'Continuer sans compte': 'Continue without an account',
  'Choisissez vos simulateurs': 'Choose your simulators',
  'Les dossiers sont détectés automatiquement. Confirmez MSFS 2020, MSFS 2024, ou les deux.':
    'Folders are detected automatically. Confirm MSFS 2020, MSFS 2024, or both.',
  'Très bien, votre choix est enregistré.': 'Your choice is saved.',
  'Modifier mon choix': 'Change my choice',
  'Détecter mes simulateurs': 'Detect my simulators',
  'Vous ne voyez pas votre simulateur ? Lancez-le une première fois, fermez-le, puis relancez la détection.':
    'Can’t see your simulator? Start it once, close it, then run detection again.',
  'Tout est prêt pour votre premier add-on': 'Everything is ready for your first add-on',
  'Choisissez un add-on compatible dans le catalogue. Le Hub vous guidera pour son installation.':
    'Choose a compatible add-on in the catalogue. The Hub will guide you through its installation.',
  Connecté: 'Connected',
  'À connecter plus tard': 'Not connected yet',
  'Votre liste d’installation Talvena sera également prise en compte si votre compte est connecté.':
    'Your Talvena installation list will also be processed if your account is connected.',
  'Ouvrir le catalogue': 'Open the catalogue',
  Retour: 'Back',
  'Téléchargements à reprendre': 'Downloads to resume',
  'Ces transferts ont été interrompus. Le Hub vérifiera la version et le simulateur avant de reprendre les fichiers disponibles.':
    'These transfers were interrupted. The Hub will check the version and the simulator before resuming the available files.',
  Enregistré: 'Saved',
  Reprendre: 'Resume',
  'Retirer de la liste': 'Remove from the list',
  'Le catalogue doit être disponible pour reprendre ce téléchargement.':
    'The catalogue must be available to resume this download.',
  'Cette version n’est plus proposée. Consultez la version actuelle dans le catalogue avant de l’installer.':
    'This version is no longer offered. See the current version in the catalogue before installing it.',
  'Choisissez un nombre entier supérieur ou égal à 1.': 'Choose a whole number of 1 or more.',
  Korva: 'Korva',
  'Membre gratuit': 'Free member',
  Visiteur: 'Guest',
  'Sans bridage de débit Talvena': 'No Talvena speed limit',
  '{0} maximum au total': 'Up to {0} in total',
  'Sans quota de téléchargements': 'No download quota',
  '1 téléchargement à la fois': '1 download at a time',
  'Conditions de téléchargement': 'Download conditions',
  'Droits de téléchargement à vérifier': 'Download conditions not confirmed',
  'Les conditions de votre compte sont momentanément indisponibles. Synchronisez votre compte depuis les paramètres pour les actualiser.':
    'Your account’s conditions are unavailable at the moment. Sync your account from settings to refresh them.',
  'Vos installations locales restent accessibles.': 'Your local installations remain accessible.',
  'Installation, mises à jour et file d’attente incluses gratuitement.':
    'Installation, updates and queue included free of charge.',
  'Un compte gratuit permet de télécharger jusqu’à': 'A free account downloads at up to',
  'Relier mon compte gratuit ·': 'Link my free account ·',
  'Découvrir Korva': 'Discover Korva',
  'Régler les téléchargements simultanés': 'Set simultaneous downloads',
  'Téléchargements simultanés sur ce PC': 'Simultaneous downloads on this PC',
  'Adaptez ce réglage à votre connexion et à votre PC. Il ne limite pas votre abonnement Korva. Les opérations déjà en cours continuent.':
    'Adjust this setting to your connection and your PC. It does not limit your Korva subscription. Operations already in progress continue.',
  Enregistrer: 'Save',
  'Ce réglage n’a pas pu être enregistré sur cet ordinateur. Réessayez.':
    'This setting could not be saved on this computer. Try again.',
  'Votre bibliothèque MSFS': 'Your MSFS library',
  'Installez et gérez vos add-ons.': 'Install and manage your add-ons.',
  'Configurez votre simulateur.': 'Set up your simulator.',
  'Consultez les nouvelles versions de vos add-ons installés.': 'See the new versions of your installed add-ons.',
  'Retrouvez vos installations ou choisissez un nouvel add-on dans le catalogue.':
    'Find your installations or choose a new add-on in the catalogue.',
  'Détectez MSFS 2020 ou MSFS 2024 pour choisir où installer vos add-ons.':
    'Detect MSFS 2020 or MSFS 2024 to choose where to install your add-ons.',
  'Voir les mises à jour': 'View updates',
  'Parcourir le catalogue': 'Browse the catalogue',
  'Détecter mon simulateur': 'Detect my simulator',
  'Voir le catalogue': 'View the catalogue',
  'Destination des installations': 'Installation destination',
  'Simulateurs sélectionnés': 'Selected simulators',
  'Simulateur à configurer': 'No simulator set up',
  'Seuls les add-ons compatibles peuvent y être installés.': 'Only compatible add-ons can be installed there.',
  'Lancez la détection pour commencer.': 'Run detection to get started.',
  'Disponible dans l’application Windows.': 'Available in the Windows application.',
  'Installés sur cet ordinateur': 'Installed on this computer',
  'Mises à jour disponibles': 'Updates available',
  'Au catalogue': 'In the catalogue',
  'Tout voir': 'View all',
  'Dernières installations': 'Latest installations',
  Gérer: 'Manage',
  'Des installations sont enregistrées sur cet ordinateur. Consultez Add-ons installés pour les retrouver.':
    'Installations are recorded on this computer. Open Installed add-ons to find them.',
  'Aucune installation enregistrée sur cet ordinateur.': 'No installation recorded on this computer.',
  'Rechercher un add-on installé…': 'Search for an installed add-on…',
  'Rechercher un add-on installé': 'Search for an installed add-on',
  'Filtre bibliothèque': 'Library filter',
  'Mises à jour · {0}': 'Updates · {0}',
  'À réparer · {0}': 'Needs repair · {0}',
  'À jour': 'Up to date',
  'Détecter les add-ons': 'Detect add-ons',
  'Recherche en cours…': 'Searching…',
  'Détectez d’abord un dossier MSFS dans l’application Windows.':
    'First detect an MSFS folder in the Windows application.',
  'Disponible à la fin de l’opération en cours.': 'Available when the current operation finishes.',
  'sur {0}': 'of {0}',
  'Réinitialiser les filtres': 'Reset filters',
  'Dossier sélectionné': 'Selected folder',
  'Version installée': 'Installed version',
  'Versions installées': 'Installed versions',
  'Nouvelle version': 'New version',
  'Le dossier de cet add-on est introuvable. Vérifiez que son disque est connecté avant de le réparer.':
    'This add-on’s folder cannot be found. Check that its disk is connected before repairing it.',
  'contrôle natif': 'native check',
  'contrôle du Hub': 'Hub check',
  'cette cible': 'this target',
  'cet emplacement': 'this location',
  'La liste des installations n’a pas pu être lue.': 'The list of installations could not be read.',
  'Vos add-ons installés restent sur cet ordinateur.': 'Your installed add-ons remain on this computer.',
  'Voir la fiche': 'View details',
  'Actions pour {0} — {1}': 'Actions for {0} — {1}',
  'Télécharger à nouveau les fichiers pour réparer cet add-on.': 'Download the files again to repair this add-on.',
  'Les outils de maintenance seront disponibles à la fin de l’opération en cours.':
    'Maintenance tools will be available when the current operation finishes.',
  'Aucune mise à jour à afficher.': 'No update to show.',
  'Aucune réparation à afficher.': 'No repair to show.',
  'Aucun add-on ne correspond à ces filtres.': 'No add-on matches these filters.',
  'Vous n’avez pas encore installé d’add-on avec le Hub.': 'You have not installed any add-on with the Hub yet.',
  'Voir tous les add-ons installés': 'View all installed add-ons',
  'Ces add-ons restent installés même s’ils ne sont plus proposés au catalogue.':
    'These add-ons stay installed even if the catalogue no longer offers them.',
  'Installations hors catalogue': 'Installations outside the catalogue',
  'Hors catalogue actuel': 'Not in the current catalogue',
  'Opérations en cours': 'Operations in progress',
  'Préparation des installations…': 'Preparing the installations…',
  'Cette session': 'This session',
  'Téléchargements et opérations': 'Downloads and operations',
  'Filtrer les opérations': 'Filter operations',
  Erreurs: 'Errors',
  'Effacer les activités terminées': 'Clear finished activity',
  'Efface les activités terminées, annulées ou en erreur. Les opérations en cours sont conservées.':
    'Clears activity that is complete, cancelled or ended with errors. Operations in progress are kept.',
  'Aucune opération en cours.': 'No operations in progress.',
  'Aucune opération en erreur.': 'No operations with errors.',
  'Aucune opération terminée pour le moment.': 'No completed operations yet.',
  'Voir toute l’activité': 'View all activity',
  'Les téléchargements, installations et mises à jour de cette session apparaîtront ici.':
    'This session’s downloads, installations and updates will appear here.',
  'Cette destination ne correspond pas à celle du lien reçu.':
    'This destination does not match the one in the link you received.',
  'Cette version n’est pas compatible avec cette destination.': 'This version is not compatible with this destination.',
  'Choisir vos simulateurs': 'Choose your simulators',
  'Choisir le simulateur': 'Choose the simulator',
  'Installer {0}': 'Install {0}',
  'Installer un add-on': 'Install an add-on',
  'Choisissez un ou plusieurs simulateurs pour vos prochaines installations.':
    'Choose one or more simulators for future installations.',
  'Choisissez un simulateur ou les deux.': 'Choose one simulator or both.',
  'Choisissez où installer cet add-on.': 'Choose where to install this add-on.',
  'Choisissez le simulateur à utiliser dans le Hub.': 'Choose the simulator to use in the Hub.',
  'Choisissez où installer cet add-on. Vous pouvez sélectionner plusieurs simulateurs.':
    'Choose where to install this add-on. You can select several simulators.',
  'Annuler le choix du simulateur': 'Cancel simulator selection',
  'Recherche des simulateurs installés…': 'Looking for installed simulators…',
  'La détection des simulateurs n’a pas abouti. Réessayez.': 'Simulator detection did not complete. Try again.',
  'Relancer la détection': 'Run detection again',
  'Aucun simulateur détecté. Installez et lancez MSFS une première fois, puis relancez la détection. Si le dossier Community est un lien, le dossier auquel il mène doit aussi s’appeler Community.':
    'No simulator detected. Install and start MSFS once, then run detection again. If the Community folder is a link, the folder that it leads to must also be called Community.',
  'Simulateurs détectés': 'Detected simulators',
  'Installer dans': 'Install in',
  'Installation indisponible pour ce simulateur.': 'Installation unavailable for this simulator.',
  'Installation {0}': 'Installation {0}',
  'Dossier du simulateur :': 'Simulator folder:',
  'Dossier :': 'Folder:',
  'Le Hub choisit automatiquement le dossier adapté à chaque add-on.':
    'The Hub automatically chooses the right folder for each add-on.',
  'Les add-ons seront installés dans chaque simulateur sélectionné compatible.':
    'The add-ons will be installed in each compatible selected simulator.',
  'Un seul simulateur a été détecté sur ce PC.': 'Only one simulator was detected on this PC.',
  'Aucune des destinations détectées ne permet cette installation.':
    'None of the detected destinations allows this installation.',
  'Sélectionnez un simulateur pour continuer.': 'Select a simulator to continue.',
  'Sélectionnez au moins un simulateur pour continuer.': 'Select at least one simulator to continue.',
  'Ce choix s’applique aux prochaines installations du catalogue et de votre liste Talvena sur ce PC.':
    'This choice applies to the next installations from the catalogue and from your Talvena list on this PC.',
  'Utiliser ce simulateur': 'Use this simulator',
  'Installer dans {0} simulateurs': 'Install in {0} simulators',
  'Installer dans les destinations choisies': 'Install in the chosen destinations',
  'En attente d’une place de téléchargement': 'Waiting for a download slot',
  'Vérification des fichiers déjà téléchargés': 'Checking files already downloaded',
  'Vérification des fichiers': 'Checking files',
  'Préparation des fichiers': 'Preparing files',
  'Préparation de l’installation': 'Preparing the installation',
  'Installation dans MSFS': 'Installing in MSFS',
  Finalisation: 'Finalising',
  'Annulation en cours': 'Cancelling',
  Vérification: 'Verification',
  '{0} / {1} fichier(s)': '{0} / {1} file(s)',
  'Cache local': 'Local cache',
  'Il faut {0} libres sur le disque du simulateur, et il en reste {1}. Libérez de la place, puis réessayez.':
    'Installing needs {0} free on the simulator’s disk, which has {1}. Free up some space, then try again.',
  'L’espace disque est insuffisant. Libérez de la place, puis réessayez.':
    'There is not enough disk space. Free up some space, then try again.',
  'Le Hub ne peut pas accéder au dossier. Vérifiez ses autorisations, puis réessayez.':
    'The Hub cannot access the folder. Check its permissions, then try again.',
  'La connexion a été interrompue. Vérifiez votre accès à Internet, puis réessayez.':
    'The connection was interrupted. Check your Internet access, then try again.',
  'Les fichiers n’ont pas passé les vérifications de sécurité. Contactez l’assistance Talvena.':
    'The files did not pass the security checks. Contact Talvena support.',
  'Une vérification est nécessaire avant l’installation. Consultez la fiche de l’add-on dans le Catalogue.':
    'A check is needed before installing. See the add-on’s details in the Catalogue.',
  'Recherche des add-ons installés…': 'Looking for installed add-ons…',
  '{0} add-on(s) lus sur {1}': '{0} of {1} add-on(s) read',
  'La recherche des add-ons n’a pas pu être terminée. Réessayez depuis Add-ons installés.':
    'The search for add-ons could not be completed. Try again from Installed add-ons.',
  'Ajout de l’installation à la bibliothèque…': 'Adding the installation to the library…',
  'Enregistrement de l’installation…': 'Saving the installation…',
  'Installation enregistrée dans la bibliothèque.': 'Installation saved in the library.',
  'Installation ajoutée à la bibliothèque.': 'Installation added to the library.',
  'L’installation n’a pas pu être ajoutée. Relancez la détection du dossier MSFS, puis réessayez.':
    'The installation could not be added. Detect the MSFS folder again, then retry.',
  'L’opération n’a pas pu être terminée. Contactez l’assistance Talvena si le problème persiste.':
    'The operation could not be completed. Contact Talvena support if the problem persists.',
  'Vérification terminée. Consultez le résultat du test.': 'Verification complete. See the test result.',
  'Vérification en cours…': 'Verifying…',
  'Opération terminée.': 'Operation complete.',
  'Opération en cours…': 'Operation in progress…',
  'Fichier : {0}': 'File: {0}',
  Échec: 'Failed',
  'Le disque de votre dossier personnel est plein. Libérez de la place, puis réessayez.':
    'The disk of your home folder is full. Free some space, then try again.',
  'Ce disque est en lecture seule. S’il sert aussi à Windows, arrêtez Windows complètement, sans veille prolongée ni démarrage rapide. Sinon, montez-le en écriture, puis réessayez.':
    'This disk is read-only. If Windows uses it too, shut Windows down completely, without hibernation or fast startup. Otherwise, mount it for writing, then try again.',
  'Un disque ne répond plus correctement. Sauvegardez vos fichiers, vérifiez son branchement et son état, puis réessayez.':
    'A disk no longer works properly. Back up your files, check its cable and its condition, then try again.',
  'Le Hub ne peut pas enregistrer le catalogue. Vérifiez que vous pouvez écrire dans votre dossier personnel, puis réessayez.':
    'The Hub cannot save the catalogue. Check that you can write to your home folder, then try again.',
  'Le catalogue est devenu trop volumineux pour cette version du Hub. Mettez le Hub à jour.':
    'The catalogue has become too large for this version of the Hub. Update the Hub.',
  'Le Hub ne peut pas lire le fichier « {0} ». Modifiez ses autorisations et celles de son dossier, ou renommez-le, puis réessayez.':
    'The Hub cannot read the file “{0}”. Change its permissions and those of its folder, or rename it, then try again.',
  'Le dossier de cet add-on a changé sans le Hub. Réparez l’add-on, puis réessayez. Si la réparation est impossible, déplacez ce dossier hors de Community, puis actualisez la liste.':
    'This add-on’s folder was changed without the Hub. Repair the add-on, then try again. If it cannot be repaired, move this folder out of Community, then refresh the list.',
  'Aucun test de cette version n’est en cours. Installez-la ou, si elle est déjà installée, choisissez « Abandonner et restaurer l’état précédent ».':
    'This version is not being tested. Install it or, if it is installed already, choose “Abandon and restore the previous state”.',
  'Le Hub ne peut pas lire le fichier « {0} ». S’il est endommagé, supprimez-le, puis actualisez le catalogue.':
    'The Hub cannot read the file “{0}”. If it is damaged, delete it, then refresh the catalogue.',
  'Un pare-feu, un antivirus ou un réseau public a remplacé le certificat de Talvena. Autorisez le Hub ou changez de réseau, puis réessayez. Vérifiez aussi la date de cet ordinateur.':
    'A firewall, an antivirus or a public hotspot has replaced Talvena’s certificate. Allow the Hub there or connect elsewhere, then try again. Also check this computer’s date.',
  'Cet add-on a été copié dans Community sans le Hub. Dans Add-ons installés, choisissez « Détecter les add-ons », puis « Ajouter au Hub ».':
    'This add-on was copied into Community without the Hub. In Installed add-ons, choose “Detect add-ons”, then “Add to the Hub”.',
  'Cette version contient un fichier qui porte le même nom que le vôtre : {0}. Déplacez le vôtre hors du dossier de l’add-on ou, si ce dossier vient d’une copie interrompue, déplacez-le en entier hors de Community, puis réessayez.':
    'This version contains a file with the same name as yours: {0}. Move yours out of the add-on’s folder or, if that folder comes from an interrupted copy, move the whole folder out of Community, then try again.',
  'Le dossier de cet add-on contient un lien, ou un fichier dont le nom est interdit sous Windows : {0}. Déplacez-le hors du dossier de l’add-on, puis réessayez.':
    'This add-on’s folder contains a link, or a file whose name Windows forbids: {0}. Move it out of the add-on’s folder, then try again.',
  'Un fichier de cet add-on a été supprimé ou modifié : {0}. Remettez-le en place, puis réessayez. Si vous réparez plutôt l’add-on, un nouvel essai dans le simulateur sera nécessaire.':
    'A file of this add-on was deleted or changed: {0}. Put it back, then try again. If you repair the add-on instead, a new test in the simulator will be needed.',
  'Un fichier de cet add-on a été supprimé ou modifié : {0}. Remettez-le en place ou réparez l’add-on, puis réessayez.':
    'A file of this add-on was deleted or changed: {0}. Put it back or repair the add-on, then try again.',
  'Le dossier de cet add-on est en lecture seule ou appartient à un autre utilisateur. Modifiez ses autorisations, puis réessayez.':
    'This add-on’s folder is read-only or belongs to another user. Change its permissions, then try again.',
  'Le dossier de cet add-on dans Community est un lien vers un autre emplacement. Remplacez le lien par le dossier lui-même, puis réessayez.':
    'This add-on’s folder in Community is a link to another place. Replace the link with the folder itself, then try again.',
  'Fermez Microsoft Flight Simulator, puis réessayez.': 'Close Microsoft Flight Simulator, then try again.',
  'Essayez d’abord l’add-on : lancez Microsoft Flight Simulator, puis fermez-le complètement avant de finaliser le test. Laissez le Hub ouvert pendant votre essai.':
    'Try the add-on first: start Microsoft Flight Simulator, then close it completely before you finalise the test. Keep the Hub open during your test.',
  'Ce test remplace une version publiée. Installez-la ou réparez-la avec le Hub dans ce simulateur, puis réessayez.':
    'This test replaces a published version. Install or repair that one with the Hub in this simulator, then try again.',
  'Ce document a été supprimé ou modifié. Remettez-le en place depuis la corbeille, ou supprimez-le et réparez l’add-on.':
    'This document was deleted or changed. Restore it from the trash, or delete it and repair the add-on.',
  'La documentation de cette version a changé depuis son installation. Désinstallez cet add-on de tous vos simulateurs, puis installez-le de nouveau.':
    'The documentation of this version has changed since it was installed. Uninstall this add-on from every simulator, then install it again.',
  'Aucune application n’a pu ouvrir ce document. Installez-en une pour ce type de fichier, puis réessayez.':
    'No application could open this document. Install one for this type of file, then try again.',
  'Fermez Microsoft Flight Simulator, puis relancez l’installation.':
    'Close Microsoft Flight Simulator, then start the installation again.',
  'La connexion à votre compte a expiré. Reconnectez-vous dans les paramètres, puis réessayez.':
    'Your account connection has expired. Reconnect in settings, then try again.',
  'Le Hub ne peut pas vérifier si cette version est toujours disponible. Vérifiez votre connexion Internet, puis réessayez.':
    'The Hub cannot check whether this version is still available. Check your Internet connection, then try again.',
  'Cette version n’est plus disponible à l’installation. Actualisez le catalogue pour voir les versions proposées.':
    'This version can no longer be installed. Refresh the catalogue to see the versions on offer.',
  'Les informations d’installation ont changé. Actualisez le catalogue, puis relancez l’installation.':
    'The installation information has changed. Refresh the catalogue, then start the installation again.',
  'L’heure de Windows est trop décalée pour autoriser le téléchargement. Dans les paramètres Windows, ouvrez « Date et heure », activez le réglage automatique et choisissez « Synchroniser maintenant », puis réessayez.':
    'The Windows clock is too far off to authorise the download. In Windows settings, open “Date & time”, turn on automatic time and choose “Sync now”, then try again.',
  'Le Hub n’a pas pu vérifier l’heure renvoyée par le serveur Talvena. Le téléchargement a été arrêté. Réessayez ; si l’erreur revient, contactez l’assistance Talvena.':
    'The Hub could not check the time returned by the Talvena server. The download was stopped. Try again; if it happens again, contact Talvena support.',
  'L’autorisation temporaire de téléchargement a expiré. Relancez l’installation pour en demander une nouvelle.':
    'The temporary download authorisation has expired. Start the installation again to request a new one.',
  'L’autorisation de téléchargement reçue de Talvena a une durée de validité trop longue. Le Hub l’a refusée. Réessayez ; si l’erreur revient, contactez l’assistance Talvena.':
    'The download authorisation received from Talvena is valid for too long. The Hub refused it. Try again; if it happens again, contact Talvena support.',
  'Le Hub n’a pas pu valider l’autorisation de téléchargement reçue de Talvena. Le téléchargement a été arrêté. Actualisez le catalogue et réessayez ; si l’erreur revient, contactez l’assistance Talvena.':
    'The Hub could not validate the download authorisation received from Talvena. The download was stopped. Refresh the catalogue and try again; if it happens again, contact Talvena support.',
  'Talvena n’a pas fourni l’autorisation nécessaire pour télécharger cet add-on. Réessayez ; si l’erreur revient, contactez l’assistance Talvena.':
    'Talvena did not provide the authorisation needed to download this add-on. Try again; if it happens again, contact Talvena support.',
  'Le Hub ne peut pas valider les conditions de téléchargement reçues de Talvena. Réessayez ; si l’erreur revient, contactez l’assistance Talvena.':
    'The Hub cannot validate the download conditions received from Talvena. Try again; if it happens again, contact Talvena support.',
  'Talvena n’a pas confirmé le compte utilisé pour télécharger. Synchronisez votre compte dans les paramètres, puis réessayez.':
    'Talvena did not confirm the account used for downloading. Sync your account in settings, then try again.',
  'Le Hub n’a pas pu joindre le service Talvena qui autorise le téléchargement. Vérifiez votre connexion Internet, puis réessayez.':
    'The Hub could not reach the Talvena service that authorises downloads. Check your Internet connection, then try again.',
  'L’accès à cette opération a été refusé. Vérifiez votre compte dans les paramètres, puis réessayez.':
    'Access to this operation was refused. Check your account in settings, then try again.',
  'Le Hub ne peut pas préparer ce document. Vérifiez l’accès au dossier de documentation ou contactez l’assistance Talvena.':
    'The Hub cannot prepare this document. Check access to the documentation folder or contact Talvena support.',
  'Le fichier n’a pas pu être vérifié. L’installation est interrompue. Actualisez le catalogue et réessayez.':
    'The file could not be verified. The installation has been stopped. Refresh the catalogue and try again.',
  'L’espace disponible est insuffisant. Libérez de la place sur le disque, puis réessayez.':
    'There is not enough space available. Free up space on the disk, then try again.',
  'Le Hub ne peut pas accéder à un fichier. Fermez le simulateur et vérifiez que le dossier est accessible, puis réessayez.':
    'The Hub cannot access a file. Close the simulator and check that the folder is accessible, then try again.',
  'Le service est momentanément inaccessible. Vérifiez votre connexion Internet, puis réessayez.':
    'The service is temporarily unreachable. Check your Internet connection, then try again.',
  'Il manque des composants à votre système. Installez-les avec « {0} », puis réessayez.':
    'Your system lacks some components. Install them with “{0}”, then try again.',
  'Cette version demande une distribution Linux plus récente. Installez-la après avoir mis votre système à niveau.':
    'This version needs a newer Linux distribution. Install it after you have upgraded your system.',
  'Le Hub ne s’est pas fermé à temps. Redémarrez l’ordinateur, puis réessayez.':
    'The Hub did not close in time. Restart the computer, then try again.',
  'Le programme d’installation s’est arrêté. Votre version actuelle reste utilisable. Réessayez ; si le problème persiste, contactez l’assistance Talvena.':
    'The installer stopped. You can go on using your current version. Try again; if the problem persists, contact Talvena support.',
  'Trop de tentatives rapprochées. Patientez un instant avant de réessayer.':
    'Too many attempts in a short time. Wait a moment before trying again.',
  'L’opération n’a pas pu être terminée. Réessayez ; si le problème persiste, contactez l’assistance Talvena.':
    'The operation could not be completed. Try again; if the problem persists, contact Talvena support.',
  'Installation terminée': 'Installation complete',
  'Désinstallation terminée': 'Uninstall complete',
  'Voir l’activité': 'View activity',
  'Fermer la confirmation': 'Close confirmation',
  'Confirmations des opérations': 'Operation confirmations',
  'Téléchargements et installations': 'Downloads and installations',
  'Vos add-ons, du téléchargement à l’installation.': 'Your add-ons, from download to installation.',
  'Masquer les téléchargements': 'Hide downloads',
  'Aucun téléchargement pour le moment.': 'No downloads at the moment.',
  'Opérations en erreur': 'Failed operations',
  'Historique des opérations': 'Operation history',
  'Les opérations continuent si vous masquez cette fenêtre.': 'Operations continue if you hide this window.',
  'Retrouvez ces opérations dans Activité.': 'These operations are also in Activity.',
  'Lancez une installation depuis le catalogue ou votre liste.':
    'Start an installation from the catalogue or your list.',
  Masquer: 'Hide',
  Fermer: 'Close',
  'File d’attente': 'Queue',
  'Annuler la file restante': 'Cancel the remaining queue',
  'Les prochains téléchargements démarreront automatiquement. Les dépendances passent en premier.':
    'The next downloads will start automatically. Dependencies go first.',
  'Annuler une opération du lot empêche aussi les suivantes de démarrer.':
    'Cancelling one operation in the set also stops the next ones from starting.',
  Début: 'Started',
  Validation: 'Validation',
  Terminé: 'Complete',
  'En pause': 'Paused',
  '{0} le téléchargement de {1}': '{0} the download of {1}',
  'Mettre en pause': 'Pause',
  'Annuler l’opération pour {0}': 'Cancel the operation for {0}',
  'de cette étape': 'of this step',
  'Progression de {0}': 'Progress of {0}',
  'Étapes de l’installation': 'Installation steps',
  terminé: 'complete',
  'à venir': 'to come',
  Téléchargé: 'Downloaded',
  Vérifié: 'Verified',
  Préparé: 'Prepared',
  Fichiers: 'Files',
  Débit: 'Speed',
  'Mesure en cours…': 'Measuring…',
  'Temps écoulé': 'Elapsed time',
  'Temps restant estimé': 'Estimated time remaining',
  'Fichiers déjà téléchargés · vérification en cours': 'Files already downloaded · verification in progress',
  'Détectez d’abord le dossier MSFS dans l’application Talvena Hub pour Windows.':
    'First detect the MSFS folder in the Talvena Hub application for Windows.',
  "Le scan Community n'a pas pu être terminé.": 'The Community scan could not be completed.',
  'Version privée gérée par le Hub. Retrouvez ses commandes dans le canal privé.':
    'Private version managed by the Hub. Find its controls in the private channel.',
  'Géré par Talvena Hub, version {0}.': 'Managed by Talvena Hub, version {0}.',
  'Addon connu du catalogue, mais non géré par ce registre local.':
    'Add-on known to the catalogue, but not managed by this local registry.',
  'Dossier Community détecté, non géré par Talvena Hub.': 'Community folder detected, not managed by Talvena Hub.',
  'Dossier sans manifest MSFS détecté.': 'Folder without an MSFS manifest detected.',
  'Scan indisponible': 'Scan unavailable',
  'Un add-on installé manuellement manque à la liste ? Utilisez « Détecter les add-ons » pour le retrouver.':
    'Is a manually installed add-on missing from the list? Use “Detect add-ons” to find it.',
  'Add-ons trouvés sur cet ordinateur': 'Add-ons found on this computer',
  'Recherche indisponible': 'Search unavailable',
  'Dossier analysé :': 'Folder scanned:',
  'Analyser aussi {0}': 'Also scan {0}',
  'Gérés par le Hub': 'Managed by the Hub',
  'À ajouter au Hub': 'To add to the Hub',
  'Autres add-ons': 'Other add-ons',
  'Résultats Community': 'Community results',
  'Ces dossiers n’ont pas pu être lus : {0}. Vérifiez leur disque et leurs autorisations, puis relancez la détection.':
    'These folders could not be read: {0}. Check their disk and permissions, then run the detection again.',
  'Version {0}': 'Version {0}',
  'Ajoutez cet add-on au Hub pour suivre ses mises à jour.': 'Add this add-on to the Hub to follow its updates.',
  'Cet add-on n’est pas géré par le Hub.': 'This add-on is not managed by the Hub.',
  'Certains fichiers nécessitent une vérification. Consultez la fiche de l’add-on.':
    'Some files need checking. See the add-on’s details.',
  'Dans le Hub': 'In the Hub',
  'Disponible sur Talvena': 'Available on Talvena',
  Conflit: 'Conflict',
  'Installation manuelle': 'Manual installation',
  'Ouvrir le dossier': 'Open folder',
  'Mettre de côté': 'Set aside',
  'Déplacer hors du simulateur sans supprimer les fichiers': 'Move out of the simulator without deleting the files',
  'Ajouter au Hub': 'Add to the Hub',
  Fiche: 'Details',
  "L'ouverture du dossier est disponible dans l'application desktop.":
    'Folders can be opened in the desktop application.',
  'Le déplacement d’un dossier nécessite le Hub pour Windows et une destination MSFS détectée.':
    'Moving a folder requires the Hub for Windows and a detected MSFS destination.',
  'Mettre « {0} » de côté ? Ses fichiers seront conservés hors du dossier Community et cet add-on ne sera plus chargé par le simulateur.':
    'Set “{0}” aside? Its files will be kept outside the Community folder and the simulator will no longer load this add-on.',
  'Mise en quarantaine': 'Setting the folder aside',
  'Conflit déplacé': 'Folder set aside',
  'Le dossier a bien été mis de côté, mais la liste n’a pas pu être actualisée. Relancez « Détecter les add-ons ».':
    'The folder was set aside, but the list could not be refreshed. Run “Detect add-ons” again.',
  'Conflit résolu': 'Conflict resolved',
  'Fichiers mis de côté, qui occupent de l’espace disque jusqu’à ce que vous les supprimiez : {0}':
    'Files set aside, which take up disk space until you delete them: {0}',
  'Vos fichiers ont été mis de côté.': 'Your files were set aside.',
  'Vos fichiers modifiés ou personnels sont conservés. Reprenez ce qu’il vous faut avant de supprimer ce dossier : {0}':
    'Your changed or personal files are kept. Take what you need before you delete this folder: {0}',
  'Resolution interrompue': 'Resolution interrupted',
  'Le dossier conflictuel n’a pas pu être mis en quarantaine.': 'The conflicting folder could not be set aside.',
  installation: 'installation',
  installations: 'installations',
  'compatibilité 2020': '2020 compatibility',
} satisfies Record<string, string>
