export default {
  'Identité refusée': 'Identity refused',
  'Catalogue indisponible': 'Catalogue unavailable',
  'Catalogue ouvert': 'Catalogue opened',
  'En attente': 'Waiting',
  'Ack refusé : catalogue non vérifié': 'Ack refused: catalogue not verified',
  'Le catalogue lié n’a pas pu être chargé. Réessayez avant de lancer l’installation.':
    'The linked catalogue could not be loaded. Try again before installing.',
  'La publication signée de cet add-on n’a pas pu être vérifiée. Actualisez le catalogue, puis réessayez. Aucune installation n’a été lancée.':
    'This add-on’s signed publication could not be verified. Refresh the catalogue, then try again. No installation was started.',
  'Identité du lien refusée': 'Link identity refused',
  'Catalogue ouvert depuis le lien.': 'Catalogue opened from the link.',
  'Catalogue ouvert depuis un lien': 'Catalogue opened from a link',
  'Le catalogue est encore en synchronisation.': 'The catalogue is still syncing.',
  'Aucun addon du catalogue actif ne correspond a ce lien.': 'No add-on in the active catalogue matches this link.',
  'Addon absent du catalogue': 'Add-on missing from the catalogue',
  'Ce lien Talvena Hub ne correspond pas au catalogue chargé.':
    'This Talvena Hub link does not match the loaded catalogue.',
  'Fiche ouverte depuis un lien': 'Details opened from a link',
  'Installation: {0}': 'Installation: {0}',
  'Catalogue: {0}': 'Catalogue: {0}',
  'Version lien: {0}': 'Link version: {0}',
  'Version chargee: {0}': 'Loaded version: {0}',
  'La version de catalogue ciblée par ce lien ({0}) ne correspond pas à la version chargée ({1}). Ouvrez de nouveau la fiche depuis le catalogue Talvena.':
    'The catalogue version targeted by this link ({0}) does not match the loaded version ({1}). Open the add-on again from the Talvena catalogue.',
  indisponible: 'unavailable',
  'La publication signée ciblée par ce lien n’est pas disponible dans le catalogue vérifié. Aucune action n’a été lancée.':
    'The signed publication targeted by this link is not available in the verified catalogue. No action was started.',
  'L’add-on signé ciblé par ce lien ne correspond pas à la publication du catalogue. Aucune action n’a été lancée.':
    'The signed add-on targeted by this link does not match the catalogue publication. No action was started.',
  'La version signée ciblée par ce lien ne correspond plus à la version du catalogue. Ouvrez de nouveau la fiche depuis le catalogue Talvena.':
    'The signed version targeted by this link no longer matches the catalogue version. Open the add-on again from the Talvena catalogue.',
  'La publication signée ciblée par ce lien ne correspond plus à celle du catalogue. Ouvrez de nouveau la fiche depuis le catalogue Talvena.':
    'The signed publication targeted by this link no longer matches the catalogue publication. Open the add-on again from the Talvena catalogue.',
  'Dernier lien reçu': 'Last received link',
  'Origine du catalogue': 'Catalogue source',
  'Le catalogue lié est indisponible': 'The linked catalogue is unavailable',
  'Réessayez avant de lancer l’installation.': 'Try again before installing.',
  'Catalogue Talvena actualisé': 'Talvena catalogue refreshed',
  'Vous pouvez consulter l’add-on demandé.': 'You can view the requested add-on.',
  'Voir sur le site': 'View on website',
  'Voir la fiche sur Talvena dans votre navigateur': 'View this add-on on Talvena in your browser',
  'Le lien n’a pas pu être ouvert. Réessayez.': 'The link could not be opened. Try again.',
  'Vérification de l’accès à cette version de test…': 'Checking access to this test version…',
  'Reliez le Hub à votre compte administrateur Talvena pour ouvrir cette version de test. Le lien est conservé pendant la connexion.':
    'Link the Hub to your Talvena administrator account to open this test version. The link is kept while you connect.',
  'Le canal privé n’a pas pu être chargé.': 'The private channel could not be loaded.',
  '{0} · version {1} : version de test sélectionnée.': '{0} · version {1}: test version selected.',
  'Cette version de test n’est plus disponible dans votre canal privé. Elle a peut-être été remplacée ou retirée.':
    'This test version is no longer available in your private channel. It may have been replaced or withdrawn.',
  'Ce compte n’est pas autorisé à accéder au canal privé. Utilisez un compte administrateur Talvena autorisé à tester les add-ons.':
    'This account cannot access the private channel. Use a Talvena administrator account that is allowed to test add-ons.',
  'La connexion au compte doit être rétablie pour ouvrir cette version de test. Le lien est conservé.':
    'The account connection must be restored to open this test version. The link is kept.',
  'Le canal privé ne peut pas être chargé pour le moment. Réessayez dans quelques instants.':
    'The private channel cannot be loaded at the moment. Try again shortly.',
  'Version de test ouverte depuis Talvena': 'Test version opened from Talvena',
  'Version de test': 'Test version',
  'Réessayer l’ouverture': 'Try opening again',
  'Voir mon compte': 'View my account',
  'Fermer le message de la version de test': 'Close the test version message',
  'Depuis le site Talvena': 'From the Talvena website',
  'Mise à jour demandée': 'Update requested',
  'Réparation demandée': 'Repair requested',
  'Désinstallation demandée': 'Uninstall requested',
  'Installation demandée': 'Installation requested',
  'Confirmez pour continuer sur cet ordinateur.': 'Confirm to continue on this computer.',
  Dossier: 'Folder',
  'Aucun dossier configuré': 'No folder configured',
  Simulateur: 'Simulator',
  'MSFS 2020': 'MSFS 2020',
  'MSFS 2024': 'MSFS 2024',
  'Choix requis': 'Choice required',
  Ignorer: 'Ignore',
  'Mettre à jour': 'Update',
  Réparer: 'Repair',
  Désinstaller: 'Uninstall',
  'Confirmer l’installation': 'Confirm installation',
  'Configurer le simulateur et installer': 'Configure the simulator and install',
  'En cours': 'In progress',
  "La demande d'installation ne correspond plus au catalogue actif.":
    'The installation request no longer matches the active catalogue.',
  'Vérification de la publication : {0}': 'Publication check: {0}',
  'Ce lien désigne deux destinations différentes. Ouvrez l’installation depuis Add-ons installés.':
    'This link names two different destinations. Open the installation from Installed add-ons.',
  'L’installation demandée n’existe pas ou la cible est ambiguë.':
    'The installation does not exist, or the link does not say which one it means. Open it from Installed add-ons.',
  'L’état local a changé depuis la création de ce lien. Vérifiez la fiche.':
    'This installation has changed since the link was created. Check the add-on’s details.',
  'Lien Talvena Hub': 'Talvena Hub link',
  'Lien Talvena Hub non reconnu.': 'Talvena Hub link not recognised.',
} satisfies Record<string, string>
