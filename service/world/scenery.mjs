import { both, newer, older } from './targets.mjs'

export const scenery = [
  {
    slug: 'altiport-de-valbrune', name: 'Altiport de Valbrune', author: 'Atelier Cumulus', region: 'Alpes', version: '1.4.0',
    updatedAt: '2026-12-12T09:00:00Z', profile: 'tvpkg-1', targets: both, size: 1700, tags: ['montagne', 'piste courte'],
    pictures: [
      ['runway', 'dawn', 'valbrune', 'Piste de l’altiport de Valbrune au lever du jour'],
      ['ridges', 'dawn', 'valbrune', 'Les crêtes au-dessus de Valbrune'],
    ],
    summary: 'Une piste en pente entre deux crêtes, à 1 940 mètres.',
    fr: `À 1 940 mètres, la piste de Valbrune monte de onze pour cent entre deux crêtes. On s’y pose face à la pente, moteur encore en puissance, et l’on en repart dans le vide de la vallée.

- 420 mètres de piste, relevés au mètre près
- Neige, herbe ou boue selon la saison
- Un bar d’altitude ouvert dès qu’un avion est au parking`,
    en: `At 1,940 metres, the runway of Valbrune climbs at eleven per cent between two ridges. You land uphill with power still on, and leave into the empty air of the valley.

- 420 metres of runway, surveyed to the metre
- Snow, grass or mud, depending on the season
- A mountain bar that opens whenever an aircraft is parked`,
  },
  {
    slug: 'archipel-de-kerlune', name: 'Archipel de Kerlune', author: 'Studio Grand Large', region: 'Atlantique', version: '2.0.1',
    updatedAt: '2026-12-02T16:20:00Z', profile: 'tvpkg-2', targets: both, size: 1300, tags: ['île', 'piste courte'], manuals: true,
    folders: [
      { folder: 'kerlune-archipel', size: 1300 },
      { folder: 'kerlune-phares', slug: 'phares-de-kerlune', name: 'Phares de Kerlune', size: 700 },
    ],
    pictures: [
      ['island', 'lagoon', 'kerlune', 'L’île principale de Kerlune vue du ciel'],
      ['island', 'dusk', 'kerlune', 'Kerlune à la tombée du jour'],
    ],
    summary: 'Sept îles, trois pistes et une ligne régulière à tenir par tous les temps.',
    fr: `Sept îles posées au large, trois pistes dont une seule est éclairée, et un courrier à livrer chaque matin. Les marées découvrent les bancs de sable à leur heure.

Un second paquet ajoute les phares, avec leurs feux et leurs périodes exactes. Le manuel donne les cartes d’approche.`,
    en: `Seven islands offshore, three runways of which only one is lit, and mail to deliver every morning. The tides uncover the sandbanks at their own hour.

A second package adds the lighthouses with their true lights and periods. The manual has the approach charts.`,
  },
  {
    slug: 'fjord-de-halvenes', name: 'Fjord de Halvenes', author: 'Atelier Boréale', region: 'Scandinavie', version: '2.1.0', earlier: ['2.0.3'],
    updatedAt: '2026-12-18T08:00:00Z', profile: 'install-recipe-2', targets: newer, size: 2600, tags: ['fjord', 'hiver'],
    pictures: [['fjord', 'north', 'halvenes', 'Le fjord de Halvenes par temps clair']],
    summary: 'Quarante kilomètres d’eau entre deux murs de roche, et une piste au fond.',
    fr: `Le fjord tourne trois fois avant de montrer sa piste. Les falaises renvoient le vent : la manche à air du milieu et celle du seuil ne sont presque jamais d’accord.

La version 2.1 refait le village, le port et l’éclairage de nuit.`,
    en: `The fjord turns three times before it shows its runway. The cliffs throw the wind back: the windsock at midfield and the one at the threshold hardly ever agree.

Version 2.1 rebuilds the village, the harbour and the night lighting.`,
  },
  {
    slug: 'aeroport-de-port-ambre', name: 'Aéroport de Port-Ambre', author: 'Escale Sud', region: 'Méditerranée', version: '1.2.0',
    revoked: ['1.1.0'], updatedAt: '2026-11-27T10:45:00Z', profile: 'install-recipe-1', targets: both, size: 3050, tags: ['ligne', 'nuit'],
    conflicts: [{ packageName: 'port-ambre-classique', label: 'Port-Ambre classique', severity: 'warning', note: 'Les deux aérogares se superposent.' }],
    pictures: [['runway', 'night', 'ambre', 'Port-Ambre de nuit, piste éclairée']],
    summary: 'La grande escale du sud, vivante surtout après le coucher du soleil.',
    fr: `Une piste de trois mille mètres au bord de l’eau, douze passerelles et un trafic qui ne dort pas. L’approche se fait le long du port, phares allumés sous l’aile.

Les deux simulateurs reçoivent le même aéroport.`,
    en: `A runway of three thousand metres along the water, twelve gates and traffic that never sleeps. The approach follows the harbour, with lighthouses under the wing.

Both simulators receive the same airport.`,
  },
  {
    slug: 'massif-des-orgues', name: 'Massif des Orgues', author: 'Atelier Cumulus', region: 'Massif central', version: '1.0.2',
    updatedAt: '2026-11-15T12:00:00Z', profile: 'tvpkg-1', targets: newer, size: 12000, tags: ['montagne', 'planeur'],
    dependencies: [{ id: 'fs-base-scenery-forests', label: 'Forêts du simulateur', kind: 'sim-content', required: false, note: 'Sans elles, les pentes restent nues.' }],
    pictures: [['ridges', 'gold', 'orgues', 'Les crêtes des Orgues dans la lumière du soir']],
    summary: 'Des colonnes de basalte, des ascendances généreuses et pas une ligne électrique.',
    fr: `Soixante kilomètres de crêtes remodelées à partir de relevés neufs. Les faces au soleil portent dès dix heures ; celles du nord attendent l’après-midi.

Cinq terrains d’atterrissage en campagne sont marqués pour les planeurs.`,
    en: `Sixty kilometres of ridges, modelled again from new surveys. The sunny faces carry from ten in the morning; the northern ones wait for the afternoon.

Five fields are marked for gliders that have to land out.`,
  },
  {
    slug: 'piste-du-lac-rouge', name: 'Piste du Lac Rouge', author: 'Escale Sud', region: 'Sahara', version: '0.9.4',
    updatedAt: '2026-10-30T07:30:00Z', profile: 'install-recipe-1', targets: both, size: 750, tags: ['désert', 'piste courte'],
    pictures: [['runway', 'desert', 'lacrouge', 'La piste du Lac Rouge à midi']],
    summary: 'Une bande de terre tassée au bord d’un lac qui n’a de l’eau qu’un mois par an.',
    fr: `Pas de tour, pas de feux, deux fûts peints en blanc au seuil. En février le lac remonte et la piste perd deux cents mètres : le décor suit la date du simulateur.`,
    en: `No tower, no lights, two white drums at the threshold. In February the lake rises and the runway loses two hundred metres: the scenery follows the simulator’s date.`,
  },
  {
    slug: 'vallee-de-sombreval', name: 'Vallée de Sombreval', author: 'Atelier Boréale', region: 'Alpes', version: '1.1.0',
    updatedAt: '2026-10-21T14:10:00Z', profile: 'tvpkg-1', targets: both, size: 1550, tags: ['montagne', 'école'],
    pictures: [['ridges', 'alpine', 'sombreval', 'La vallée de Sombreval un matin d’été']],
    summary: 'La vallée où l’on apprend à voler en montagne sans se faire peur.',
    fr: `Large, bien orientée, avec un col à franchir en fin de parcours. Les repères du manuel de l’école sont tous là : la scierie, le pont, la chapelle au toit vert.`,
    en: `Wide, well aligned, with a pass to cross at the end of the course. Every landmark of the school’s handbook is there: the sawmill, the bridge, the chapel with the green roof.`,
  },
  {
    slug: 'ile-de-la-vigie', name: 'Île de la Vigie', author: 'Studio Grand Large', region: 'Atlantique', version: '1.3.2',
    updatedAt: '2026-10-11T11:00:00Z', profile: 'tvpkg-1', targets: both, size: 950, tags: ['île', 'piste courte'],
    pictures: [['island', 'alpine', 'vigie', 'L’île de la Vigie et sa piste unique']],
    summary: 'Une île, une piste, un gardien. Le vent choisit le sens d’atterrissage.',
    fr: `Quatre cent quatre-vingts mètres d’asphalte entre deux plages. Le gardien sort les moutons de la piste quand il entend un moteur ; laissez-lui un tour.`,
    en: `Four hundred and eighty metres of asphalt between two beaches. The keeper clears the sheep when he hears an engine; give him one circuit.`,
  },
  {
    slug: 'fjord-de-skarvik', name: 'Fjord de Skarvik', author: 'Atelier Boréale', region: 'Scandinavie', version: '1.0.0',
    updatedAt: '2026-09-28T18:00:00Z', profile: 'tvpkg-1', targets: newer, size: 2100, tags: ['fjord', 'nuit'],
    conflicts: [{ packageName: 'skarvik-en-hiver', label: 'Skarvik en hiver', severity: 'error', note: 'Les deux versions décrivent le même fjord. Gardez-en une.' }],
    pictures: [['fjord', 'night', 'skarvik', 'Skarvik sous la lune']],
    summary: 'Une approche de nuit entre des falaises que seule la lune éclaire.',
    fr: `Les feux d’alignement de Skarvik se voient à vingt kilomètres, les falaises à deux. L’approche publiée laisse une marge honnête à qui la suit.`,
    en: `The leading lights of Skarvik show from twenty kilometres away, the cliffs from two. The published approach leaves an honest margin to those who follow it.`,
  },
  {
    slug: 'skarvik-en-hiver', name: 'Skarvik en hiver', author: 'Atelier Boréale', region: 'Scandinavie', version: '1.0.1',
    updatedAt: '2026-12-20T18:00:00Z', profile: 'tvpkg-1', targets: newer, size: 2200, tags: ['fjord', 'hiver'],
    conflicts: [{ packageName: 'fjord-de-skarvik', label: 'Fjord de Skarvik', severity: 'error', note: 'Les deux versions décrivent le même fjord. Gardez-en une.' }],
    pictures: [['fjord', 'dawn', 'skarvik-hiver', 'Le fjord de Skarvik gelé, à l’aube']],
    summary: 'Le même fjord, pris par la glace : on se pose sur l’eau, et l’on y reste.',
    fr: `De décembre à mars, la glace porte un avion léger. La piste est tracée chaque matin par un tracteur, et déplacée quand elle craque.`,
    en: `From December to March the ice carries a light aircraft. A tractor marks the runway every morning, and moves it when it cracks.`,
  },
  {
    slug: 'aerodrome-des-trois-moulins', name: 'Aérodrome des Trois Moulins', author: 'Yann Kerdrel', region: 'Bretagne', version: '1.2.0',
    updatedAt: '2026-09-14T09:15:00Z', profile: 'install-recipe-1', targets: both, size: 600, tags: ['école', 'piste courte'],
    pictures: [['runway', 'gold', 'moulins', 'Le seuil 08 des Trois Moulins au couchant']],
    summary: 'Un aéroclub de campagne, son hangar en bois et ses trois moulins.',
    fr: `Une piste en herbe, une en dur, et des moulins qui tournent vraiment avec le vent du simulateur : on lit sa direction avant même la manche à air.`,
    en: `One grass runway, one paved, and mills that really turn with the simulator’s wind: you read its direction before you see the windsock.`,
  },
  {
    slug: 'aeroport-de-saint-aurel', name: 'Aéroport de Saint-Aurel', author: 'Hangar 12', region: 'Vallée du Rhône', version: '3.0.0',
    updatedAt: '2026-12-22T07:00:00Z', profile: 'install-recipe-2', targets: ['msfs-2020-community', 'msfs-2024-community2024'], size: 2800, tags: ['ligne', 'nuit'],
    pictures: [['runway', 'dusk', 'aurel', 'Saint-Aurel au crépuscule']],
    summary: 'Un aéroport régional au bon moment de la journée : juste avant la nuit.',
    fr: `Deux pistes croisées, un terminal des années soixante restauré et une aire de fret qui travaille jusqu’au matin. Refait en entier pour la version 3.`,
    en: `Two crossing runways, a restored terminal of the sixties and a cargo apron that works until morning. Rebuilt from the ground for version 3.`,
  },
  {
    slug: 'ile-aux-phares', name: 'Île aux Phares', author: 'Studio Grand Large', region: 'Manche', version: '1.0.4',
    updatedAt: '2026-08-30T13:00:00Z', profile: 'tvpkg-1', targets: older, size: 700, tags: ['île', 'nuit'],
    pictures: [['island', 'night', 'phares', 'L’île aux Phares la nuit']],
    summary: 'Trois phares, trois couleurs : la nuit, on trouve la piste sans carte.',
    fr: `Rouge à gauche, vert à droite, blanc droit devant. Le décor est fait pour les vols de nuit par temps clair, et reste honnête dans la brume.`,
    en: `Red to the left, green to the right, white straight ahead. Made for clear nights, and honest in the mist.`,
  },
  {
    slug: 'baie-des-cormorans', name: 'Baie des Cormorans', author: 'Studio Grand Large', region: 'Bretagne', version: '1.1.1',
    updatedAt: '2026-08-12T10:00:00Z', profile: 'tvpkg-1', targets: both, size: 1100, tags: ['hydravion', 'île'],
    pictures: [['island', 'north', 'cormorans', 'La baie des Cormorans par temps calme']],
    summary: 'Un plan d’eau abrité pour hydravions, entre une île et son banc de sable.',
    fr: `Deux couloirs d’amerrissage balisés, un ponton, une pompe. À marée basse le second couloir est un pré : consultez la table du port.`,
    en: `Two marked water lanes, a pontoon, a fuel pump. At low tide the second lane is a meadow: look at the harbour’s table.`,
  },
  {
    slug: 'plateau-de-corvanne', name: 'Plateau de Corvanne', author: 'Escale Sud', region: 'Causses', version: '0.8.0',
    updatedAt: '2026-07-19T15:40:00Z', profile: 'tvpkg-1', targets: newer, size: 1350, tags: ['désert', 'planeur'],
    pictures: [['ridges', 'desert', 'corvanne', 'Le plateau de Corvanne en été']],
    summary: 'Un plateau sec, des falaises rouges et des thermiques qui montent à trois mille mètres.',
    fr: `Version d’essai ouverte à tous : le relief est définitif, les villages arrivent. Les remontées du forum sont lues le dimanche.`,
    en: `An early version, open to everyone: the terrain is final, the villages are on their way. Notes on the forum are read on Sundays.`,
  },
]
