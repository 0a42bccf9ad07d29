import { both, newer, older } from './targets.mjs'

export const utilities = [
  {
    slug: 'isobare', name: 'Isobare, cartes météo en vol', author: 'Cap Nuage', region: '', version: '3.2.0', updatedAt: '2026-12-19T06:00:00Z',
    profile: 'tvpkg-2', targets: both, size: 900, tags: ['météo', 'navigation'], manuals: true,
    pictures: [['chart', 'night', 'isobare', 'Une route tracée sur la carte d’Isobare']],
    summary: 'Le temps qu’il fera là où vous serez, pas là où vous êtes.',
    fr: `Un panneau dans le simulateur montre vents, givrage et plafonds le long de votre route, à l’heure où vous y passerez.

- Fronts et isobares redessinés toutes les dix minutes
- Fonctionne aussi avec la météo fixe du simulateur`,
    en: `A panel inside the simulator shows winds, icing and ceilings along your route, at the hour when you will be there.

- Fronts and isobars drawn anew every ten minutes
- Works with the simulator’s fixed weather too`,
  },
  {
    slug: 'horizon-de-secours', name: 'Horizon de secours', author: 'Cap Nuage', region: '', version: '1.0.5', updatedAt: '2026-11-11T11:11:00Z',
    profile: 'tvpkg-1', targets: both, size: 300, tags: ['cockpit'],
    pictures: [['dial', 'alpine', 'horizon', 'L’horizon de secours en virage']],
    summary: 'Un horizon artificiel de plus, pour le jour où les autres s’éteignent.',
    fr: 'Une petite fenêtre que l’on pose où l’on veut. Elle a sa propre pile et sa propre opinion.',
    en: 'A small window that you put wherever you like. It has its own battery and its own opinion.',
  },
  {
    slug: 'carnet-d-escale', name: 'Carnet d’escale', author: 'Hangar 12', region: '', version: '2.4.1', updatedAt: '2026-12-01T08:00:00Z',
    profile: 'install-recipe-2', targets: both, size: 500, tags: ['navigation'], untested: true,
    pictures: [['chart', 'alpine', 'carnet', 'Une étape du carnet d’escale']],
    summary: 'Vos vols, vos heures, et l’endroit exact où vous avez laissé l’avion.',
    fr: `Le carnet s’ouvre au démarrage et se ferme au parking. Il retient l’avion, le plein et la place ; le lendemain, on repart de là.`,
    en: `The logbook opens at start-up and closes at the stand. It remembers the aircraft, the fuel and the place; the next day you leave from there.`,
  },
  {
    slug: 'compas-et-derive', name: 'Compas et dérive', author: 'Cap Nuage', region: '', version: '1.0.0', updatedAt: '2026-09-09T09:09:00Z',
    profile: 'tvpkg-1', targets: older, size: 250, tags: ['navigation', 'école'],
    pictures: [['dial', 'dawn', 'compas', 'Le cadran de Compas et dérive']],
    summary: 'Le calcul de dérive à la main, vérifié par la machine.',
    fr: 'Donnez votre estimation, comparez, recommencez. Au bout d’un mois on n’en a plus besoin ; c’est le but.',
    en: 'Give your estimate, compare, try again. After a month you no longer need it; that is the point.',
  },
  {
    slug: 'masse-et-centrage', name: 'Masse et centrage', author: 'Yann Kerdrel', region: '', version: '1.6.0', updatedAt: '2026-12-05T10:00:00Z',
    profile: 'tvpkg-1', targets: both, size: 280, tags: ['cockpit', 'école'],
    pictures: [['dial', 'gold', 'masse', 'Un cadran au couchant']],
    summary: 'Combien de passagers, combien de valises, et faut-il vraiment ce troisième bidon ?',
    fr: 'Déplacez les charges, voyez bouger le centre de gravité, envoyez le tout à l’avion d’un clic.',
    en: 'Move the loads, watch the centre of gravity move, and send it all to the aircraft with one click.',
  },
  {
    slug: 'balises', name: 'Balises, aide au repérage', author: 'Cap Nuage', region: '', version: '1.2.3', updatedAt: '2026-08-08T08:08:00Z',
    profile: 'tvpkg-2', targets: newer, size: 420, tags: ['navigation'],
    pictures: [['chart', 'dawn', 'balises', 'Les balises le long d’une route']],
    summary: 'Des repères légers dans le ciel, qui s’effacent quand on sait où l’on est.',
    fr: 'Les balises s’affichent de loin et disparaissent à deux kilomètres. Trois tailles, aucune musique.',
    en: 'The markers show from afar and fade at two kilometres. Three sizes, no music.',
  },
  {
    slug: 'voix-de-cabine', name: 'Voix de cabine', author: 'Hélène Marchais', region: '', version: '1.0.8', updatedAt: '2026-10-25T19:00:00Z',
    profile: 'install-recipe-1', targets: both, size: 950, tags: ['ligne', 'cockpit'],
    pictures: [['chart', 'gold', 'voix', 'La route du vol, vue de la cabine']],
    summary: 'Quatre voix, deux langues, et des excuses sincères pour le retard.',
    fr: 'Les annonces suivent le vol : elles attendent la fin du roulage et connaissent votre destination.',
    en: 'The announcements follow the flight: they wait for the end of the taxi and know your destination.',
  },
  {
    slug: 'vent-de-travers', name: 'Vent de travers, vingt exercices', author: 'Atelier Boréale', region: '', version: '1.1.0', updatedAt: '2026-07-28T16:00:00Z',
    profile: 'tvpkg-1', targets: newer, size: 350, tags: ['école', 'météo'],
    pictures: [['dial', 'north', 'vent', 'L’horizon, ailes inclinées dans le vent']],
    summary: 'Vingt atterrissages, du souffle à la tempête, notés sans complaisance.',
    fr: 'Chaque exercice fixe le vent, la piste et l’avion. La note tient compte de l’axe, pas de la douceur.',
    en: 'Each exercise sets the wind, the runway and the aircraft. The mark counts the centre line, not the softness.',
  },
]
