// Generated add-ons for large catalogues: small packages that share a few pictures.

import { scenesFor } from './art/artwork.mjs'
import { random } from './art/draw.mjs'
import { palettes } from './art/palettes.mjs'
import { both, newer, older } from './targets.mjs'

const starts = 'Bel Cor Dour Estre Fal Gor Har Ker Lan Mar Nor Oul Pen Quer Ros Sau Tré Ul Val Ys'.split(' ')
const middles = 'a ba da e fi go i la mo na o pi ra ri so ta ti u ve vi'.split(' ')
const ends = 'bec court dan gard gnac lec mont nay ric rive rval sac san ssac tel tin val ven vert zan'.split(' ')
const authors = [
  'Atelier Cumulus',
  'Studio Grand Large',
  'Atelier Boréale',
  'Escale Sud',
  'Hangar 12',
  'Cap Nuage',
  'Ailes du Couchant',
  'Vol Silencieux',
]

const kinds = {
  scenery: {
    names: ['Aérodrome de', 'Aéroport de', 'Altisurface de', 'Vallée de'],
    tags: ['montagne', 'île', 'ligne', 'école'],
  },
  aircraft: { names: ['Avion', 'Biplace', 'Planeur', 'Bimoteur'], tags: ['planeur', 'bimoteur', 'tourisme', 'ligne'] },
  livery: { names: ['Livrée'], tags: ['ligne', 'affaires'] },
  utility: { names: ['Panneau', 'Carnet', 'Cartes'], tags: ['navigation', 'météo', 'cockpit'] },
}

export function moreAddons(count) {
  return Array.from({ length: count }, (_, i) => {
    const r = random(`add-on ${i}`)
    const type = r.pick(Object.keys(kinds))
    const { names, tags } = kinds[type]
    const place =
      starts[i % 20] +
      middles[Math.floor(i / 20) % 20] +
      ends[Math.floor(i / 400) % 20] +
      (i < 8000 ? '' : ` ${Math.floor(i / 8000) + 1}`)
    const name = `${r.pick(names)} ${place}`
    const palette = r.pick(Object.keys(palettes))
    return {
      slug: `add-on-${String(i + 1).padStart(5, '0')}`,
      name,
      type,
      author: r.pick(authors),
      region: type === 'scenery' ? place : '',
      version: `${r.whole(0, 3)}.${r.whole(0, 9)}.${r.whole(0, 9)}`,
      updatedAt: new Date(Date.UTC(2025, 0, 1, i % 24) + r.whole(0, 600) * 864e5).toISOString(),
      profile: 'tvpkg-1',
      targets: r.pick([both, newer, older]),
      size: r.whole(4, 16),
      brief: true,
      tags: [r.pick(tags)],
      pictures: [[r.pick(scenesFor[type]), palette, 'stock', name]],
      summary: `${name} : un add-on parmi beaucoup d’autres.`,
      fr: `${name} fait partie du grand catalogue de démonstration.`,
      en: `${name} belongs to the large demonstration catalogue.`,
    }
  })
}
