import { both, newer, older } from './targets.mjs'

export const aircraft = [
  {
    slug: 'sterne-600', name: 'Sterne 600', author: 'Ailes du Couchant', region: '', version: '2.1.0', earlier: ['2.0.0'],
    updatedAt: '2026-12-08T09:00:00Z', profile: 'tvpkg-2', targets: newer, size: 3600, tags: ['bimoteur', 'ligne'], manuals: true,
    dependencies: [{ id: 'fs-base-aircraft-common', label: 'Fichiers communs des avions', kind: 'sim-content', required: true, note: '' }],
    pictures: [
      ['above:regional', 'alpine', 'sterne', 'Le Sterne 600 au-dessus des nuages'],
      ['above:regional', 'lagoon', 'sterne-2', 'Le Sterne 600 au-dessus des champs'],
    ],
    summary: 'Un biturbopropulseur de quarante places pour les lignes courtes.',
    fr: `Le Sterne 600 relie les îles et les vallées en moins d’une heure. Il se pose court, repart vite et pardonne beaucoup, sauf un oubli du dégivrage.

- Cockpit complet, tous les disjoncteurs reliés
- Deux masses au décollage, deux caractères
- Manuel en français et en anglais`,
    en: `The Sterne 600 joins islands and valleys in less than an hour. It lands short, leaves quickly and forgives a lot, except forgotten de-icing.

- Full cockpit, every breaker connected
- Two take-off weights, two characters
- Manual in French and English`,
  },
  {
    slug: 'milane-18', name: 'Milane 18, planeur de haute montagne', author: 'Vol Silencieux', region: '', version: '1.5.0',
    updatedAt: '2026-11-30T08:00:00Z', profile: 'tvpkg-1', targets: both, size: 1450, tags: ['planeur', 'montagne'],
    pictures: [['above:glider', 'north', 'milane', 'Le Milane 18 au-dessus des champs']],
    summary: 'Dix-huit mètres d’envergure, une finesse de quarante-six, aucun bruit.',
    fr: `Conçu pour les longues journées de pente. Le variomètre est franc, les aérofreins sont doux, et les ballasts changent vraiment la polaire.`,
    en: `Made for long days along the slopes. The variometer is honest, the airbrakes are gentle, and water ballast really changes the polar.`,
  },
  {
    slug: 'pelican-f2', name: 'Pélican F2, hydravion de brousse', author: 'Ailes du Couchant', region: '', version: '1.2.1',
    updatedAt: '2026-11-21T17:30:00Z', profile: 'tvpkg-1', targets: both, size: 1900, tags: ['hydravion'],
    pictures: [['above:float', 'lagoon', 'pelican', 'Le Pélican F2 au-dessus d’un lagon']],
    summary: 'Deux flotteurs, un moteur en étoile, une soute qui sent le poisson.',
    fr: `Il décolle d’un lac, d’une baie ou d’une rivière assez droite. Surveillez l’assiette au déjaugeage : trop haute il traîne, trop basse il plonge.`,
    en: `It leaves from a lake, a bay or any river that is straight enough. Watch the attitude on the step: too high and it drags, too low and it digs in.`,
  },
  {
    slug: 'grand-duc-940', name: 'Grand-Duc 940', author: 'Hangar 12', region: '', version: '1.0.7', updatedAt: '2026-12-15T19:00:00Z',
    profile: 'install-recipe-2', targets: newer, size: 32000, tags: ['ligne', 'long-courrier'], manuals: true,
    pictures: [
      ['cruise:airliner', 'dusk', 'grandduc', 'Le Grand-Duc 940 en croisière au crépuscule'],
      ['above:airliner', 'night', 'grandduc', 'Le Grand-Duc 940 de nuit'],
    ],
    summary: 'Le long-courrier de l’atelier : quatorze heures de vol, trois cents pages de manuel.',
    fr: `Tous les circuits sont simulés, du carburant aux toilettes. Un mode simplifié garde l’essentiel sous la main pour une première traversée.

C’est le plus gros paquet du catalogue : prévoyez un café.`,
    en: `Every system is simulated, from the fuel to the lavatories. A simple mode keeps the essentials at hand for a first crossing.

It is the largest package of the catalogue: make yourself a coffee.`,
  },
  {
    slug: 'courlis-21', name: 'Courlis 21', author: 'Atelier Cumulus', region: '', version: '1.0.3', updatedAt: '2026-11-19T10:00:00Z',
    profile: 'tvpkg-2', targets: ['msfs-2020-community', 'msfs-2024-community2024'], size: 1650, tags: ['école', 'tourisme'],
    folders: [
      { folder: 'courlis-21', size: 1650 },
      { folder: 'courlis-21-carriere', slug: 'courlis-21-carriere', name: 'Courlis 21, missions', targets: ['msfs-2024-community2024'], size: 400 },
    ],
    pictures: [['cruise:light', 'alpine', 'courlis', 'Le Courlis 21 en croisière']],
    summary: 'Le quadriplace de l’aéroclub, avec ses petites manies.',
    fr: `Il tire un peu à gauche, comme le vrai. Le moteur froid demande trois coups de pompe, le moteur chaud aucun.

Dans MSFS 2024, un second paquet ajoute douze missions d’école.`,
    en: `It pulls a little to the left, like the real one. The cold engine wants three strokes of the primer, the warm one none.

In MSFS 2024 a second package adds twelve school missions.`,
  },
  {
    slug: 'martinet', name: 'Martinet, jet léger', author: 'Hangar 12', region: '', version: '0.9.9', updatedAt: '2026-10-05T12:00:00Z',
    profile: 'tvpkg-2', targets: newer, size: 2700, tags: ['jet', 'affaires'],
    pictures: [['above:jet', 'desert', 'martinet', 'Le Martinet au-dessus des terres sèches']],
    summary: 'Six places, quatre cents nœuds et un seul pilote qui ne chôme pas.',
    fr: `Petit, vif et exigeant en descente : l’énergie ne se perd pas toute seule. Les aérofreins sont là pour cela, ne les laissez pas sortis.`,
    en: `Small, quick and demanding on the way down: energy does not go away by itself. That is what the speed brakes are for; do not leave them out.`,
  },
  {
    slug: 'bergeronnette', name: 'Bergeronnette, biplace école', author: 'Yann Kerdrel', region: '', version: '1.1.0',
    updatedAt: '2026-09-03T09:00:00Z', profile: 'install-recipe-1', targets: both, size: 900, tags: ['école'],
    pictures: [['above:light', 'alpine', 'bergeronnette', 'La Bergeronnette le long de la côte']],
    summary: 'Deux places côte à côte et un manche qui a vu passer trois générations.',
    fr: `Elle vole lentement, décroche poliment et se remet sur ses roues. Idéale pour les vingt premières heures, agréable pour les mille suivantes.`,
    en: `It flies slowly, stalls politely and settles on its wheels. Ideal for the first twenty hours, pleasant for the next thousand.`,
  },
  {
    slug: 'pluvier-p3', name: 'Pluvier P3, avion postal', author: 'Ailes du Couchant', region: '', version: '1.3.0',
    updatedAt: '2026-08-21T06:45:00Z', profile: 'tvpkg-1', targets: older, size: 1300, tags: ['courrier', 'nuit'],
    pictures: [['cruise:light', 'dusk', 'pluvier', 'Le Pluvier P3 sur la ligne du soir']],
    summary: 'Le courrier part à vingt heures, quel que soit le ciel.',
    fr: `Un avion de ligne d’avant les radars : boussole, montre et patience. Les sacs postaux se chargent un à un et déplacent le centre de gravité.`,
    en: `An airliner from before radar: compass, watch and patience. The mail bags are loaded one by one and move the centre of gravity.`,
  },
  {
    slug: 'gerfaut-300', name: 'Gerfaut 300', author: 'Hangar 12', region: '', version: '2.2.0', updatedAt: '2026-12-23T08:30:00Z',
    profile: 'tvpkg-1', targets: newer, size: 2950, tags: ['ligne', 'bimoteur'], minimumHubVersion: '1.0.13',
    pictures: [['above:regional', 'dusk', 'gerfaut', 'Le Gerfaut 300 au crépuscule']],
    summary: 'Le régional rapide, refait pour les cabines de 2026.',
    fr: `Une nouvelle cabine, un nouveau directeur de vol et des moteurs qui consomment enfin ce que dit leur fiche. Cette version demande le prochain Talvena Hub.`,
    en: `A new cabin, a new flight director and engines that at last burn what their data sheet says. This version asks for the next Talvena Hub.`,
  },
  {
    slug: 'hirondelle', name: 'Hirondelle, planeur école', author: 'Vol Silencieux', region: '', version: '1.0.0',
    updatedAt: '2026-07-07T07:07:00Z', profile: 'tvpkg-1', targets: both, size: 800, tags: ['planeur', 'école'],
    pictures: [['above:glider', 'lagoon', 'hirondelle', 'L’Hirondelle au-dessus du rivage']],
    summary: 'Le premier planeur : bois, toile et un fil de laine sur la verrière.',
    fr: `Tout se lit sur le fil de laine. Le treuil est fourni, le câble casse une fois sur cent, et l’instructeur ne dit rien avant la sortie.`,
    en: `The yaw string tells you everything. The winch is included, the cable breaks once in a hundred launches, and the instructor says nothing before you do.`,
  },
]
