import { beforeEach, expect, test, vi } from 'vitest'
import { makeCatalog, makeEnvelope, uuid } from '../../rules/catalog/testing/documents'
import { serveCatalog } from '../../rules/catalog/testing/maker'
import { hub, initialState } from '../../state/hub-state'
import { loadCatalog } from '../catalog/catalog-loading'
import { processDeepLink } from './process-link'

beforeEach(() => {
  hub.setState(initialState(), true)
})

test('a link acts although the catalogue that it waits for is loaded again meanwhile', async () => {
  const maker = serveCatalog(makeCatalog([makeEnvelope(1)]))
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  await loadCatalog()
  maker.catalog = makeCatalog([makeEnvelope(1), makeEnvelope(2)])
  const opened = processDeepLink(`talvena-hub://install?addonId=${uuid(2)}`)
  await vi.waitUntil(() => maker.fetched === 2)
  await Promise.all([opened, loadCatalog()])
  const { pendingRequest, selectedAddonId, catalogItems, view } = hub.getState()
  expect([pendingRequest?.addonId, selectedAddonId, catalogItems.length, view]).toEqual([
    uuid(2),
    uuid(2),
    2,
    'catalog',
  ])
})
