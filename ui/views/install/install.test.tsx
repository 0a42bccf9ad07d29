// @vitest-environment happy-dom
// The install actions with their dialogs, over a native side whose installs end when the test says so.
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { catalogGeneration } from '../../actions/catalog/catalog-loading'
import { runBatchInstall } from '../../actions/install/batch'
import { waitForEarlierOperations } from '../../actions/install/earlier-operations'
import { maintainInstallation, runInstallAction, runPlannedInstall } from '../../actions/install/install'
import { cancelOperation, receiveProgress, togglePause } from '../../actions/install/operations'
import { reloadRegistry } from '../../actions/install/registry'
import { chooseSimulators } from '../../actions/install/simulator-choice'
import { saveTargetChoice } from '../../actions/install/targets'
import { uninstallInstallation } from '../../actions/install/uninstall'
import { runPendingInstallRequest } from '../../actions/links/pending-request'
import type { InstallStage, NativeRegistryEntry } from '../../bridge/records'
import { fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { type CatalogAddon, notInstallable } from '../../rules/catalog/addon'
import { hydrateCatalogAddon } from '../../rules/catalog/hydrate'
import { makeAddons, makeCards, makeEntry } from '../../rules/catalog/testing/addons'
import { contracts } from '../../rules/catalog/testing/documents'
import { downloadPlans } from '../../rules/install/download-plan'
import { indexRegistryEntries } from '../../rules/install/installations'
import { shownOperations } from '../../rules/install/operation-record'
import { allFolders, msfs2020, msfs2024, signedFor, targetOf } from '../../rules/install/testing/folders'
import { queueReasonFromError } from '../../rules/install-list/list-state'
import { mayStart, refuseHubFileChange } from '../../state/busy'
import { hub, initialState, type PendingInstallRequest } from '../../state/hub-state'
import { maintenanceRefusal } from '../../state/install-plan'
import { isDiskMissing } from '../../state/library'
import { navigateTo } from '../../state/navigation'
import { AddonActions } from '../catalog/AddonActions'
import { PendingInstallPanel } from '../links/PendingInstallPanel'
import { QuestionDialog } from '../question/QuestionDialog'
import { DownloadPlanPanel } from './DownloadPlanPanel'
import { PendingTransfersPanel } from './PendingTransfersPanel'
import { TargetChoiceDialog } from './TargetChoiceDialog'

type Request = { operationId: string; addonId: string; targetToken: string; targetSimulatorId: string }
type Install = Request & {
  report: (stage: InstallStage) => void
  succeed: (answer?: unknown) => void
  fail: (message: string) => void
}

const state = hub.getState

const setUp = (addons: CatalogAddon[], entries: NativeRegistryEntry[] = []) => {
  const started: Install[] = []
  const install = (request: Request) =>
    new Promise((resolve, fail) => {
      const { operationId, addonId, targetToken, targetSimulatorId: simulatorId } = request
      const entry = makeEntry(addons.find(({ id }) => id === addonId) as CatalogAddon, { targetToken, simulatorId })
      const report = (stage: InstallStage) =>
        receiveProgress({ operationId, packageName: '', stage, progress: 1, message: stage })
      started.push({ ...request, report, succeed: (answer = entry) => resolve(answer), fail })
    })
  const native = fakeNative({
    detect_msfs_community_folders: allFolders,
    get_installed_addons: entries,
    get_download_cache_status: {},
    install_addon_package: install,
    install_addon_bundle: install,
    uninstall_addon_bundle: null,
    cancel_install_operation: null,
    set_download_paused: (request: object) => request,
  })
  hub.setState({ catalogItems: addons, installedRegistry: indexRegistryEntries(entries) })
  render(
    <>
      <PendingTransfersPanel />
      <TargetChoiceDialog />
      <QuestionDialog />
    </>,
  )
  const nextInstall = () => vi.waitUntil(() => started.shift(), 10_000)
  return { native, nextInstall, addon: addons[0] as CatalogAddon }
}

const press = async (name: string | RegExp, role = 'button') => userEvent.click(await screen.findByRole(role, { name }))
const recordOf = ({ operationId }: Install) => state().operations.find(({ id }) => id === operationId)
const batchRecord = () => state().operations.find(({ addonId }) => addonId === 'queue')

beforeEach(() => {
  localStorage.clear()
  setLanguagePreference('fr')
  hub.setState(initialState(), true)
})
afterEach(cleanup)

describe('choosing simulators', () => {
  test('the choice is stored and preselected the next time', async () => {
    setUp([])
    const chosen = chooseSimulators()
    await press(/2020/, 'checkbox')
    await press(/Dossier du simulateur : \/sim\/2024/, 'checkbox')
    await press('Enregistrer')
    expect(await chosen).toEqual(targetOf(msfs2020))
    expect(initialState()).toMatchObject({ selectedTargets: [targetOf(msfs2020)] })

    chooseSimulators()
    await screen.findByRole('checkbox', { name: /2020/, checked: true })
    expect(await chooseSimulators()).toBeUndefined()
  })

  test('a failed detection can be tried again, and cancelling stores nothing', async () => {
    const { native } = setUp([])
    native.answers.detect_msfs_community_folders = () => Promise.reject('Broken.')
    const chosen = chooseSimulators()
    await screen.findByRole('alert')
    native.answers.detect_msfs_community_folders = [msfs2020]
    await press('Relancer la détection')
    await screen.findByText('Un seul simulateur a été détecté sur ce PC.')
    await press('Annuler')
    expect([await chosen, state().selectedTargets, state().work.size]).toEqual([undefined, null, 0])
  })

  test('no disk is missing when the simulator was set up, or the disk connected, after the Hub had started', async () => {
    const { native } = setUp([])
    native.answers.detect_msfs_community_folders = []
    await reloadRegistry()
    native.answers.detect_msfs_community_folders = allFolders
    const choice = chooseSimulators()
    await press('Enregistrer')
    await choice
    await vi.waitFor(() => expect(isDiskMissing(state())).toBe(false))
  })
})

describe('a batch', () => {
  test('needs no dialog for the only possible destination, and a second click starts nothing', async () => {
    const { addon, native, nextInstall } = setUp(await makeCards({}))
    hub.setState({ installSelection: [addon.id, 'another'] })
    const batches = [1, 2].map(() => runBatchInstall({ addons: [addon], label: '' }))
    const install = await nextInstall()
    expect(refuseHubFileChange()).toBe(true)
    install.succeed()
    await Promise.all(batches)
    expect(native.requests('install_addon_package')).toMatchObject([
      { targetToken: 'token', catalogTrustId: expect.any(String) },
    ])
    expect(native.requests('sync_hub_installations')).toEqual([{ reason: 'install' }])
    expect(recordOf(install)).toMatchObject({ status: 'done', message: 'Installé', simulatorLabel: 'MSFS 2024' })
    expect(state()).toMatchObject({
      view: 'downloads',
      installSelection: ['another'],
    })
    expect([state().installedRegistry.size, refuseHubFileChange()]).toEqual([1, false])
  })

  test('makes its simulators the choice of a user who has never chosen any', async () => {
    const { addon, nextInstall } = setUp(await makeCards(signedFor(msfs2020, msfs2024)))
    const batch = runBatchInstall({ addons: [addon], label: '' })
    await press(/Simulator 2020/, 'checkbox')
    await press(/^Installer dans 2 simulateurs/)
    ;(await nextInstall()).succeed()
    ;(await nextInstall()).succeed()
    await batch
    const selectedTargets = [msfs2020, msfs2024].map(targetOf)
    expect([state(), initialState()]).toMatchObject([{ selectedTargets }, { selectedTargets }])
  })

  test('asks before it puts one add-on into two simulators', async () => {
    const { addon, native, nextInstall } = setUp(await makeCards(signedFor(msfs2020, msfs2024)))
    saveTargetChoice([msfs2020, msfs2024].map(targetOf))
    const batch = runBatchInstall({ addons: [addon], label: '' })
    await screen.findByRole('button', { name: 'Installer dans 2 simulateurs — Add-on 1' })
    await press('MSFS 2024', 'checkbox')
    await press('Installer — Add-on 1')
    const install = await nextInstall()
    install.succeed()
    await batch
    expect(native.requests('install_addon_package')).toMatchObject([{ targetSimulatorId: 'msfs-2020' }])
  })

  test('that cannot start says why, and where to put it right', async () => {
    const { addon } = setUp(await makeCards({}))
    saveTargetChoice([targetOf(msfs2020)])
    await runBatchInstall({ addons: [addon], label: '' })
    expect(state().notice).toEqual({
      message: expect.stringContaining('Sélectionnez MSFS 2024'),
      section: 'installations',
    })
    expect(state().operations).toMatchObject([
      { status: 'error', message: expect.stringMatching(/^Installation bloquée/) },
    ])
  })

  test('says when it leaves an add-on out that the chosen simulators cannot take', async () => {
    const addons = await makeCards({}, signedFor(msfs2020))
    const { nextInstall } = setUp(addons)
    saveTargetChoice([targetOf(msfs2024)])
    const batch = runBatchInstall({ addons, label: 'File' })
    const install = await nextInstall()
    expect(shownOperations(state().operations)).toHaveLength(1)
    install.succeed()
    await batch
    expect(shownOperations(state().operations).map(({ message }) => message)).toEqual([
      'Installé',
      '1 installation(s) terminée(s). 1 add-on reste dans votre sélection.',
    ])
  })

  test('leaves the drawer closed when the user looks at another view meanwhile', async () => {
    const addons = await makeCards({}, {})
    const { nextInstall } = setUp(addons)
    const batch = runBatchInstall({ addons, label: '' })
    const first = await nextInstall()
    navigateTo('library')
    first.succeed()
    const second = await nextInstall()
    expect(state().drawerOpen).toBe(false)
    second.succeed()
    await batch
  })

  test('stops when one install is cancelled; an early cancellation is sent again', async () => {
    const addons = await makeCards({}, {}, {})
    const { native, nextInstall } = setUp(addons)
    const batch = runBatchInstall({ addons, label: '' })
    const first = await nextInstall()
    first.succeed()
    const second = await nextInstall()
    await cancelOperation({ id: second.operationId })
    expect(state().downloadQueue.pending).toEqual([])
    second.report('prepare')
    second.report('download')
    second.fail('Operation cancelled by user.')
    await batch
    expect(native.requests('cancel_install_operation')).toHaveLength(2)
    expect(native.requests('install_addon_package')).toHaveLength(2)
    expect(batchRecord()).toMatchObject({ status: 'cancelled', message: expect.stringMatching(/^1 installation/) })
    expect(state()).toMatchObject({ notice: null, pendingTransfers: [], stopRequested: false })
  })

  test.each([
    'Unable to write sound/caution_cancel.wav: No space left on device',
    'Operation cancelled by user. Bundle rollback also failed: Permission denied',
  ])('does not take the failure "%s" for a cancellation', async (message) => {
    const addons = await makeCards({}, {})
    const { nextInstall } = setUp(addons)
    const batch = runBatchInstall({ addons, label: '' })
    const first = await nextInstall()
    first.fail(message)
    await waitFor(() => expect(recordOf(first)).toMatchObject({ status: 'error', detail: message }))
    const second = await nextInstall()
    second.succeed()
    await batch
    expect(state().notice?.message).toBe(message)
  })

  test('says so when the publications show that everything is installed already', async () => {
    const cards = await makeCards({})
    const { addon } = setUp(cards, [makeEntry(await hydrateCatalogAddon(cards[0] as CatalogAddon))])
    await runBatchInstall({ addons: [addon], label: '' })
    expect(shownOperations(state().operations)).toMatchObject([
      { status: 'done', message: expect.stringMatching(/^Déjà installé/), simulatorLabel: 'MSFS 2024' },
    ])
  })
})

describe('a download', () => {
  const download = async () => {
    const { addon, ...rest } = setUp(await makeCards({}))
    const result = runInstallAction({ addon, action: 'install', target: targetOf(msfs2024) })
    const install = await rest.nextInstall()
    install.report('download')
    return { ...rest, install, result }
  }

  test('that fails is offered again, also after a restart, until an attempt gets past it', async () => {
    const { install, result, nextInstall } = await download()
    expect(initialState().pendingTransfers).toHaveLength(1)
    expect(screen.queryByText('Téléchargements à reprendre')).toBeNull()
    install.fail('Connection reset.')
    await result
    await press('Reprendre')
    const again = await nextInstall()
    expect(again.targetToken).toBe('token')
    again.report('verify')
    expect(initialState().pendingTransfers).toEqual([])
    again.succeed()
    await waitFor(() => expect(state().work.size).toBe(0))
  })

  test('for a repair is resumed as a repair, although the add-on is installed', async () => {
    const addons = await makeAddons({})
    const entry = makeEntry(addons[0] as CatalogAddon, { installedAt: '2020-01-01T10:00:00Z' })
    const { addon, nextInstall } = setUp(addons, [entry])
    maintainInstallation(addon, entry, 'repair')
    const install = await nextInstall()
    install.report('download')
    install.fail('Connection reset.')
    await waitFor(() => expect(state().work.size).toBe(0))
    await press('Reprendre')
    const again = await nextInstall()
    again.succeed()
    await waitFor(() => expect(recordOf(again)?.message).toBe('Réparation terminée'))
    expect(state().pendingTransfers).toEqual([])
  })

  test('pauses and resumes; a cancellation that cannot be sent can be tried again', async () => {
    const { install, native } = await download()
    const record = { id: install.operationId }
    await Promise.all([togglePause(record), togglePause(record)])
    expect(recordOf(install)).toMatchObject({ paused: true, pausePending: false })
    await togglePause(record)
    expect(native.requests('set_download_paused')).toMatchObject([{ paused: true }, { paused: false }])

    delete native.answers.cancel_install_operation
    await cancelOperation(record)
    expect(recordOf(install)).toMatchObject({ canCancel: true, cancelRequested: false, message: 'download' })
    expect(state().notice?.message).toContain('L’annulation n’a pas pu être envoyée')
  })
})

test('after a crash of the page, an install that still runs is listed, and nothing else starts until it has ended', async () => {
  const { addon, native } = setUp(await makeCards({}))
  const id = `install-${addon.id}-1790000000000-${crypto.randomUUID()}`
  native.answers['shell:ready'] = [id]
  const ended = waitForEarlierOperations([id])
  expect([mayStart('install'), mayStart('listRun'), mayStart('resume')]).toEqual([false, false, false])
  expect(state().operations).toMatchObject([{ id, addonName: addon.name, status: 'running', canCancel: true }])
  receiveProgress({ operationId: id, packageName: '', stage: 'done', progress: 100, message: '' })
  native.answers['shell:ready'] = ['install_addon_package']
  native.answers.get_installed_addons = [makeEntry(addon)]
  await ended
  expect(state()).toMatchObject({ operations: [{ status: 'done', message: 'Installé' }], work: new Set() })
  expect([...state().installedRegistry.values()]).toMatchObject([{ addonId: addon.id }])
})

test('what an install has left behind is told under the word that it succeeded', async () => {
  const { addon, nextInstall } = setUp(await makeCards({}))
  const result = runInstallAction({ addon, action: 'install', target: targetOf(msfs2024) })
  const install = await nextInstall()
  install.succeed(makeEntry(addon, { remainingFolders: ['Community/bay-signature'] }))
  expect(await result).toEqual({ ok: true })
  expect(state().notice).toEqual({
    title: 'Installé',
    message: expect.stringContaining('dans Community/bay-signature'),
  })
})

test('nothing is installed into a folder that is no longer detected', async () => {
  const { addon, native } = setUp(await makeCards({}))
  native.answers.detect_msfs_community_folders = [msfs2020]
  expect(await runInstallAction({ addon, action: 'install', target: targetOf(msfs2024) })).toMatchObject({ ok: false })
  expect(state().notice?.message).toContain('n’est plus accessible')
})

test('a conflict found before the install has its own reason code in the install list', async () => {
  const conflict = { packageName: 'old', label: 'Old', severity: 'error', note: '' } as const
  const [addon, other] = (await makeCards({ conflicts: [conflict] }, {})) as [CatalogAddon, CatalogAddon]
  setUp([addon, other], [makeEntry(other, { packageName: 'old' })])
  hub.setState({ work: new Set(['run']) })
  const { failure } = await runPlannedInstall({ addon, action: 'install', target: targetOf(msfs2024) })
  expect(queueReasonFromError(failure)).toBe('conflict_detected')
})

test.each([
  ['0.9', 1, undefined],
  ['1.0.0', 0, expect.stringContaining('L’état local a changé')],
])(
  'a link’s update of version %s starts %i install, also while the catalogue is loaded again',
  async (version, installs, message) => {
    const [card] = await makeCards({})
    const { native, addon, nextInstall } = setUp([card as CatalogAddon], [makeEntry(card as CatalogAddon, { version })])
    const pendingRequest = { action: 'update', addonId: addon.id, rawUrl: '' } as PendingInstallRequest
    hub.setState({ pendingRequest })
    const confirmed = runPendingInstallRequest(pendingRequest)
    catalogGeneration.next()
    await confirmed
    expect(state().notice?.message).toEqual(message)
    if (installs) (await nextInstall()).succeed()
    await waitFor(() => expect(state().work.size).toBe(0))
    expect(native.requests('install_addon_package')).toHaveLength(installs)
  },
)

test('a link’s question names the simulator that the add-on goes into', async () => {
  const { addon, nextInstall } = setUp(await makeCards(signedFor(msfs2020, msfs2024)))
  await reloadRegistry()
  saveTargetChoice([targetOf(msfs2020)])
  const ask = (targetToken?: string) =>
    hub.setState({ pendingRequest: { action: 'install', addonId: addon.id, rawUrl: '', targetToken } })
  ask()
  render(<PendingInstallPanel addon={addon} />)
  screen.getByText('MSFS 2020')
  act(() => hub.setState({ detectedFolders: [msfs2024] })) // the disk of the other is missing
  screen.getByText('MSFS 2020')
  act(() => ask('token'))
  screen.getByText('MSFS 2024')
  await press('Confirmer l’installation')
  const install = await nextInstall()
  expect(install.targetSimulatorId).toBe('msfs-2024')
  install.succeed()
  await waitFor(() => expect(state().work.size).toBe(0))
})

describe('a bundle', () => {
  const installed = async (version: string) => {
    const addons = await makeAddons(contracts['tvpkg-2'])
    const entries = ['pkg', 'retired'].map((packageName) =>
      makeEntry(addons[0] as CatalogAddon, { installationId: packageName, packageName, version }),
    )
    return { ...setUp(addons, entries), entry: entries[0] as NativeRegistryEntry }
  }

  test('loses the packages that its update retires', async () => {
    const { addon, entry, nextInstall } = await installed('0.9')
    expect(maintenanceRefusal(state(), addon, entry)).toBeUndefined()
    maintainInstallation(addon, entry, 'update')
    const install = await nextInstall()
    install.succeed([{ ...entry, version: addon.version }])
    await waitFor(() => expect(recordOf(install)?.message).toBe('Mise à jour terminée'))
    expect([...state().installedRegistry.keys()]).toEqual(['pkg'])
  })

  test('is uninstalled whole, and only after a confirmation of what is still there', async () => {
    const { addon, entry, native } = await installed('1.0.0')
    const uninstall = async (button: string, meanwhile = () => {}) => {
      const ended = uninstallInstallation(addon, entry)
      await within(await screen.findByRole('dialog')).findByText('/sim/2024/Community')
      meanwhile()
      await press(button)
      await ended
    }
    const registry = state().installedRegistry
    await uninstall('Annuler')
    await uninstall('Désinstaller', () =>
      hub.setState({ installedRegistry: indexRegistryEntries([{ ...entry, version: '2' }]) }),
    )
    expect(state().notice?.message).toContain('a changé pendant la confirmation')
    expect(native.requests('uninstall_addon_bundle')).toEqual([])

    hub.setState({ installedRegistry: registry })
    native.answers.get_installed_addons = []
    await uninstall('Désinstaller')
    expect(native.requests('uninstall_addon_bundle')).toEqual([
      { installationId: 'pkg', packageName: 'pkg', targetToken: 'token' },
    ])
    expect(state().installedRegistry.size).toBe(0)
  })

  test('being swapped does not empty the library', async () => {
    const { entry, native } = await installed('1.0.0')
    native.answers.get_installed_addons = () => {
      expect(state().installedRegistry.size).toBe(2)
      native.answers.get_installed_addons = [entry]
      throw 'Another operation is already running for this package and target.'
    }
    await reloadRegistry()
    expect(state().installedRegistry.size).toBe(1)
  })
})

test('the true reason stands beside a disabled install button', async () => {
  const [card] = (await makeCards({})) as [CatalogAddon]
  render(
    <AddonActions addon={{ ...card, catalogEntry: undefined, hub: notInstallable('minimum-hub-version', '2.0') }} />,
  )
  expect(screen.getByRole('button', { name: 'Installer' }).getAttribute('aria-disabled')).toBe('true')
  expect(screen.getByRole('status').textContent).toBe('Mettez à jour le Hub pour installer cet add-on.')
  expect(screen.queryByText(/Choisissez vos simulateurs/)).toBeNull()
})

test('Korva saves a valid number of simultaneous downloads', async () => {
  hub.setState({
    hubAccount: { status: 'connected', message: '', downloadPolicyEnabled: true, downloadPolicy: downloadPlans.korva },
  })
  render(<DownloadPlanPanel />)
  const field = screen.getByRole('spinbutton')
  await userEvent.clear(field)
  await userEvent.type(field, '0{Enter}')
  expect([screen.getByRole('alert').textContent, state().concurrencyPreference]).toEqual([
    expect.stringContaining('nombre entier'),
    3,
  ])
  await userEvent.clear(field)
  await userEvent.type(field, '10{Enter}')
  expect([state().concurrencyPreference, initialState().concurrencyPreference]).toEqual([10, 10])
})
