import { beforeEach, expect, test, vi } from 'vitest'
import { receiveEvents } from '../../bridge/host'
import { type FakeNative, fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { defaultCatalogUrl } from '../../rules/catalog/load-catalog'
import { makeCatalog, makeEnvelope, uuid } from '../../rules/catalog/testing/documents'
import { serveCatalog } from '../../rules/catalog/testing/maker'
import { stateText } from '../../rules/install/operation-card'
import { operationMessage } from '../../rules/install/progress'
import { setWork } from '../../state/busy'
import { hub, initialState } from '../../state/hub-state'
import { loadCatalog } from '../catalog/catalog-loading'
import { cancelOperation } from '../install/operations'
import { startLinkIntake } from './intake'
import { processDeepLink } from './process-link'

const link = (action: string, number: number) => `talvena-hub://${action}?addonId=${uuid(number)}`
/** As on the site's pages, whose catalogue is newer than the one shown. It installs without a question. */
const installLink = (number: number) =>
  `${link('install', number)}&addonVersionId=${uuid(2000 + number)}&publicationId=${uuid(1000 + number)}` +
  `&source=public-catalog&catalogVersion=catalog-2&catalogUrl=${defaultCatalogUrl}`

let native: FakeNative
let maker: ReturnType<typeof serveCatalog>
const startIntake = async () => {
  const listening = receiveEvents()
  const stop = startLinkIntake(listening)
  await listening
  return stop
}
const click = (...links: string[]) => native.emit('deep-link://new-url', links)
const linksOpened = () =>
  vi.waitUntil(() => hub.getState().lastLink && hub.getState().openingLinks.length === 0, 10_000)

beforeEach(async () => {
  hub.setState(initialState(), true)
  maker = serveCatalog(makeCatalog([makeEnvelope(1), makeEnvelope(2)]))
  native = fakeNative({ 'shell:current_links': [] })
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  await loadCatalog()
})

test('a link acts although the catalogue that it waits for is loaded again meanwhile', async () => {
  const stop = await startIntake()
  maker.catalog = makeCatalog([makeEnvelope(1), makeEnvelope(2), makeEnvelope(3)])
  click(link('install', 3))
  await vi.waitUntil(() => maker.fetched === 2, 10_000)
  await Promise.all([linksOpened(), loadCatalog()])
  const { pendingRequest, selectedAddonId, catalogItems, view } = hub.getState()
  expect([pendingRequest?.addonId, selectedAddonId, catalogItems.length, view]).toEqual([
    uuid(3),
    uuid(3),
    3,
    'catalog',
  ])
  stop()
})

test('a link that comes while the page loads is shown rather than the one that started the Hub', async () => {
  const [first, second] = [link('open', 1), link('open', 2)]
  native.answers['shell:current_links'] = [first, second]
  native.answers['shell:ready'] = () => Promise.resolve().then(() => click(second))
  const stop = startLinkIntake(receiveEvents())
  await linksOpened()
  expect(hub.getState().selectedAddonId).toBe(uuid(2))
  stop()
})

test('a link that can’t be read is refused in the user’s language', async () => {
  await processDeepLink('talvena-hub://install?publicationId=none')
  expect(hub.getState().notice?.message).toBe('Talvena Hub link not recognised.')
})

const needsLaterHub = (envelope: ReturnType<typeof makeEnvelope>) => {
  envelope.signedPayload.minimumHubVersion = '99.0.0'
  return envelope
}
const offer = (envelopes: ReturnType<typeof makeEnvelope>[], revoked?: string[]) => {
  maker.catalog = makeCatalog(envelopes, { sequence: 2, revoked })
}
const interrupted = () => Promise.reject('Unable to fetch the Creator document.')
const both = () => [makeEnvelope(1), makeEnvelope(2)]

test.each<[string, () => unknown, RegExp]>([
  ['the catalogue can’t be loaded', () => (maker.answer = () => new Response('', { status: 500 })), /catalogue lié/],
  [
    'no publication can be loaded',
    () => {
      offer(both())
      native.answers.fetch_creator_publication = interrupted
    },
    /connexion/,
  ],
  ['the add-ons are withdrawn', () => offer(both(), [uuid(1001), uuid(1002)]), /été retiré/],
  ['the add-ons need a later Hub', () => offer(both().map(needsLaterHub)), /Mettez à jour le Hub/],
])(
  'of two install links in a row, each leaves the add-on’s name and the reason when %s',
  async (_, prepare, reason) => {
    vi.useFakeTimers({ toFake: ['Date'] }) // both may end in the same millisecond
    setLanguagePreference('fr')
    prepare()
    const listening = receiveEvents()
    const stop = startLinkIntake(listening)
    await listening
    for (const number of [1, 2]) click(installLink(number))
    await linksOpened()
    const records = hub.getState().operations.map((record) => [record.addonName, operationMessage(record)])
    expect(records.sort()).toEqual([1, 2].map((number) => [`Add-on ${number}`, expect.stringMatching(reason)]))
    expect(new Set(hub.getState().operations.map(({ id }) => id)).size).toBe(2)
    vi.useRealTimers()
    setLanguagePreference('auto')
    stop()
  },
)

test('the record of an install link stays open until its install begins or is cancelled', async () => {
  offer(both())
  const stop = await startIntake()
  hub.setState({ registryLoaded: true })
  setWork('run', true)
  const states = () => hub.getState().operations.map(stateText).sort() // either link may be ready first
  for (const number of [1, 1, 2]) click(installLink(number))
  await linksOpened()
  expect(states()).toEqual(['Waiting', 'Waiting'])

  cancelOperation({ id: hub.getState().operations.find(({ addonName }) => addonName === 'Add-on 2')?.id ?? '' })
  expect(states()).toEqual(['Cancelled', 'Waiting'])
  click(installLink(2))
  await vi.waitUntil(() => states().length === 3, 10_000)
  setWork('run', false)
  expect(states()).toEqual(['Cancelled', 'Complete', 'Waiting'])
  stop()
})
