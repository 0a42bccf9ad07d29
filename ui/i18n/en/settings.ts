export default {
  et: 'and',
  'Rubriques des paramètres': 'Settings sections',
  Installations: 'Installations',
  Compte: 'Account',
  Interface: 'Interface',
  Application: 'Application',
  Assistance: 'Support',
  Apparence: 'Appearance',
  'Mode d’affichage': 'Display mode',
  'Automatique (système)': 'Automatic (system)',
  Clair: 'Light',
  Sombre: 'Dark',
  'Le thème Talvena suit votre système, actuellement en mode {0}.':
    'The Talvena theme follows your system, currently in {0} mode.',
  sombre: 'dark',
  clair: 'light',
  'Le thème Talvena reste en mode {0}, indépendamment du système.':
    'The Talvena theme stays in {0} mode, independently of your system.',
  'Votre choix est appliqué pour cette session, mais n’a pas pu être enregistré sur ce PC.':
    'Your choice applies to this session but could not be saved on this PC.',
  Langue: 'Language',
  'En mode automatique : français si le système est en français, anglais pour les autres langues.':
    'In automatic mode: French when the system language is French, English for other languages.',
  'Installations depuis le Hub': 'Installations from the Hub',
  'Les add-ons du catalogue seront installés dans chacun des simulateurs sélectionnés compatibles.':
    'Catalogue add-ons will be installed in each selected compatible simulator.',
  'Ce choix s’applique aussi à votre liste Talvena sur ce PC.':
    'This selection also applies to your Talvena list on this PC.',
  'Aucun simulateur sélectionné': 'No simulator selected',
  'Voir les dossiers détectés': 'View detected folders',
  'Préparez les informations utiles à l’équipe Talvena. Le rapport n’est envoyé que si vous le transmettez.':
    'Prepare useful information for the Talvena team. The report is only sent if you share it.',
  'Le cache de téléchargement n’a pas pu être vidé.': 'The download cache could not be cleared.',
  'Cache installeur Hub vide.': 'Hub installer cache cleared.',
  'Préparations incomplètes supprimées.': 'Incomplete downloads deleted.',
  'Vidage du cache installeur impossible.': 'Unable to clear installer cache.',
  'erreur inconnue': 'unknown error',
  'Le cache installeur du Hub n’a pas pu être vidé.': 'The Hub installer cache could not be cleared.',
  'Nettoyage des préparations incomplètes impossible.': 'Unable to clean up incomplete update files.',
  'Les préparations incomplètes du Hub n’ont pas pu être supprimées.':
    'Incomplete Hub update files could not be removed.',
  'Espace disque': 'Disk space',
  'de fichiers conservés par le Hub': 'of files stored by the Hub',
  'Le Hub conserve certains téléchargements pour éviter de les télécharger à nouveau. Leur suppression ne désinstalle pas vos add-ons.':
    'The Hub keeps some downloads to avoid downloading them again. Deleting them does not uninstall your add-ons.',
  'Téléchargements d’add-ons': 'Add-on downloads',
  'Mises à jour du Hub': 'Hub updates',
  '{0} utilisés sur {1}': '{0} used of {1}',
  'Les fichiers sont conservés 7 jours après leur dernière utilisation. Le Hub garde au maximum':
    'Files are kept for 7 days after their last use. The Hub keeps at most',
  installateur: 'installer',
  'de mise à jour. Les fichiers les plus anciens peuvent être supprimés plus tôt pour respecter ces limites.':
    'for updates. Older files may be removed earlier to respect these limits.',
  'Le nettoyage automatique s’exécute au démarrage, chaque heure et après les téléchargements. Les fichiers incomplets sans téléchargement en cours sont supprimés après 24 heures. Les fichiers utilisés restent protégés.':
    'Automatic cleanup runs at startup, every hour and after downloads. Incomplete files with no download in progress are deleted after 24 hours. Files in use stay protected.',
  'Le nettoyage sera disponible à la fin de l’opération en cours.':
    'Cleanup will be available when the current operation finishes.',
  'Supprimer les téléchargements d’add-ons': 'Delete add-on downloads',
  'Supprimer les fichiers de mise à jour': 'Delete update files',
  'Supprimer les téléchargements incomplets (': 'Delete incomplete downloads (',
  'Rapport de diagnostic Talvena Hub': 'Talvena Hub diagnostic report',
  'Offre de téléchargement': 'Download plan',
  'Dernière erreur': 'Last error',
  'Aucune erreur enregistrée': 'No recorded error',
  'Ce rapport ne contient ni identifiants de connexion, ni adresse e-mail, ni chemin personnel.':
    'This report contains no credentials, email address or personal file path.',
  'Copier le rapport pour le support': 'Copy support report',
  'Rapport copié. Vous pouvez le joindre à votre demande. Rien n’a été envoyé automatiquement.':
    'Report copied. You can include it in your support request. Nothing was sent automatically.',
  'La copie automatique est indisponible. Sélectionnez et copiez le rapport ci-dessous.':
    'Automatic copying is unavailable. Select and copy the report below.',
  'Mode debug': 'Debug mode',
  'Afficher les détails utiles à l’assistance.': 'Show details useful to support.',
  'Ces informations servent à l’assistance. Les paramètres des liens et les données d’authentification sont masqués. Rien n’est envoyé automatiquement.':
    'This information is for support. Link parameters and authentication data are hidden. Nothing is sent automatically.',
  'Application et connexion': 'Application and connection',
  'État Windows': 'Windows status',
  'Détection des simulateurs': 'Simulator detection',
  'Gestion des fichiers': 'File management',
  'État de la synchronisation': 'Sync status',
  'Erreur de connexion': 'Connection error',
  État: 'Status',
  'Mise à jour du Hub': 'Hub update',
  'Version publiée': 'Published version',
  'Vérifié le': 'Checked on',
  'Adresse du service': 'Service address',
  Fichier: 'File',
  'Adresse du fichier': 'File address',
  'Taille annoncée (octets)': 'Announced size (bytes)',
  'État du fichier': 'File status',
  'Vérification du fichier': 'File verification',
  Résultat: 'Result',
  'SHA-256 calculé': 'Calculated SHA-256',
  'Octets reçus': 'Bytes received',
  'Installeur enregistré': 'Saved installer',
  'Dossiers et stockage': 'Folders and storage',
  'Accès au dossier': 'Folder access',
  'Dossier des téléchargements': 'Downloads folder',
  'Archives enregistrées': 'Saved archives',
  'Espace des archives (octets)': 'Archive space (bytes)',
  'Limite des archives (octets)': 'Archive limit (bytes)',
  'État des archives': 'Archive status',
  'Dossier des installeurs': 'Installers folder',
  'Installeurs enregistrés': 'Saved installers',
  'Espace des installeurs (octets)': 'Installer space (bytes)',
  'Limite des installeurs (octets)': 'Installer limit (bytes)',
  'Téléchargements incomplets': 'Incomplete downloads',
  'État des installeurs': 'Installer status',
  'Reçu le': 'Received on',
  Confirmation: 'Confirmation',
  'Adresse de confirmation': 'Confirmation address',
  'Version du Hub': 'Hub version',
  'Rechercher une mise à jour': 'Check for updates',
  Télécharger: 'Download',
  'Télécharger la mise à jour': 'Download the update',
  'Installer et redémarrer': 'Install and restart',
  'Plus tard': 'Later',
  'Recherche des mises à jour…': 'Checking for updates…',
  'Vérification indisponible. Réessayez plus tard.': 'Verification unavailable. Try again later.',
  'Les mises à jour automatiques ne sont pas configurées pour cette version.':
    'Automatic updates are not configured for this version.',
  'Version {0} disponible': 'Version {0} available',
  'Talvena Hub {0} est à jour': 'Talvena Hub {0} is up to date',
  'Installation et redémarrage…': 'Installing and restarting…',
  'Téléchargement de la mise à jour…': 'Downloading the update…',
  'Version publiée disponible.': 'Published version available.',
  'Talvena Hub est à jour en {0}.': 'Talvena Hub is up to date at {0}.',
  'Fichier de mise à jour disponible.': 'Update file available.',
  'Installeur vérifié en cache.': 'Verified installer in cache.',
  'SHA-256 confirmé.': 'SHA-256 confirmed.',
  'Fichier {0}': 'File {0}',
  'Aucun installeur Hub n’est disponible à vérifier.': 'No Hub installer is available for verification.',
  'Téléchargement de la mise à jour du Hub.': 'Downloading the Hub update.',
  'Aucun installeur Hub vérifié n’est prêt à lancer.': 'No verified Hub installer is ready to launch.',
  'Installation de la mise à jour et redémarrage du Hub.': 'Installing the update and restarting the Hub.',
  'L’installation de cette version depuis le Hub est indisponible pour le moment.':
    'Installation of this version from the Hub is currently unavailable.',
  'La préparation de l’installeur nécessite l’application Talvena Hub pour Windows.':
    'Preparing the installer requires Talvena Hub for Windows.',
  'Le Hub n’a pas confirmé la préparation de l’installeur.': 'The Hub did not confirm installer preparation.',
  'La version disponible a changé. Recherchez de nouveau la mise à jour.':
    'The available version has changed. Check for updates again.',
  'Le Hub n’a pas pu être mis à jour vers la version {0}.': 'The Hub could not be updated to version {0}.',
  'La mise à jour a été interrompue avant sa fin.': 'The update was interrupted before its end.',
  'La vérification des mises à jour est momentanément indisponible. Votre version actuelle reste utilisable.':
    'Updates cannot be checked at the moment. You can go on using your current version.',
  'La mise à jour n’a pas pu démarrer. Le Hub reste ouvert ; relancez la recherche de mise à jour.':
    'The update could not start. The Hub is still open; check for updates again.',
  'Mise à jour de Talvena Hub': 'Talvena Hub update',
  'Mise à jour du Hub…': 'Updating the Hub…',
  'Téléchargement de la mise à jour': 'Downloading the update',
  'La mise à jour est prête': 'The update is ready',
  'Une nouvelle version du Hub': 'A new Hub version',
  'Masquer la notification de mise à jour': 'Hide the update notification',
  'Le Hub va se fermer puis redémarrer.': 'The Hub will close and restart.',
  'Préparation de la version {0}. Vous pouvez masquer ce message.': 'Preparing version {0}. You can hide this message.',
  'La mise à jour sera possible à la fin des opérations en cours.':
    'Updating will be available after current operations finish.',
  'Le téléchargement n’a pas abouti. Vous pouvez réessayer.': 'The download did not complete. You can try again.',
  'Installez-la maintenant. Vos add-ons et vos réglages seront conservés.':
    'Install it now. Your add-ons and settings will be kept.',
  'La version {0} est disponible. Téléchargez-la quand vous le souhaitez.':
    'Version {0} is available. Download it when you are ready.',
  'Téléchargement de la mise à jour du Hub': 'Downloading the Hub update',
  'Vérification indisponible': 'Verification unavailable',
  'Cette version du Hub se met à jour avec un nouvel installateur Talvena.':
    'This copy of the Hub cannot update itself. Run the new Talvena installer.',
  'Le Hub vérifie les mises à jour disponibles.': 'The Hub is checking for available updates.',
  'La version {0} est disponible.': 'Version {0} is available.',
  'La mise à jour est prête à être installée.': 'The update is ready to install.',
  'Une nouvelle version est disponible. Téléchargez-la pour mettre le Hub à jour.':
    'A new version is available. Download it to update the Hub.',
  'Vous utilisez la dernière version du Hub.': 'You are using the latest Hub version.',
  'Vous pouvez relancer la vérification. Votre version actuelle reste utilisable.':
    'You can run verification again. Your current version remains usable.',
  'Préparation et vérification du fichier…': 'Preparing and verifying the file…',
  'Préparation de la mise à jour': 'Preparing the update',
  'L’installation de cette version depuis le Hub est indisponible pour le moment. Vous pouvez relancer la vérification.':
    'Installation of this version from the Hub is currently unavailable. You can run verification again.',
  'L’aide n’a pas pu être ouverte dans votre navigateur. Réessayez.':
    'Help could not be opened in your browser. Try again.',
  Aide: 'Help',
  'Assistant de démarrage': 'Setup assistant',
  'À propos de Talvena Hub': 'About Talvena Hub',
  Nouveautés: 'What’s new',
  'Aide et support': 'Help and support',
  'Aide et support — dans le navigateur': 'Help and support — in your browser',
  'Signaler un problème': 'Report a problem',
  'Signaler un problème — dans le navigateur': 'Report a problem — in your browser',
  'Rapport pour le support': 'Support report',
  'Téléchargez, installez et gérez vos add-ons pour Microsoft Flight Simulator 2020 et 2024.':
    'Download, install and manage your add-ons for Microsoft Flight Simulator 2020 and 2024.',
  'Une application Talvena pour Windows.': 'A Talvena application for Windows.',
  'Version installée :': 'Installed version:',
  'Quand le Hub remplace ou supprime des fichiers que vous aviez modifiés, ou une copie que vous aviez installée vous-même, il les met de côté dans _talvena-quarantine.':
    'When the Hub replaces or removes files that you had edited, or a copy that you had installed yourself, it sets them aside in _talvena-quarantine.',
  'L’analyse d’un dossier Community montre sa progression et peut être annulée.':
    'The scan of a Community folder shows its progress and can be cancelled.',
  'Le Hub dit plus clairement ce qui ne va pas, par exemple quand un disque n’est pas monté.':
    'The Hub says more clearly what is wrong, for example when a drive is not mounted.',
  'Les liens du site et la connexion du compte fonctionnent aussi sur le bureau KDE.':
    'Links from the site and connecting your account also work on the KDE desktop.',
  'Une confirmation temporaire s’affiche après une opération réussie. Elle indique l’add-on et le simulateur et reste visible pendant sa lecture.':
    'A temporary confirmation appears when an operation succeeds. It identifies the add-on and simulator and stays visible while you read it.',
  'Le catalogue garde la liste et la fiche dans deux zones de lecture stables. Les informations sont regroupées, les installations sont repérées sur les badges et l’historique terminé est plus compact.':
    'The catalogue keeps the list and details in two stable reading areas. Key information is grouped, installed simulators are marked on their badges and completed activity takes less space.',
  'Depuis une fiche du catalogue, le lien « Voir sur le site » ouvre le même add-on sur Talvena, dans la langue du Hub.':
    'From a catalogue detail, “View on website” opens the same add-on on Talvena in the Hub language.',
  'La barre latérale démarre repliée et reste stable pendant la navigation. Utilisez le bouton sous le logo pour la déplier ou la replier.':
    'The sidebar starts collapsed and stays stable while you navigate. Use the button below the logo to expand or collapse it.',
  'Dans Activité, effacez les opérations terminées, annulées ou en erreur en un clic. Les opérations en cours et la file d’attente sont conservées.':
    'In Activity, clear completed, cancelled and failed operations in one click. Operations in progress and the waiting queue are kept.',
  'Prise en charge du paquet officiel d’un avion de ligne libre pour MSFS 2024.':
    'Support for the official package of a free airliner for MSFS 2024.',
  'Dans le Hub, les visiteurs téléchargent jusqu’à 1,5 Mo/s et les membres gratuits jusqu’à 3 Mo/s, avec un téléchargement à la fois. Korva conserve son débit sans bridage Talvena et ses téléchargements simultanés.':
    'In the Hub, guests download at up to 1.5 MB/s and free members at up to 3 MB/s, with one download at a time. Korva retains downloads without Talvena speed limits and concurrent transfers.',
  'Le cache est nettoyé automatiquement : les téléchargements inutilisés expirent après 7 jours et les fichiers incomplets abandonnés après 24 heures. Les limites et les règles de conservation sont affichées dans Espace disque.':
    'The cache is cleaned automatically: unused downloads expire after 7 days and abandoned partial files after 24 hours. Limits and retention rules are shown in Disk space.',
  'Dans Activité, les opérations en cours apparaissent directement sous le titre de la page, avant les conditions du compte, les filtres et l’historique.':
    'In Activity, running operations appear directly below the page title, before account limits, filters and history.',
  'Un téléchargement ne compte plus deux fois dans Activité. Le suivi interne du lot laisse place aux installations réelles, avec une fiche par simulateur concerné.':
    'Downloads no longer appear twice in Activity. Internal batch tracking is replaced by real installations, with one entry per relevant simulator.',
  'Activité regroupe le suivi complet des téléchargements et installations, les conditions du compte et la file d’attente. La fenêtre de suivi ne s’affiche plus par-dessus cet écran.':
    'Activity brings together downloads, installations, account limits and the queue. The transfer window no longer covers this screen.',
  'Les liens d’installation du site chargent et vérifient la publication signée avant de contrôler son identité.':
    'Website installation links load and verify the signed publication before checking its identity.',
  'Les add-ons ajoutés à votre liste Talvena sont téléchargés et installés dès que le Hub est connecté et que les simulateurs concernés sont fermés. Il n’y a plus d’option à activer. Si aucune destination n’est enregistrée, choisissez vos simulateurs et leurs dossiers pour démarrer.':
    'Add-ons added to your Talvena list are downloaded and installed when the Hub is connected and the relevant simulators are closed. There is no option to enable. If no destination is saved, choose your simulators and folders to get started.',
  'Dans le catalogue, la photo reste visible pendant le chargement de sa version haute définition. Les contrôles des prérequis conservent l’image déjà affichée.':
    'In the catalogue, the photo stays visible while its high-resolution version loads. Prerequisite checks retain the displayed image.',
  'Le catalogue résume les prérequis par simulateur, avec les détails à la demande. La version et la taille restent près du bouton d’installation. Les résultats filtrés indiquent leur nombre dans le catalogue et les filtres peuvent être effacés en un clic.':
    'The catalogue summarises prerequisites by simulator, with details on request. Version and size stay near the installation button. Filtered results show their catalogue count and filters can be cleared in one click.',
  'Les prérequis de chaque add-on sont vérifiés sur les simulateurs sélectionnés. Les éléments manquants, incomplets ou non vérifiables sont signalés à titre informatif et ne bloquent pas l’installation.':
    'Each add-on’s prerequisites are checked in your selected simulators. Missing, incomplete or unverifiable items are reported for information and do not prevent installation.',
  'Choisissez un ou plusieurs simulateurs dans les paramètres. Pour un add-on compatible avec les deux, confirmez ses destinations avant l’installation. La file automatique conserve les demandes en attente de votre choix.':
    'Choose one or more simulators in settings. For an add-on compatible with both, confirm its destinations before installation. The automatic queue keeps requests pending your choice.',
  'Un seul choix pour MSFS 2024 : le Hub utilise automatiquement le dossier prévu pour chaque add-on.':
    'One selection for MSFS 2024: the Hub automatically uses the folder intended for each add-on.',
  'Ce choix s’applique aussi aux installations depuis votre liste Talvena.':
    'This choice also applies to installations from your Talvena list.',
  'Le catalogue charge une liste légère, puis les détails de l’add-on choisi.':
    'The catalogue loads a lightweight list, followed by details for the selected add-on.',
  'Les informations d’installation restent vérifiées au moment de chaque opération.':
    'Installation information is still verified for each operation.',
  'Grandes listes affichées par pages ; la recherche et la sélection couvrent tous les résultats.':
    'Large lists are paginated; search and selection cover all results.',
  'Recherche dans le catalogue et reconnaissance des dossiers Community plus rapides.':
    'Faster catalogue search and Community folder recognition.',
  'Moins d’écritures sur le disque lorsque les installations n’ont pas changé.':
    'Fewer disk writes when installations have not changed.',
  'Bloc du simulateur retiré du bas de la navigation.': 'Simulator block removed from the bottom of the navigation.',
  'Le bouton Changer de simulateur ouvre le choix même si un seul simulateur est détecté.':
    'Change simulator opens the selection even if only one simulator is detected.',
  'Dossier d’installation affiché avant de confirmer le simulateur.':
    'Installation folder shown before confirming the simulator.',
  'Outils de maintenance visibles dans les add-ons installés.': 'Maintenance tools visible in installed add-ons.',
  'Confirmation avant de désinstaller un add-on.': 'Confirmation before uninstalling an add-on.',
  'Informations d’installation plus compactes et état des fichiers précisé.':
    'More compact installation information with clearer file status.',
  'État de téléchargement et de redémarrage précisé dans le menu Aide.':
    'Download and restart status clarified in the Help menu.',
  'Recherche automatique de nouvelles versions.': 'Automatic checks for new versions.',
  'Notification de mise à jour.': 'Update notification.',
  'Menu Aide et informations de version.': 'Help menu and version information.',
} satisfies Record<string, string>
