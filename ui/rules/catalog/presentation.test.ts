import { beforeEach, expect, test, vi } from 'vitest'
import { setLanguagePreference } from '../../i18n/language'
import { hosts } from '../../lib/settings'
import type { CatalogAddon } from './addon'
import { addonWebPageUrl, buildPresentationRequest, fetchAddonPresentation } from './presentation'
import { makeAddons, makeCards } from './testing/addons'
import { uuid } from './testing/documents'

const catalogUrl = `https://${hosts.web}/api/catalog-index.json`
const ask = async (signal = new AbortController().signal) => {
  const [card] = (await makeCards({})) as [CatalogAddon]
  const request = buildPresentationRequest(card, catalogUrl)!
  const answer = {
    schemaVersion: 'talvena-addon-presentation-1',
    addonId: request.addonId,
    addonVersionId: request.addonVersionId,
    publicationId: request.publicationId,
    language: request.language,
    description: 'Long.',
    descriptionHtml: '<p>Long.</p>',
    other: 1,
  }
  return { answer, load: () => fetchAddonPresentation(request, signal) }
}

beforeEach(() => setLanguagePreference('fr'))

test('asks under the verified ids, in the user’s language, at the catalogue’s host', async () => {
  const [card] = (await makeCards({})) as [CatalogAddon]
  const [addon] = (await makeAddons({})) as [CatalogAddon]
  const expected = `/api/index.php/v1/talvena-hub/public-addons/${uuid(1)}/presentation?publicationId=${uuid(1001)}&addonVersionId=${uuid(2001)}&language=`
  expect(buildPresentationRequest(card, catalogUrl)?.url).toBe(`https://${hosts.web}${expected}fr-FR`)
  setLanguagePreference('en')
  expect(buildPresentationRequest(addon, `https://${hosts.api}/x`)?.url).toBe(`https://${hosts.api}${expected}en-GB`)
  expect(addonWebPageUrl(addon, `https://${hosts.api}/x`)).toBe(`https://${hosts.web}/en/addons-msfs/${uuid(1)}`)
})

test.each<[string, (card: CatalogAddon) => CatalogAddon, string?]>([
  ['on another host', (card) => card, 'https://www.example.org/api/catalog-index.json'],
  ['with a password', (card) => card, `https://a:b@${hosts.web}/`],
  ['with a blank', (card) => card, `${catalogUrl} `],
  ['for an id in capitals', (card) => ({ ...card, id: 'ABC' })],
  ['for another version', (card) => ({ ...card, version: '2' })],
  ['for a card that nobody verified', (card) => ({ ...card, catalogEntry: undefined })],
])('asks nothing %s', async (_, change, url = catalogUrl) => {
  const [card] = (await makeCards({})) as [CatalogAddon]
  expect(buildPresentationRequest(change(card), url)).toBeUndefined()
  expect(addonWebPageUrl(change(card), url)).toBeUndefined()
})

test.each<[string, (answer: object) => Response, boolean]>([
  [
    'as asked',
    (answer) => Response.json(answer, { headers: { 'content-type': 'application/json; charset=utf-8' } }),
    true,
  ],
  ['about another publication', (answer) => Response.json({ ...answer, publicationId: uuid(5) }), false],
  ['in another language', (answer) => Response.json({ ...answer, language: 'en-GB' }), false],
  ['without a description', (answer) => Response.json({ ...answer, description: ' ' }), false],
  [
    'of another type',
    (answer) => new Response(JSON.stringify(answer), { headers: { 'content-type': 'text/json' } }),
    false,
  ],
  ['too long', (answer) => Response.json({ ...answer, other: 'x'.repeat(512_000) }), false],
  ['with a failure', (answer) => Response.json(answer, { status: 500 }), false],
  ['that is no JSON', () => new Response('<', { headers: { 'content-type': 'application/json' } }), false],
])('an answer %s: %s', async (_, respond, isAccepted) => {
  const { answer, load } = await ask()
  vi.stubGlobal('fetch', async () => respond(answer))
  expect(await load()).toEqual(isAccepted ? { description: 'Long.', descriptionHtml: '<p>Long.</p>' } : undefined)
})

test('an answer that was cut short, and may be cached, is asked for afresh', async () => {
  const { answer, load } = await ask()
  const whole = JSON.stringify(answer)
  const headers = { 'content-type': 'application/json' }
  vi.stubGlobal(
    'fetch',
    async (_: string, { cache }: RequestInit) =>
      new Response(cache === 'reload' ? whole : whole.slice(0, 100), { headers }),
  )
  expect(await load()).toMatchObject({ description: 'Long.' })
})

test('a request that is no longer wanted answers nothing', async () => {
  const { load } = await ask(AbortSignal.abort())
  vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => signal?.throwIfAborted())
  expect(await load()).toBeUndefined()
})
