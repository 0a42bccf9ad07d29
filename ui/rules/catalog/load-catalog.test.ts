import { beforeEach, describe, expect, test, vi } from 'vitest'
import { setLanguagePreference } from '../../i18n/language'
import { fetchDisplayCatalog, normalizeCatalogIndexUrl } from './load-catalog'
import { makeCatalog, makeEnvelope, uuid } from './testing/documents'
import { serveCatalog } from './testing/maker'

const unavailable =
  'Le catalogue est indisponible pour le moment. Vérifiez votre connexion et réessayez. Vos fichiers installés restent sur cet ordinateur.'
const notPublished = 'Aucun catalogue n’est disponible pour le moment. Les nouvelles installations sont indisponibles.'
const unexpectedFormat = 'Le catalogue ne correspond pas au format vérifié attendu. Mettez le Hub à jour.'
const mismatch = 'Une fiche ne correspond pas à sa publication vérifiée. Actualisez le catalogue.'

const envelopes = () => [makeEnvelope(1), makeEnvelope(2), makeEnvelope(3)]

beforeEach(() => setLanguagePreference('fr'))

test('joins each card with its signed entry', async () => {
  serveCatalog(makeCatalog(envelopes(), { sequence: 7 }))
  const catalog = await fetchDisplayCatalog()
  expect(catalog).toMatchObject({
    status: 'ready',
    creatorTrustVerified: true,
    catalogVersion: 'catalog-7',
    message: '3 add-ons disponibles.',
  })
  expect(catalog.addons[1]).toMatchObject({
    id: uuid(2),
    summary: 'In a line.',
    hub: { installable: false, reason: 'Les informations d’installation seront vérifiées avant de continuer.' },
    package: { formatVersion: 'tvpkg-1', downloadSizeMb: 5 },
    catalogEntry: { indexTrustId: 'trust-7', eligible: true, hydrated: false },
  })
})

test('says why a card cannot be installed, in the current language', async () => {
  const [revoked, newer, unknown] = [makeEnvelope(1), makeEnvelope(2), makeEnvelope(3)]
  newer.signedPayload.minimumHubVersion = '9.0.0'
  unknown.signedPayload.packageProfile = 'tvpkg-9'
  serveCatalog(makeCatalog([revoked, newer, unknown], { revoked: [revoked.publicationId] }))
  const { addons } = await fetchDisplayCatalog()
  const reasons = () => addons.map(({ hub }) => hub.reason)
  expect(reasons()).toEqual([
    'Cette publication n’est plus disponible. Actualisez le catalogue.',
    'Talvena Hub 9.0.0 ou ultérieur est requis.',
    'Mettez à jour Talvena Hub pour installer cet add-on.',
  ])
  expect(addons.some(({ catalogEntry }) => catalogEntry?.eligible)).toBe(false)
  setLanguagePreference('en')
  expect(reasons()[1]).toBe('Talvena Hub 9.0.0 or later is required.')
})

test('shows cards without a native side, none of them verified', async () => {
  serveCatalog(makeCatalog(envelopes()))
  vi.stubGlobal('window', {})
  const { status, creatorTrustVerified, addons } = await fetchDisplayCatalog()
  expect([status, creatorTrustVerified, addons.length, addons[0]?.catalogEntry]).toEqual(['ready', false, 3, undefined])
  expect(addons[0]?.hub.reason).toBe('Ouvrez Talvena Hub sur Windows pour vérifier cet add-on.')
})

type Display = ReturnType<typeof makeCatalog>['display']

test.each<[string, (display: Display) => unknown, string]>([
  ['an unknown member', (display) => ({ ...display, extra: 1 }), unexpectedFormat],
  [
    'a card with a member too many',
    ({ addons: [card] }) => Object.assign(card ?? {}, { description: '' }),
    unexpectedFormat,
  ],
  ['two cards of one publication', ({ addons }) => addons.push({ ...addons[0]!, id: 'other' }), unexpectedFormat],
  [
    'an address that is not https',
    (display) => ({ ...display, creatorCatalogUrl: 'http://x.example.com' }),
    unexpectedFormat,
  ],
  [
    'a folder name that leads elsewhere',
    ({ addons: [card] }) => Object.assign(card ?? {}, { packageNames: ['a/b'] }),
    unexpectedFormat,
  ],
  ['a card of another version', ({ addons: [card] }) => Object.assign(card ?? {}, { version: '2.0.0' }), mismatch],
  [
    'a card for another simulator',
    ({ addons: [card] }) => Object.assign(card ?? {}, { compatibility: ['msfs-2020'] }),
    mismatch,
  ],
])('refuses the whole index for %s', async (_, change, technicalDetail) => {
  const maker = serveCatalog(makeCatalog(envelopes()))
  const changed = change(maker.catalog.display)
  const isDocument = typeof changed === 'object' && changed !== null && 'schemaVersion' in changed
  maker.answer = () => Response.json(isDocument ? changed : maker.catalog.display)
  expect(await fetchDisplayCatalog()).toMatchObject({
    status: 'fallback',
    addons: [],
    message: unavailable,
    technicalDetail,
  })
})

