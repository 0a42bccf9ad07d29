import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { makeCatalog, makeEnvelope } from '../../rules/catalog/testing/documents'
import { serveCatalog } from '../../rules/catalog/testing/maker'
import { operationMessage } from '../../rules/install/progress'
import { hub, initialState } from '../../state/hub-state'
import { loadCatalog, refreshCatalogActivity } from './catalog-loading'

const linked = 'https://www.talvena.example.com/other/api/catalog-index.json'
const serve = () => serveCatalog(makeCatalog([makeEnvelope(1)]))
const refusal = (message: string) => ({ code: 'native_operation_failed', message })
const shown = () => {
  const { catalogItems, catalogStatus } = hub.getState()
  return [catalogStatus.status, catalogStatus.url === linked, catalogItems.length]
}

beforeEach(() => {
  setLanguagePreference('fr')
  hub.setState(initialState(), true)
})
afterEach(() => vi.unstubAllGlobals())

test.each([
  ['can’t be fetched', 'Unable to fetch the Creator document: network unavailable.', ['ready', false, 1]],
  ['can’t be recorded', 'Unable to save the catalog trust state: No space left on device', ['ready', false, 1]],
  ['is refused', 'Catalog trust sequence went back from 2 to 1; the older catalog was refused.', ['fallback', true, 0]],
])('a signed index that %s leaves the catalogue as follows', async (_, message, expected) => {
  const maker = serve()
  await loadCatalog()
  maker.refusals.push(refusal(message))
  expect(await loadCatalog(linked)).toMatchObject({ status: 'fallback', technicalDetail: message })
  expect(shown()).toEqual(expected)
})

test('a refresh without a connection keeps the catalogue, and says that it failed', async () => {
  const maker = serve()
  await loadCatalog()
  maker.answer = () => new Response('', { status: 500 })
  await refreshCatalogActivity()
  const message = expect.stringMatching(/^Le catalogue est indisponible pour le moment\. Vérifiez votre connexion/)
  expect(shown()).toEqual(['ready', false, 1])
  expect(hub.getState()).toMatchObject({ operations: [{ status: 'error', message }], notice: { message } })
})

test('a refresh that can’t read what is installed says so', async () => {
  serve()
  const reason = 'Unable to read the registry: Permission denied (os error 13)'
  fakeNative({ get_installed_addons: () => Promise.reject(reason) })
  await refreshCatalogActivity()
  const notice = { message: `Le registre natif des installations n'a pas pu être chargé : ${reason}` }
  expect(hub.getState()).toMatchObject({ operations: [{ status: 'error', detail: reason }], notice })
})

test.each(['fr', 'en'] as const)('a damaged state file is named, also in the error strip (%s)', async (language) => {
  setLanguagePreference(language)
  const maker = serve()
  await loadCatalog()
  const file = '/home/me/.local/share/Talvena Hub/CreatorSecurity/catalog-state.json'
  maker.refusals.push(refusal(`Unable to read the catalog trust state "${file}": incomplete JSON at line 1 column 9`))
  await refreshCatalogActivity()
  const { notice, operations } = hub.getState()
  expect(notice?.message).toContain(file)
  expect(operations.map(operationMessage)).toEqual([notice?.message])
})

test('a full disk is not reported as a lost connection', async () => {
  serve().refusals.push(refusal('Unable to save the catalog trust state: No space left on device (os error 28)'))
  expect((await loadCatalog()).message).toMatch(/^Le disque de votre dossier personnel est plein/)
})
