/** Newest first. `changes` is one paragraph or a list; the texts are translated when shown. */
export const releaseNotes: readonly { version: string; changes: string | readonly string[] }[] = [
  {
    version: '1.0.12',
    changes: [
      'Quand le Hub remplace ou supprime des fichiers que vous aviez modifiés, ou une copie que vous aviez installée vous-même, il les met de côté dans _talvena-quarantine.',
      'L’analyse d’un dossier Community montre sa progression et peut être annulée.',
      'Le Hub dit plus clairement ce qui ne va pas, par exemple quand un disque n’est pas monté.',
      'Les liens du site et la connexion du compte fonctionnent aussi sur le bureau KDE.',
    ],
  },
  {
    version: '1.0.11',
    changes:
      'Une confirmation temporaire s’affiche après une opération réussie. Elle indique l’add-on et le simulateur et reste visible pendant sa lecture.',
  },
  {
    version: '1.0.7',
    changes:
      'Le catalogue garde la liste et la fiche dans deux zones de lecture stables. Les informations sont regroupées, les installations sont repérées sur les badges et l’historique terminé est plus compact.',
  },
  {
    version: '1.0.6',
    changes:
      'Depuis une fiche du catalogue, le lien « Voir sur le site » ouvre le même add-on sur Talvena, dans la langue du Hub.',
  },
  {
    version: '1.0.5',
    changes:
      'La barre latérale démarre repliée et reste stable pendant la navigation. Utilisez le bouton sous le logo pour la déplier ou la replier.',
  },
  {
    version: '1.0.4',
    changes:
      'Dans Activité, effacez les opérations terminées, annulées ou en erreur en un clic. Les opérations en cours et la file d’attente sont conservées.',
  },
  { version: '0.1.98', changes: 'Prise en charge du paquet officiel d’un avion de ligne libre pour MSFS 2024.' },
  {
    version: '0.1.97',
    changes:
      'Dans le Hub, les visiteurs téléchargent jusqu’à 1,5 Mo/s et les membres gratuits jusqu’à 3 Mo/s, avec un téléchargement à la fois. Korva conserve son débit sans bridage Talvena et ses téléchargements simultanés.',
  },
  {
    version: '0.1.96',
    changes:
      'Le cache est nettoyé automatiquement : les téléchargements inutilisés expirent après 7 jours et les fichiers incomplets abandonnés après 24 heures. Les limites et les règles de conservation sont affichées dans Espace disque.',
  },
  {
    version: '0.1.95',
    changes:
      'Dans Activité, les opérations en cours apparaissent directement sous le titre de la page, avant les conditions du compte, les filtres et l’historique.',
  },
  {
    version: '0.1.94',
    changes:
      'Un téléchargement ne compte plus deux fois dans Activité. Le suivi interne du lot laisse place aux installations réelles, avec une fiche par simulateur concerné.',
  },
  {
    version: '0.1.93',
    changes:
      'Activité regroupe le suivi complet des téléchargements et installations, les conditions du compte et la file d’attente. La fenêtre de suivi ne s’affiche plus par-dessus cet écran.',
  },
  {
    version: '0.1.92',
    changes:
      'Les liens d’installation du site chargent et vérifient la publication signée avant de contrôler son identité.',
  },
  {
    version: '0.1.87',
    changes:
      'Les add-ons ajoutés à votre liste Talvena sont téléchargés et installés dès que le Hub est connecté et que les simulateurs concernés sont fermés. Il n’y a plus d’option à activer. Si aucune destination n’est enregistrée, choisissez vos simulateurs et leurs dossiers pour démarrer.',
  },
  {
    version: '0.1.86',
    changes:
      'Dans le catalogue, la photo reste visible pendant le chargement de sa version haute définition. Les contrôles des prérequis conservent l’image déjà affichée.',
  },
  {
    version: '0.1.85',
    changes:
      'Le catalogue résume les prérequis par simulateur, avec les détails à la demande. La version et la taille restent près du bouton d’installation. Les résultats filtrés indiquent leur nombre dans le catalogue et les filtres peuvent être effacés en un clic.',
  },
  {
    version: '0.1.84',
    changes:
      'Les prérequis de chaque add-on sont vérifiés sur les simulateurs sélectionnés. Les éléments manquants, incomplets ou non vérifiables sont signalés à titre informatif et ne bloquent pas l’installation.',
  },
  {
    version: '0.1.83',
    changes:
      'Choisissez un ou plusieurs simulateurs dans les paramètres. Pour un add-on compatible avec les deux, confirmez ses destinations avant l’installation. La file automatique conserve les demandes en attente de votre choix.',
  },
  {
    version: '0.1.82',
    changes: [
      'Un seul choix pour MSFS 2024 : le Hub utilise automatiquement le dossier prévu pour chaque add-on.',
      'Ce choix s’applique aussi aux installations depuis votre liste Talvena.',
    ],
  },
  {
    version: '0.1.81',
    changes: [
      'Le catalogue charge une liste légère, puis les détails de l’add-on choisi.',
      'Les informations d’installation restent vérifiées au moment de chaque opération.',
    ],
  },
  {
    version: '0.1.79',
    changes: [
      'Grandes listes affichées par pages ; la recherche et la sélection couvrent tous les résultats.',
      'Recherche dans le catalogue et reconnaissance des dossiers Community plus rapides.',
      'Moins d’écritures sur le disque lorsque les installations n’ont pas changé.',
    ],
  },
  { version: '0.1.78', changes: ['Bloc du simulateur retiré du bas de la navigation.'] },
  {
    version: '0.1.77',
    changes: [
      'Le bouton Changer de simulateur ouvre le choix même si un seul simulateur est détecté.',
      'Dossier d’installation affiché avant de confirmer le simulateur.',
    ],
  },
  {
    version: '0.1.76',
    changes: [
      'Outils de maintenance visibles dans les add-ons installés.',
      'Confirmation avant de désinstaller un add-on.',
      'Informations d’installation plus compactes et état des fichiers précisé.',
    ],
  },
  { version: '0.1.75', changes: ['État de téléchargement et de redémarrage précisé dans le menu Aide.'] },
  {
    version: '0.1.74',
    changes: [
      'Recherche automatique de nouvelles versions.',
      'Notification de mise à jour.',
      'Menu Aide et informations de version.',
    ],
  },
]
