// The invented add-ons of the demonstration. Sizes are in kilobytes and small: the pictures and the texts are what people look at.

const both = ['msfs-2020-community', 'msfs-2024-community']
const newer = ['msfs-2024-community']

export const addons = [
  {
    slug: 'altiport-de-valbrune', name: 'Altiport de Valbrune', author: 'Atelier Cumulus', type: 'scenery', region: 'Alpes',
    version: '1.4.0', updatedAt: '2026-12-12T09:00:00Z', profile: 'tvpkg-1', targets: both, size: 2400, tags: ['altiport', 'montagne'],
    pictures: [['runway', 'dawn', 'valbrune', 'La piste de Valbrune au lever du soleil']],
    summary: 'Une piste en pente entre deux crêtes, à 1 940 mètres.',
    description: {
      fr: ['À 1 940 mètres, la piste de Valbrune monte de onze pour cent entre deux crêtes.'],
      en: ['At 1,940 metres, the runway of Valbrune climbs at eleven per cent between two ridges.'],
    },
  },
  {
    slug: 'sterne-600', name: 'Sterne 600', author: 'Ailes du Couchant', type: 'aircraft', region: '', version: '2.1.0',
    updatedAt: '2026-12-08T09:00:00Z', profile: 'tvpkg-1', targets: newer, size: 6200, tags: ['bimoteur', 'turbopropulseur'],
    pictures: [['above', 'alpine', 'sterne', 'Le Sterne 600 au-dessus des nuages']],
    summary: 'Un biturbopropulseur de dix-neuf places pour les lignes courtes.',
    description: {
      fr: ['Le Sterne 600 relie les îles et les vallées en moins d’une heure.'],
      en: ['The Sterne 600 joins islands and valleys in less than an hour.'],
    },
  },
]
