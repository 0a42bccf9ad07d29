import { beforeEach, expect, test, vi } from 'vitest'
import { receiveEvents } from '../../bridge/host'
import { type FakeNative, fakeNative } from '../../bridge/testing/native'
import { makeCatalog, makeEnvelope, uuid } from '../../rules/catalog/testing/documents'
import { serveCatalog } from '../../rules/catalog/testing/maker'
import { hub, initialState } from '../../state/hub-state'
import { loadCatalog } from '../catalog/catalog-loading'
import { startLinkIntake } from './intake'

const link = (action: string, number: number) => `talvena-hub://${action}?addonId=${uuid(number)}`

let native: FakeNative
let maker: ReturnType<typeof serveCatalog>
const click = (...links: string[]) => native.emit('deep-link://new-url', links)
const linksOpened = () => vi.waitUntil(() => hub.getState().lastLink && hub.getState().openingLinks.length === 0)

beforeEach(async () => {
  hub.setState(initialState(), true)
  maker = serveCatalog(makeCatalog([makeEnvelope(1), makeEnvelope(2)]))
  native = fakeNative({ 'shell:current_links': [] })
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  await loadCatalog()
})

test('a link acts although the catalogue that it waits for is loaded again meanwhile', async () => {
  const listening = receiveEvents()
  const stop = startLinkIntake(listening)
  await listening
  maker.catalog = makeCatalog([makeEnvelope(1), makeEnvelope(2), makeEnvelope(3)])
  click(link('install', 3))
  await vi.waitUntil(() => maker.fetched === 2)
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