describe('a service without catalogue', () => {
  const body = { error: 'creator_catalog_not_committed', message: '.' }
  const json = { 'content-type': 'application/json; charset=utf-8' }

  test.each([
    ['says so', JSON.stringify(body), 503, json, undefined],
    ['adds a member', JSON.stringify({ ...body, more: 1 }), 503, json, 'HTTP 503'],
    ['gives no message', JSON.stringify({ ...body, message: ' ' }), 503, json, 'HTTP 503'],
    ['says it at length', JSON.stringify({ ...body, message: 'x'.repeat(4096) }), 503, json, 'HTTP 503'],
    ['says it as text', JSON.stringify(body), 503, { 'content-type': 'text/plain' }, 'HTTP 503'],
    ['fails otherwise', JSON.stringify(body), 500, json, 'HTTP 500'],
  ])('%s', async (_, text, status, headers, answer) => {
    serveCatalog(makeCatalog([])).answer = () => new Response(text, { status, headers })
    expect(await fetchDisplayCatalog()).toMatchObject(
      answer
        ? { message: unavailable, technicalDetail: `Creator document service returned ${answer}.` }
        : { message: notPublished, availabilityReason: 'creator_catalog_not_committed' },
    )
  })

  test('says so on the native side only', async () => {
    serveCatalog(makeCatalog([])).refusals.push({ code: 'creator_catalog_not_committed', message: 'Plus tard.' })
    expect(await fetchDisplayCatalog()).toMatchObject({ message: notPublished })
  })
})

test('a connection that the page could not make is explained by the native side', async () => {
  const maker = serveCatalog(makeCatalog(envelopes()))
  const message = 'Unable to fetch the Creator document: network unavailable (untrusted certificate).'
  maker.answer = () => {
    throw new TypeError('Load failed')
  }
  maker.refusals.push({ code: 'native_operation_failed', message })
  expect(await fetchDisplayCatalog()).toMatchObject({
    technicalDetail: message,
    message: expect.stringContaining('certificat'),
  })
  expect(await fetchDisplayCatalog()).toMatchObject({ technicalDetail: 'Load failed', message: unavailable })
})

test.each([
  ['announced', { 'content-length': String(16 * 1024 ** 2 + 1) }],
  ['not announced', undefined],
])('reads 16 MiB and not a byte more, the length being %s', async (_, headers) => {
  const maker = serveCatalog(makeCatalog(envelopes()))
  const text = JSON.stringify(maker.catalog.display).padEnd(16 * 1024 ** 2)
  maker.answer = () => new Response(text)
  expect(await fetchDisplayCatalog()).toMatchObject({ status: 'ready' })
  maker.answer = () => new Response(`${text} `, { headers })
  expect(await fetchDisplayCatalog()).toMatchObject({ technicalDetail: 'Le catalogue dépasse la taille autorisée.' })
})

test('an answer that was cut short, and may be cached, is asked for afresh', async () => {
  const maker = serveCatalog(makeCatalog(envelopes()))
  const whole = JSON.stringify(maker.catalog.display)
  maker.answer = ({ cache } = {}) => new Response(cache === 'reload' ? whole : whole.slice(0, 100))
  expect(await fetchDisplayCatalog()).toMatchObject({ status: 'ready' })
  maker.answer = ({ cache } = {}) => new Response(cache === 'reload' ? whole : new Uint8Array([0x22, 0xc3]))
  expect(await fetchDisplayCatalog()).toMatchObject({ status: 'ready' })
  maker.answer = () => new Response(whole.slice(0, 100))
  expect(await fetchDisplayCatalog()).toMatchObject({ status: 'fallback' })
})

test('a catalogue that changed between the two documents is loaded once more', async () => {
  const older = makeCatalog(envelopes(), { sequence: 1 })
  const newer = makeCatalog(envelopes(), { sequence: 2 })
  const maker = serveCatalog(newer)
  const answers = [older, newer]
  maker.answer = () => Response.json(answers.shift()?.display)
  expect(await fetchDisplayCatalog()).toMatchObject({ status: 'ready', catalogVersion: 'catalog-2' })

  maker.fetched = 0
  maker.answer = () => Response.json(older.display)
  const changed = 'Le catalogue vient de changer. Actualisez-le.'
  expect(await fetchDisplayCatalog()).toMatchObject({ status: 'fallback', technicalDetail: changed })
  expect(maker.fetched).toBe(2)
})

test.each([
  ['https://www.example.com/api/catalog.json', 'https://www.example.com/api/catalog-index.json'],
  ['https://www.example.com/other/api/catalog.json', 'https://www.example.com/other/api/catalog.json'],
  ['https://not an address', 'https://not an address'],
])('the address %s leads to %s', (address, expected) => expect(normalizeCatalogIndexUrl(address)).toBe(expected))
