// Versions that wait for a reviewer's test: two updates and a new add-on.

import { addons } from './addons.mjs'
import { both } from './targets.mjs'

const next = (slug, changes) => ({ ...addons.find((addon) => addon.slug === slug), ...changes })

export const candidates = [
  next('courlis-21', {
    version: '1.1.0',
    updatedAt: '2026-12-21T10:00:00Z',
    notes: 'Vérifiez le démarrage à froid et les douze missions.',
  }),
  {
    slug: 'refuge-de-la-dent-creuse',
    name: 'Refuge de la Dent Creuse',
    author: 'Atelier Cumulus',
    type: 'scenery',
    version: '0.9.0',
    updatedAt: '2026-12-19T15:00:00Z',
    profile: 'tvpkg-1',
    targets: both,
    size: 900,
    notes: 'Posez-vous face à la pente. Le refuge est à gauche.',
    pictures: [['ridges', 'night', 'dent-creuse', 'Les crêtes de la Dent Creuse sous la lune']],
    summary: 'Trois cents mètres de neige tassée devant un refuge.',
    fr: 'Le plus haut terrain de l’atelier. On y monte à l’aube, on en redescend avant midi.',
    en: 'The highest strip of the workshop. You climb to it at dawn and leave before noon.',
  },
  next('bergeronnette', {
    version: '1.2.0',
    updatedAt: '2026-12-17T08:00:00Z',
    notes: 'Le manche doit revenir au neutre de lui-même.',
  }),
]
