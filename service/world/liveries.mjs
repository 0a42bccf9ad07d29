import { uuid } from './identity.mjs'
import { both, newer } from './targets.mjs'

const painted = (slug, label) => [
  { id: slug, label, kind: 'addon', required: true, note: 'La livrée s’ajoute à cet avion.', addonId: uuid('add-on', slug) },
]

export const liveries = [
  {
    slug: 'livree-solenne', name: 'Livrée Solenne pour Sterne 600', author: 'Hélène Marchais', region: '', version: '1.0.1',
    updatedAt: '2026-12-09T20:00:00Z', profile: 'tvpkg-1', targets: newer, size: 900, tags: ['ligne'], dependencies: painted('sterne-600', 'Sterne 600'),
    pictures: [['fin', 'gold', 'solenne', 'La dérive de la livrée Solenne']],
    summary: 'Les couleurs d’une compagnie qui vole vers le soir.',
    fr: 'Peinte en haute définition, avec les marquages de sécurité, l’usure des marches et l’immatriculation que vous voulez.',
    en: 'Painted in high definition, with safety markings, worn steps and any registration you like.',
  },
  {
    slug: 'livree-aurore', name: 'Livrée Aurore pour Courlis 21', author: 'Hélène Marchais', region: '', version: '1.1.0',
    updatedAt: '2026-11-20T20:00:00Z', profile: 'tvpkg-1', targets: both, size: 600, tags: ['tourisme'], dependencies: painted('courlis-21', 'Courlis 21'),
    pictures: [['fin', 'dusk', 'aurore', 'La dérive de la livrée Aurore']],
    summary: 'Du violet au corail, comme le ciel du premier vol de la journée.',
    fr: 'Une livrée privée, peinte pour un anniversaire et partagée ensuite.',
    en: 'A private livery, painted for a birthday and shared afterwards.',
  },
  {
    slug: 'livree-grand-nord', name: 'Livrée Grand Nord pour Grand-Duc 940', author: 'Inès Valette', region: '', version: '1.0.0',
    updatedAt: '2026-12-16T09:00:00Z', profile: 'tvpkg-1', targets: newer, size: 650, tags: ['ligne', 'hiver'], dependencies: painted('grand-duc-940', 'Grand-Duc 940'),
    pictures: [['fin', 'night', 'nord', 'La dérive de la livrée Grand Nord']],
    summary: 'Bleu nuit et bandes claires : on la voit de loin sur la neige.',
    fr: 'La livrée de la ligne polaire, avec la peinture antireflet du nez et les numéros de flotte.',
    en: 'The livery of the polar line, with the anti-glare paint of the nose and the fleet numbers.',
  },
  {
    slug: 'livree-maree-haute', name: 'Livrée Marée haute pour Pélican F2', author: 'Yann Kerdrel', region: '', version: '1.0.2',
    updatedAt: '2026-10-18T09:00:00Z', profile: 'tvpkg-1', targets: both, size: 700, tags: ['hydravion'], dependencies: painted('pelican-f2', 'Pélican F2'),
    pictures: [['fin', 'lagoon', 'maree', 'La dérive de la livrée Marée haute']],
    summary: 'Six bleus, du large au rivage.',
    fr: 'Les flotteurs portent le trait de la dernière grande marée. Le sel aussi est peint.',
    en: 'The floats carry the mark of the last spring tide. The salt is painted too.',
  },
  {
    slug: 'livree-secours', name: 'Livrée Secours en montagne pour Pélican F2', author: 'Inès Valette', region: '', version: '0.9.0',
    updatedAt: '2026-08-02T09:00:00Z', profile: 'install-recipe-1', targets: both, size: 700, tags: ['montagne', 'hydravion'], dependencies: painted('pelican-f2', 'Pélican F2'),
    pictures: [['above:float', 'alpine', 'secours', 'Le Pélican F2 aux couleurs des secours']],
    summary: 'Rouge vif et blanc : faite pour être trouvée.',
    fr: 'Avec le treuil, la civière repliée et les bandes réfléchissantes qui répondent aux phares.',
    en: 'With the winch, the folded stretcher and reflective bands that answer the landing lights.',
  },
  {
    slug: 'livree-nocturne', name: 'Livrée Nocturne pour Martinet', author: 'Hélène Marchais', region: '', version: '1.0.0',
    updatedAt: '2026-10-06T21:00:00Z', profile: 'tvpkg-1', targets: newer, size: 800, tags: ['affaires', 'nuit'], dependencies: painted('martinet', 'Martinet, jet léger'),
    pictures: [['fin', 'dawn', 'nocturne', 'La dérive de la livrée Nocturne']],
    summary: 'Sobre le jour, elle se remarque la nuit.',
    fr: 'Un vernis sombre où les feux de la piste se reflètent. Aucune immatriculation visible de loin, c’est voulu.',
    en: 'A dark varnish that mirrors the runway lights. No registration to be read from afar; that is the idea.',
  },
]
