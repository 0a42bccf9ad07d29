export default {
  '{0} :': '{0}:',
  '{0} %': '{0}%',
  'Talvena Hub': 'Talvena Hub',
  Talvena: 'Talvena',
  'Aperçu navigateur': 'Browser preview',
  'Installation et gestion des fichiers sur cet ordinateur.': 'Installs and manages files on this computer.',
  'Ouvrez l’application Talvena Hub pour connecter votre compte et gérer les installations.':
    'Open the Talvena Hub application to connect your account and manage installations.',
  "L'opération native n'a pas pu être terminée.": 'The native operation could not be completed.',
  'L’ouverture des liens externes est disponible dans l’application Talvena Hub.':
    'External links can be opened in the Talvena Hub application.',
  'Ouvrez Talvena Hub sur Windows pour vérifier le catalogue.': 'Open Talvena Hub on Windows to verify the catalogue.',
  'Ouvrez Talvena Hub sur Windows pour vérifier cet add-on.': 'Open Talvena Hub on Windows to verify this add-on.',
  'La documentation locale est disponible dans Talvena Hub desktop.':
    'Local documentation is available in Talvena Hub desktop.',
  'Le cache natif est disponible dans Talvena Hub desktop.': 'The native cache is available in Talvena Hub desktop.',
  'Le cache installeur est disponible dans Talvena Hub desktop.':
    'The installer cache is available in Talvena Hub desktop.',
  'La pause est disponible dans Talvena Hub sur votre PC.': 'Pausing is available in Talvena Hub on your PC.',
  'L’appairage est disponible dans Talvena Hub desktop.': 'Pairing is available in Talvena Hub desktop.',
  'La mise à jour du Hub nécessite l’application Windows.': 'Updating the Hub requires the Windows application.',
  Community: 'Community',
  "Aucune cible Community n'est configurée.": 'No Community target is configured.',
  'L’analyse du dossier Community est disponible dans l’application Talvena Hub sur Windows.':
    'Community folder analysis is available in the Talvena Hub application on Windows.',
  'Chargez les informations vérifiées de cet add-on avant de l’installer.':
    'Load this add-on’s verified information before installing it.',
  'Sélectionnez un dossier MSFS détecté dans l’application Talvena Hub sur Windows pour installer cet add-on.':
    'Select an MSFS folder detected in the Talvena Hub application on Windows to install this add-on.',
  "Le package ne provient pas d'un catalogue vérifié nativement.":
    'The package does not come from a natively verified catalogue.',
  'L’installation n’a pas été confirmée par le Hub.': 'The Hub did not confirm the installation.',
  'Chargez les informations vérifiées de cet add-on avant sa prise en charge.':
    'Load this add-on’s verified information before the Hub takes it over.',
  "L'adoption d'un add-on existant exige le registre natif du Hub desktop.":
    'Adding an existing add-on to the Hub requires the native registry of the desktop Hub.',
  'La désinstallation fichier par fichier exige le Hub desktop.': 'Uninstalling file by file requires the desktop Hub.',
  Catalogue: 'Catalogue',
  Version: 'Version',
  Pause: 'Pause',
  Type: 'Type',
  Page: 'Page',
  Français: 'Français',
  English: 'English',
  Tout: 'All',
  '{0} erreur{1}': '{0} error{1}',
  '{0} annulé{1}': '{0} cancelled',
  '{0} terminé{1}': '{0} complete',
  '{0} mise{1} à jour disponible{2}.': '{0} update{1} available.',
  '{0} installation{1} bloquée{2}': '{0} blocked installation{1}',
  'Version{0} installée{1} {2}, catalogue {3}.{4}': 'Installed version {2}, catalogue {3}.{4}',
  'Installation bloquée avant le téléchargement. {0}': 'Installation blocked before downloading. {0}',
  'Dépendance Talvena installée.': 'Talvena dependency installed.',
  'Langue de l’interface et des descriptions': 'Interface and description language',
  'Suivre la langue du système': 'Use the system language',
  'Installation impossible': 'Unable to install',
  'Premiers pas': 'Getting started',
  'Add-ons installés': 'Installed add-ons',
  Activité: 'Activity',
  Paramètres: 'Settings',
  Accueil: 'Home',
  'Synchronisation du catalogue Talvena.': 'Syncing the Talvena catalogue.',
  'Compte non inspecté.': 'Account not checked.',
  'Attendez la fin de l’opération en cours avant de modifier les fichiers du Hub.':
    'Wait for the current operation to finish before changing the Hub’s files.',
  'Catalogue Talvena': 'Talvena catalogue',
  'Synchronisation du catalogue': 'Syncing the catalogue',
  '{0} mise(s) à jour disponible(s)': '{0} update(s) available',
  'Catalogue à jour': 'Catalogue up to date',
  'L’espace utilisé par les téléchargements n’a pas pu être actualisé.':
    'The space used by downloads could not be refreshed.',
  'L’espace utilisé par les mises à jour du Hub n’a pas pu être actualisé.':
    'The space used by Hub updates could not be refreshed.',
  Navigation: 'Navigation',
  'Déplier le menu': 'Expand the menu',
  'Replier le menu': 'Collapse the menu',
  'Navigation principale': 'Main navigation',
  'mises à jour disponibles': 'updates available',
  'mise à jour disponible': 'update available',
  '{0} en cours': '{0} in progress',
  'Microsoft Flight Simulator': 'Microsoft Flight Simulator',
  'opérations en cours': 'operations in progress',
  'opération en cours': 'operation in progress',
  Actualiser: 'Refresh',
  'Actualisation…': 'Refreshing…',
  'Vérification de l’accès au catalogue privé…': 'Checking access to the private catalogue…',
  'Paramètres d’installation': 'Installation settings',
  Erreur: 'Error',
  'Aide et diagnostic': 'Help and diagnostics',
  'Fermer ce message': 'Close this message',
  'Connectez votre compte administrateur et actualisez le canal privé pour gérer cette installation.':
    'Connect your administrator account and refresh the private channel to manage this installation.',
  'Cette version privée n’est plus disponible ou doit être actualisée. Aucun fichier n’a été modifié.':
    'This private version is no longer available or needs refreshing. No file was changed.',
  'Choisissez un simulateur compatible dans les paramètres pour vérifier ces éléments sur ce PC.':
    'Choose a compatible simulator in settings to check these items on this PC.',
  'Les simulateurs n’ont pas pu être détectés. Cette vérification reste facultative.':
    'The simulators could not be detected. This check remains optional.',
  'Le compte Talvena n’a pas pu être inspecté.': 'The Talvena account could not be inspected.',
  "Le registre natif des installations n'a pas pu être chargé : {0}":
    'The native installation registry could not be loaded: {0}',
} satisfies Record<string, string>
