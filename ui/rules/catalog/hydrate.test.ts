import { beforeEach, expect, test } from 'vitest'
import { setLanguagePreference } from '../../i18n/language'
import type { CatalogAddon } from './addon'
import { hydrateCatalogAddon, hydrateWithRefresh } from './hydrate'
import { hydrateSelection } from './hydrate-selection'
import { keepHydrated } from './keep-hydrated'
import { fetchDisplayCatalog } from './load-catalog'
import { contracts, makeCatalog, makeEnvelope, uuid } from './testing/documents'
import { serveCatalog } from './testing/maker'

let nextSequence = 1
/** A catalogue that no earlier test has put into the page's cache. */
const openCatalog = async (envelopes: ReturnType<typeof makeEnvelope>[]) => {
  const maker = serveCatalog(makeCatalog(envelopes, { sequence: nextSequence++ }))
  return { maker, addons: (await fetchDisplayCatalog()).addons as CatalogAddon[] }
}
const several = (count: number) => Array.from({ length: count }, (_, index) => makeEnvelope(index + 1))
const needing = (number: number, ...ids: string[]) =>
  makeEnvelope(number, {
    ...contracts['tvpkg-1'],
    dependencies: ids.map((addonId) => ({ id: addonId, label: 'D', kind: 'addon', required: true, note: '', addonId })),
  })
const isHydrated = ({ catalogEntry }: CatalogAddon) => catalogEntry?.hydrated === true
const changedPublication = 'La publication a changé. Actualisez le catalogue avant de continuer.'

beforeEach(() => setLanguagePreference('fr'))

test('a card takes its signed package; two who ask at once share one call, and later ones need none', async () => {
  const { maker, addons } = await openCatalog(several(1))
  const [first, second] = await Promise.all([hydrateCatalogAddon(addons[0]!), hydrateCatalogAddon(addons[0]!)])
  expect(first).toMatchObject({
    name: 'Add-on 1',
    checksum: `sha256-${'a'.repeat(64)}`,
    hub: { installable: true },
    package: {
      rootFolder: 'pkg',
      requiredFiles: ['manifest.json', 'layout.json'],
      catalogTrustId: addons[0]?.catalogEntry?.indexTrustId,
    },
    catalogEntry: { hydrated: true },
  })
  expect(second).toEqual(first)
  await hydrateCatalogAddon(addons[0]!)
  expect(maker.publicationCalls).toBe(1)
})

test.each([
  ['with a newer index', (trust: { sequence: number }) => trust.sequence++, undefined],
  [
    'with an older index',
    (trust: { sequence: number }) => trust.sequence--,
    'L’identité de cet add-on n’a pas pu être vérifiée. Actualisez le catalogue.',
  ],
])('a publication verified %s', async (_, change, refusal) => {
  nextSequence += 2
  const { maker, addons } = await openCatalog(several(1))
  change(maker.catalog.trust)
  const result = hydrateCatalogAddon(addons[0]!)
  if (refusal) await expect(result).rejects.toThrow(refusal)
  else expect(isHydrated(await result)).toBe(true)
})

test('a changed publication asks for a new catalogue, once', async () => {
  const { maker, addons } = await openCatalog(several(2))
  const [card] = addons as [CatalogAddon]
  const changed = makeEnvelope(1)
  changed.signedPayload.minimumHubVersion = '1.0.2'
  maker.catalog = makeCatalog([changed, makeEnvelope(2)], { sequence: nextSequence++ })
  await expect(hydrateCatalogAddon(card)).rejects.toThrow(changedPublication)

  const result = await hydrateWithRefresh(card, fetchDisplayCatalog)
  expect(result?.addon?.package.minHubVersion).toBe('1.0.2')
  expect(result?.refreshed?.addons.map(isHydrated)).toEqual([true, false])
})

test('an add-on revoked meanwhile brings the catalogue that says so', async () => {
  const { maker, addons } = await openCatalog(several(1))
  const [card] = addons as [CatalogAddon]
  maker.catalog = makeCatalog(several(1), { sequence: nextSequence++, revoked: [uuid(1001)] })
  maker.refusals.push({ code: 'x', message: 'This Creator publication has been revoked.' })
  const result = await hydrateWithRefresh(card, fetchDisplayCatalog)
  expect(result?.addon).toBeUndefined()
  expect(result?.refreshed?.addons[0]?.hub.blocker).toBe('revoked-publication')
})

test('other failures do not reload the catalogue, and a stale caller gets nothing', async () => {
  const { maker, addons } = await openCatalog(several(1))
  const [card] = addons as [CatalogAddon]
  maker.refusals.push({ code: 'x', message: 'Disk is full.' })
  await expect(hydrateWithRefresh(card, fetchDisplayCatalog)).rejects.toThrow('Disk is full.')
  maker.refusals.push({ code: 'x', message: 'Catalog trust proof is missing or expired.' })
  expect(await hydrateWithRefresh(card, fetchDisplayCatalog, { isCurrent: () => false })).toBeUndefined()
  expect(maker.fetched).toBe(1)
})

test('a list keeps 64 add-ons hydrated: the new one first, then in its order', async () => {
  const { addons } = await openCatalog(several(66))
  const hydrated = await Promise.all(addons.map(hydrateCatalogAddon))
  const full = keepHydrated(addons, hydrated.slice(0, 64))
  expect(full.filter(isHydrated)).toHaveLength(64)
  const next = keepHydrated(full, [hydrated[65]!])
  expect(next.map(isHydrated)).toEqual([...Array(63).fill(true), false, false, true])
  expect(next[63]).toMatchObject({
    checksum: '',
    media: undefined,
    package: { dependencies: [], formatVersion: 'tvpkg-1' },
  })
  expect(keepHydrated(next, [hydrated[65]!])).toBe(next)
})

test('what an add-on requires is hydrated with it; only the chosen ones may fail', async () => {
  const { maker, addons } = await openCatalog([
    needing(1, uuid(2), uuid(3), uuid(99)),
    needing(2, uuid(4)),
    ...several(4).slice(2),
  ])
  maker.catalog.publications.delete(uuid(1003))
  const selection = await hydrateSelection([addons[0]!], addons)
  expect(selection.map(isHydrated)).toEqual([true, true, false, true])
  await expect(hydrateSelection([addons[2]!], addons)).rejects.toThrow()
  await expect(hydrateSelection([addons[0]!], addons, { isCancelled: () => true })).rejects.toThrow('cancelled')
})

test('a selection is limited to 128 publications', async () => {
  const dependencies = [130, 131, 132].map(uuid)
  const { addons } = await openCatalog([needing(200, ...dependencies), ...several(132)])
  const roots = addons.slice(0, 127)
  const prepared = await hydrateSelection(roots, addons)
  expect(prepared.filter(isHydrated)).toHaveLength(128)
  await expect(hydrateSelection(addons.slice(0, 129), addons)).rejects.toThrow(
    'Cette sélection est trop volumineuse pour être préparée en une seule fois.',
  )
})
