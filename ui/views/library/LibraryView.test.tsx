// @vitest-environment happy-dom
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadRegistryAtStart, recordInstall } from '../../actions/install/registry'
import { type FakeNative, fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { nativeModeMarker } from '../../lib/settings'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { makeAddons, makeEntry, makeFolder, makeScan } from '../../rules/catalog/testing/addons'
import { indexRegistryEntries } from '../../rules/install/installations'
import { msfs2020, msfs2024, targetOf } from '../../rules/install/testing/folders'
import { type HubState, hub, initialState } from '../../state/hub-state'
import { QuestionDialog } from '../question/QuestionDialog'
import { LibraryView } from './LibraryView'

const target = { name: 'Community', mode: nativeModeMarker, targetToken: 'token', simulatorId: 'msfs-2024' } as const
const conflict = { packageName: 'old', label: 'Old scenery', severity: 'error', note: 'It covers the runway.' } as const
const refuse = (message: string) => () => Promise.reject(message)

let addon: CatalogAddon
let native: FakeNative

const show = (changes: Partial<HubState> = {}) => {
  hub.setState(
    {
      ...initialState(),
      catalogItems: [addon],
      detectedFolders: [msfs2024],
      selectedTargets: [target],
      registryKnown: true,
      ...changes,
    },
    true,
  )
  render(
    <>
      <LibraryView />
      <QuestionDialog />
    </>,
  )
}
const press = async (name: string | RegExp, area = document.body) =>
  userEvent.click(await within(area).findByRole('button', { name }))
const rows = () => within(screen.getByRole('list', { name: 'Add-ons installés' })).getAllByRole('listitem')
const scan = async (...folders: Parameters<typeof makeFolder>[0][]) => {
  native.answers.scan_community_folder = makeScan(...folders.map(makeFolder))
  await press('Détecter les add-ons')
  await waitFor(() => expect(hub.getState().work.size).toBe(0))
}

beforeEach(async () => {
  localStorage.clear()
  setLanguagePreference('fr')
  ;[addon] = (await makeAddons({ conflicts: [conflict] })) as [CatalogAddon]
  native = fakeNative({ get_installed_addons: [], detect_msfs_community_folders: [msfs2024] })
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

test('one add-on in two simulators has two independent rows; the sheet opens on the row’s folder', async () => {
  const older = { installationId: 'older', targetToken: 'other', simulatorId: 'msfs-2020', version: '0.9' }
  show({ installedRegistry: indexRegistryEntries([makeEntry(addon), makeEntry(addon, older)]) })
  expect(rows().map((row) => within(row).queryByText('Mettre à jour') !== null)).toEqual([false, true])
  await press('Mises à jour · 1')
  await screen.findByText('1 installation sur 2')
  await press('Voir la fiche')
  expect(hub.getState()).toMatchObject({ view: 'catalog', openedFolder: 'other' })
})

test('an installation that the catalogue does not list can be uninstalled', async () => {
  native.answers.uninstall_addon_bundle = null
  const record = makeEntry(addon, { packageProfile: 'tvpkg-2' })
  show({ catalogItems: [], installedRegistry: indexRegistryEntries([record]) })
  await press('Désinstaller')
  await press('Désinstaller', await screen.findByRole('dialog'))
  await screen.findByText('Vous n’avez pas encore installé d’add-on avec le Hub.')
  const { installationId, packageName, targetToken } = record
  expect(native.requests('uninstall_addon_bundle')).toEqual([{ installationId, packageName, targetToken }])
})

test('an uninstall that fails still says where it has set edited files aside', async () => {
  native.answers.uninstall_addon_package = () => Promise.reject(new Error('Le disque est plein.'))
  native.quarantinePaths.push('/sim/aside/pkg')
  show({ installedRegistry: indexRegistryEntries([makeEntry(addon)]) })
  await press('Désinstaller')
  await press('Désinstaller', await screen.findByRole('dialog'))
  await waitFor(() => expect(hub.getState().operations[0]?.status).toBe('error'))
  expect(hub.getState().operations[0]?.quarantinePaths).toEqual(['/sim/aside/pkg'])
})

test('a folder that belongs to another version by now stays listed when its old bundle is uninstalled', async () => {
  const updated = makeEntry(addon, { installationId: 'updated', packageName: 'updated' })
  const old = makeEntry(addon, { packageProfile: 'tvpkg-2', version: '0.9' })
  native.answers.uninstall_addon_bundle = null
  native.answers.get_installed_addons = [updated]
  show({ installedRegistry: indexRegistryEntries([old, updated]) })
  await press('Désinstaller')
  await press('Désinstaller', await screen.findByRole('dialog'))
  await waitFor(() => expect([...hub.getState().installedRegistry.keys()]).toEqual(['updated']))
})

test('a listing that waits or fails is not shown as an empty library', async () => {
  native.answers.get_installed_addons = refuse('Another operation is already running for this add-on.')
  show({ registryKnown: false })
  const load = loadRegistryAtStart()
  await screen.findByText('Recherche des add-ons installés…')
  native.answers.get_installed_addons = refuse('Permission denied')
  await act(() => load)
  expect(screen.queryByText(/pas encore installé/)).toBeNull()
  native.answers.get_installed_addons = [makeEntry(addon)]
  await press('Réessayer')
  await screen.findByText('1 installation')
})

test('a disk that is not mounted is named, and its add-ons return with it', async () => {
  // The default folder, which the simulator has left empty, is still there.
  const empty = { ...msfs2024, targetToken: 'default', source: 'known-path' }
  native.answers.detect_msfs_community_folders = [msfs2020, empty, { ...msfs2024, exists: false, targetToken: null }]
  show({ registryKnown: false })
  await act(loadRegistryAtStart)
  screen.getByText(/^Le dossier Community choisi est introuvable/)
  expect(screen.queryByText(/pas encore installé/)).toBeNull()

  native.answers.get_installed_addons = [makeEntry(addon, { targetToken: 'other', simulatorId: 'msfs-2020' })]
  await press('Réessayer')
  await screen.findByText('1 installation')
  screen.getByText(/est introuvable/)

  native.answers.detect_msfs_community_folders = [msfs2020, msfs2024]
  await press('Réessayer')
  await waitFor(() => expect(screen.queryByText(/est introuvable/)).toBeNull())
})

test.each([
  ['its disk has come back since the last detection', [msfs2020, { ...msfs2024, exists: false, targetToken: null }]],
  ['the last detection failed', null],
])('a chosen simulator is scanned when %s, not another one', async (_, detectedFolders) => {
  show({ detectedFolders })
  await scan()
  expect(native.requests('scan_community_folder')).toMatchObject([{ targetToken: target.targetToken }])
})

test('a simulator whose packages have moved has no missing disk, and is scanned where they are now', async () => {
  native.answers.detect_msfs_community_folders = [msfs2020, { ...msfs2024, targetToken: 'moved' }]
  show({ registryKnown: false })
  await act(loadRegistryAtStart)
  screen.getByText(/pas encore installé/)
  await scan()
  expect(native.requests('scan_community_folder')).toMatchObject([{ targetToken: 'moved' }])
})

test('a simulator that was removed is not missed when only another one is chosen', async () => {
  const [removed, chosen] = [msfs2020, msfs2024].map(targetOf)
  localStorage.setItem('talvena-hub-community-target', JSON.stringify(removed)) // the last install went there
  localStorage.setItem('talvena-hub-simulator-targets', JSON.stringify({ version: 1, targets: [chosen] }))
  hub.setState({ ...initialState(), catalogItems: [addon] }, true)
  render(<LibraryView />)
  await act(loadRegistryAtStart)
  screen.getByText(/pas encore installé/)
  await scan({ name: 'pkg' })
  expect(native.requests('scan_community_folder')).toMatchObject([{ targetToken: chosen?.targetToken }])
})

test('a file missing on disk makes the installation one to repair, until the folder changes', async () => {
  native.answers.get_installed_addons = [makeEntry(addon)]
  show()
  await scan({ name: 'pkg', requiredFiles: ['pkg/layout.json'], missingRequiredFiles: ['pkg/layout.json'] })
  screen.getByRole('button', { name: 'À réparer · 1' })
  screen.getByText(/Certains fichiers nécessitent une vérification/)
  act(() => recordInstall([makeEntry(addon)]))
  screen.getByRole('button', { name: 'À réparer · 0' })
})

test.each([
  [['pkg'], /n’ont pas pu être lus : pkg\./],
  [[...'abcdefg'], /n’ont pas pu être lus : a, b, c, d, e \(\+2\)\./],
])('a scan names the folders that it could not read: %s', async (unreadableFolders, text) => {
  show()
  native.answers.scan_community_folder = { ...makeScan(makeFolder({ name: 'pkg' })), unreadableFolders }
  await press('Détecter les add-ons')
  await screen.findByText(text)
})

test.each([
  ['Unable to read Community folder', 'error', 'Le scan Community n'],
  ['Operation cancelled by user.', 'cancelled', undefined],
])('a scan that ends with "%s" keeps the library, and its record ends as %s', async (failure, status, notice) => {
  show({ installedRegistry: indexRegistryEntries([makeEntry(addon)]) })
  native.answers.scan_community_folder = refuse(failure)
  await press('Détecter les add-ons')
  await waitFor(() => expect(hub.getState().operations[0]?.status).toBe(status))
  expect(hub.getState().notice?.message.slice(0, notice?.length)).toBe(notice)
  expect(rows()).toHaveLength(1)
  expect(hub.getState().work.size).toBe(0)
})

test('an adoption counts even when the rescan fails; the stale list goes', async () => {
  show()
  await scan({ name: 'pkg' })
  Object.assign(native.answers, { adopt_existing_addon: makeEntry(addon), scan_community_folder: refuse('Gone') })
  await press('Ajouter au Hub')
  await waitFor(() => expect(hub.getState().operations[0]).toMatchObject({ action: 'adopt', status: 'done' }))
  expect(rows()).toHaveLength(1)
  expect(hub.getState()).toMatchObject({
    communityScan: null,
    notice: { title: 'Pris en charge par le Hub', message: expect.stringContaining('bien pris en charge') },
  })
})

test('a folder that has gone since the scan can’t be opened, which the user is told', async () => {
  native.answers.reveal_community_folder = refuse('Package folder does not exist.')
  show()
  await scan({ name: 'renamed' })
  await press(/^Ouvrir/)
  await waitFor(() => expect(hub.getState().notice?.message).toMatch(/^Ce dossier n’est plus dans Community/))
})

test('a conflict is moved only after a yes', async () => {
  native.answers.quarantine_community_folder = { quarantinePath: '/aside/old' }
  show()
  await scan({ name: 'old' })
  await press('Mettre de côté')
  await press('Annuler')
  await waitFor(() => expect(hub.getState().work.size).toBe(0))
  expect(native.requests('quarantine_community_folder')).toEqual([])

  native.answers.scan_community_folder = makeScan()
  await press('Mettre de côté')
  await press('Mettre de côté', screen.getByRole('dialog'))
  await waitFor(() => expect(hub.getState().operations[0]).toMatchObject({ status: 'done', detail: '/aside/old' }))
  expect(native.requests('quarantine_community_folder')).toEqual([{ packageName: 'old', targetToken: 'token' }])
  expect(screen.queryByText('Old scenery')).toBeNull()
})
