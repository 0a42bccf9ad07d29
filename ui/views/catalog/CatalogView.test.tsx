// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadCatalog } from '../../actions/catalog/catalog-loading'
import { verifyAddon } from '../../actions/catalog/selection'
import { processDeepLink } from '../../actions/links/process-link'
import type { NativeRegistryEntry } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import { nativeModeMarker } from '../../lib/settings'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { noCatalogFilters } from '../../rules/catalog/filter'
import { makeAddons, makeCards, makeEntry } from '../../rules/catalog/testing/addons'
import { indexRegistryEntries } from '../../rules/install/installations'
import { allFolders, msfs2020, msfs2024, signedFor } from '../../rules/install/testing/folders'
import { hub, initialState } from '../../state/hub-state'
import { CatalogView } from './CatalogView'

const target = { name: 'Community', mode: nativeModeMarker, targetToken: 'token', simulatorId: 'msfs-2024' } as const
const show = (addons: CatalogAddon[], changes = {}) => {
  hub.setState({ ...initialState(), catalogItems: addons, ...changes }, true)
  render(<CatalogView />)
}
const sheet = () => within(screen.getByRole('article'))

beforeEach(() => setLanguagePreference('fr'))
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

test('an add-on chosen elsewhere brings its page; a search leads back to the first', async () => {
  const addons = await makeAddons(...Array(25).fill({}))
  show(addons)
  expect(screen.getByText('1–24 sur 25')).toBeTruthy()
  act(() => hub.setState({ selectedAddonId: addons[24]?.id }))
  expect(screen.getByText('25–25 sur 25')).toBeTruthy()
  expect(sheet().getByRole('heading', { name: 'Add-on 25' })).toBeTruthy()
  await userEvent.type(screen.getByRole('searchbox'), 'add')
  expect(screen.getByText('1–24 sur 25')).toBeTruthy()
})

test('an add-on that a link opens during a search brings its page', async () => {
  const addons = await makeAddons(...Array(25).fill({}))
  show(addons, { catalogFilters: { ...noCatalogFilters, query: '§' } })
  await act(() => processDeepLink(`talvena-hub://open/${addons[24]?.id}`))
  expect(screen.getByText('25–25 sur 25')).toBeTruthy()
})

test('the list follows each key, and the sheet once typing pauses', async () => {
  show(await makeAddons(...Array(30).fill({})))
  const cards = () => within(screen.getByRole('list')).queryAllByRole('listitem')
  const search = screen.getByRole('searchbox')
  await userEvent.type(search, '§')
  await waitFor(() => expect(cards()).toHaveLength(0))
  expect(sheet().getByRole('heading', { name: 'Add-on 1' })).toBeTruthy()
  await screen.findByText('Sélectionnez un add-on pour voir sa fiche et son installation.')
  await userEvent.type(search, '{Backspace}')
  await waitFor(() => expect(cards()).toHaveLength(24))
  expect(search).toHaveProperty('value', '')
})

test('the sheet offers what the installation needs', async () => {
  const [addon] = (await makeAddons(signedFor(msfs2020, msfs2024))) as [CatalogAddon]
  const registry = (...all: Partial<NativeRegistryEntry>[]) => ({
    installedRegistry: indexRegistryEntries(all.map((changes) => makeEntry(addon, changes))),
  })
  show([addon], { ...registry({}), detectedFolders: allFolders, debugMode: true })
  expect(sheet().queryByText(/ancienne sélection/)).toBeNull()
  const actions = () =>
    sheet()
      .getAllByRole('button')
      .map(({ textContent }) => textContent)
  expect(actions()).toEqual(expect.arrayContaining(['Voir l’installation', 'Installer sur un autre simulateur']))
  const { simulatorId, targetToken } = msfs2020
  act(() => hub.setState(registry({}, { simulatorId, targetToken })))
  expect(actions()).not.toContain('Installer sur un autre simulateur')
  act(() => hub.setState(registry({ version: '0.9' })))
  expect(actions()).toEqual(expect.arrayContaining(['Mettre à jour', 'Voir l’installation']))
  act(() => hub.setState(registry({ managedFiles: [] })))
  expect(actions()).toContain('Réparer')
  act(() => hub.setState({ selectedTargets: [] }))
  expect(actions()).toContain('Installer')
})

test('the sheet explains the state of an installation in the other folder of MSFS 2024', async () => {
  const [addon] = (await makeAddons({})) as [CatalogAddon]
  show([addon], {
    selectedTargets: [{ ...target, targetToken: 'other', logicalTarget: 'msfs-2024-community2024' }],
    installedRegistry: indexRegistryEntries([makeEntry(addon, { managedFiles: [] })]),
  })
  expect(sheet().getByRole('button', { name: 'Réparer' })).toBeTruthy()
  expect(sheet().getByText('Réparation nécessaire')).toBeTruthy()
})

test('a picture that could not be had is tried again with the next catalogue', async () => {
  show(await makeAddons({}))
  const pictures = () => screen.queryAllByAltText('A runway').length
  const shown = pictures()
  for (const picture of screen.getAllByAltText('A runway')) fireEvent.error(picture)
  expect(pictures()).toBe(0)
  act(() => hub.setState(({ catalogItems }) => ({ catalogItems: catalogItems.map((addon) => ({ ...addon })) })))
  await waitFor(() => expect(pictures()).toBe(shown))
})

test('a reload leaves the open sheet as it is while its publication is verified again', async () => {
  show(await makeAddons({}))
  const before = screen.getByRole('article').innerHTML
  const catalogItems = await makeCards({})
  act(() => hub.setState({ catalogItems }))
  expect(screen.getByRole('article').innerHTML).toBe(before)
  await waitFor(() => expect(hub.getState().catalogItems[0]?.catalogEntry?.hydrated).toBe(true))
})

test('a slow verification does not replace a newer catalogue with its own', async () => {
  const [card] = (await makeCards({})) as [CatalogAddon]
  const older = await fetch('')
  let answerLate = (_: Response) => {}
  vi.stubGlobal('fetch', () => new Promise((resolve) => (answerLate = resolve)))
  const nativeOfOlder = window.hubCall
  const verified = verifyAddon(card, { forceRefresh: true, isCurrent: () => true })
  await makeCards({}, {})
  await loadCatalog()
  vi.stubGlobal('hubCall', nativeOfOlder)
  answerLate(older)
  await verified
  expect(hub.getState().catalogItems).toHaveLength(2)
})
