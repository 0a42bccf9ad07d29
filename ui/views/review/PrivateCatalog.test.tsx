// @vitest-environment happy-dom
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openCandidate, refreshReviewerChannel, watchReviewerChannel } from '../../actions/review/channel'
import { managePrivateInstallation } from '../../actions/review/private-installation'
import type { HubReviewCandidate, NativeRegistryEntry } from '../../bridge/records'
import { type FakeNative, fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { nativeModeMarker } from '../../lib/settings'
import { makeScan } from '../../rules/catalog/testing/addons'
import { msfs2020, msfs2024, targetOf } from '../../rules/install/testing/folders'
import { hub, initialState } from '../../state/hub-state'
import { canViewPrivateChannel } from '../../state/review'
import { QuestionDialog } from '../question/QuestionDialog'
import PrivateCatalog from './PrivateCatalog'

const candidateId = '1b4e28ba-2fa1-41d2-883f-0016d3cca427'
const candidate = {
  candidateId,
  revisionId: 'first',
  addon: { id: 'fjord', versionId: 'fjord-2', title: 'Fjord', version: '2.0.0' },
  package: { sha256: 'ab', byteSize: 1000 },
  testStatus: 'not-tested',
} as HubReviewCandidate
const entry = {
  installationId: 'installation',
  catalogId: `review-candidate:${candidateId}`,
  addonId: 'fjord',
  packageName: 'fjord',
  managedFiles: ['fjord/manifest.json', 'fjord/layout.json'],
  creatorAddonVersionId: 'fjord-2',
  version: '2.0.0',
  sourceChecksum: 'sha256-ab',
  mode: nativeModeMarker,
  simulatorId: 'msfs-2024',
  targetName: 'Community',
  targetToken: msfs2024.targetToken,
} as NativeRegistryEntry
const underTest = {
  candidateId,
  message: '',
  targetSimulatorId: 'msfs-2024',
  status: 'installed-for-test',
  lifecycleChecks: [],
}

let native: FakeNative
let stopWatching: () => void
const choose = async (name: string) => userEvent.click((await screen.findAllByRole('button', { name })).at(-1)!)
const confirm = async (name: string) => {
  await choose(name)
  await screen.findByRole('dialog')
  await choose(name)
}
const offer = (...candidates: HubReviewCandidate[]) => {
  native.answers.get_hub_reviewer_candidates = { status: 'available', message: '', candidates }
  return act(refreshReviewerChannel)
}
const idle = () => waitFor(() => expect(hub.getState().work.size).toBe(0))

beforeEach(async () => {
  setLanguagePreference('fr')
  native = fakeNative({
    get_installed_addons: [entry],
    get_reviewer_candidate_resume_state: underTest,
    test_reviewer_candidate: underTest,
  })
  const hubAccount = { status: 'connected', message: '' } as const
  const installedRegistry = new Map([['installation', entry]])
  hub.setState({ ...initialState(), hubAccount, installedRegistry, testTarget: targetOf(msfs2024) }, true)
  stopWatching = watchReviewerChannel()
  await offer(candidate)
  openCandidate(candidateId)
  render(
    <>
      <PrivateCatalog />
      <QuestionDialog />
    </>,
  )
  await screen.findByRole('button', { name: 'Réparer' })
})
afterEach(() => {
  cleanup()
  stopWatching()
})

test('a finalisation that restored the folder before it failed no longer shows the version as installed', async () => {
  await choose('Réparer')
  await idle()
  fakeNative({
    get_installed_addons: [],
    get_reviewer_candidate_resume_state: null,
    test_reviewer_candidate: () => Promise.reject(new Error('The answer was lost.')),
  })
  await confirm('Finaliser après mon essai')
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Réparer' })).toBeNull())
  expect(screen.queryByText(/reste installé|Vous pouvez réessayer/)).toBeNull()
})

test.each([
  ['Operation cancelled by user.', 'cancelled', 'Opération annulée.'],
  ['Unable to write caution_cancel.wav', 'error', 'L’opération n’a pas pu être terminée.'],
  ['Ce compte ne dispose pas du rôle de test Creator.', 'error', 'Ce compte ne dispose pas du rôle de test Creator.'],
  [
    'Ce compte ne dispose pas du rôle de test Creator.',
    'error',
    'This account does not have the role of a Creator tester.',
  ],
])('the failure %j ends the record as %s, with its reason: %s', async (message, status, shown) => {
  if (shown.startsWith('This')) setLanguagePreference('en')
  fakeNative({ test_reviewer_candidate: () => Promise.reject(new Error(message)) })
  await choose('Réparer')
  await idle()
  expect(hub.getState().operations[0]).toMatchObject({ status, message: shown })
})

test('a finalisation that ends the test says so beside its reason', async () => {
  const message = 'Le test local a été abandonné et Community a été restauré.'
  const failure = 'Insufficient disk space for safe staging and rollback.'
  fakeNative({
    get_installed_addons: [],
    get_reviewer_candidate_resume_state: null,
    test_reviewer_candidate: { candidateId, status: 'abandoned', message, lifecycleChecks: [], failure },
  })
  await confirm('Finaliser après mon essai')
  await idle()
  expect(hub.getState().operations[0]).toMatchObject({ status: 'error', detail: failure })
  expect(hub.getState().notice).toMatchObject({ title: message, message: failure })
})

test('the folder of a test is no choice of simulators for installs', async () => {
  await choose('Réparer')
  await idle()
  expect(initialState()).toMatchObject({ testTarget: targetOf(msfs2024), selectedTargets: null })
})

test('a refresh during an outage keeps the candidates, and one without the right drops them', async () => {
  const refreshWith = (status: string) => {
    native.answers.get_hub_reviewer_candidates = { status, message: '', candidates: [] }
    return act(refreshReviewerChannel)
  }
  await refreshWith('offline')
  native.answers.get_hub_reviewer_candidates = () => Promise.reject(new Error('HTTP 503'))
  await choose('Actualiser')
  await waitFor(() => expect(hub.getState().notice?.message).toMatch(/^Le canal privé .* n’a pas pu être chargé/))
  expect(screen.queryByRole('button', { name: 'Réparer' })).not.toBeNull()
  expect(hub.getState().view).toBe('review')
  await refreshWith('forbidden')
  expect(hub.getState().view).toBe('catalog')
})

test('a channel that the start could not load is tried again when the catalogue is back', async () => {
  hub.setState({ reviewChannel: null })
  const available = native.answers.get_hub_reviewer_candidates
  native.answers.get_hub_reviewer_candidates = { status: 'offline', message: '', candidates: [] }
  await act(refreshReviewerChannel)
  native.answers.get_hub_reviewer_candidates = available
  act(() => hub.setState(({ catalogStatus }) => ({ catalogStatus: { ...catalogStatus, status: 'ready' } })))
  await waitFor(() => expect(canViewPrivateChannel(hub.getState())).toBe(true))
})

test('a test that waits for something shows that in place of an install', async () => {
  const waitWith = async (status: string, message: string) => {
    native.answers.get_installed_addons = []
    native.answers.get_reviewer_candidate_resume_state = { ...underTest, status, message }
    await offer(candidate)
  }
  await waitWith('receipt-pending', '')
  await screen.findByText('Le test est terminé, mais Talvena n’a pas encore reçu sa validation.')
  await waitWith('recovery-pending', '')
  await screen.findByText(/^Restauration interrompue. Si elle ne reprend pas, choisissez/)
  await waitWith('recovery-pending', 'Close Microsoft Flight Simulator before the Hub changes the Community folder.')
  await screen.findByText('Restauration interrompue. Fermez Microsoft Flight Simulator, puis réessayez.')
  expect(screen.queryByRole('button', { name: /^(Installer|Gérer|Vérifier)/ })).toBeNull()
  native.answers.abandon_reviewer_candidate = () => Promise.reject(new Error('The disk is full.'))
  await confirm('Abandonner et restaurer l’état précédent')
  await idle()
  expect(screen.queryByText(/Vous pouvez réessayer l’installation/)).toBeNull()

  native.answers.get_reviewer_candidate_resume_state = null // the native side has recovered it
  await screen.findByRole('button', { name: 'Réessayer l’installation' }, { timeout: 5000 })
  expect(hub.getState().installedRegistry.size).toBe(0)
})

test('nothing is sent for a revision that changed while the confirmation was open', async () => {
  await choose('Finaliser après mon essai')
  await screen.findByRole('dialog')
  await offer({ ...candidate, revisionId: 'second' })
  await choose('Finaliser après mon essai')
  await idle()
  expect(hub.getState().notice?.message).toMatch(/^L’accès à cette version privée a changé/)
  expect(native.commands()).not.toContain('test_reviewer_candidate')
})

test('a test on the other simulator is managed by selecting its target', async () => {
  act(() => hub.setState({ testTarget: targetOf(msfs2020) }))
  await choose('Gérer l’installation')
  await screen.findByRole('button', { name: 'Réparer' })
  expect(hub.getState().testTarget?.targetToken).toBe(entry.targetToken)
})

test('a failed abandon is not offered again as an uninstall', async () => {
  fakeNative({ abandon_reviewer_candidate: () => Promise.reject(new Error('The disk is full.')) })
  await confirm('Abandonner et restaurer l’état précédent')
  await idle()
  expect(hub.getState().operations[0]?.status).toBe('error')
  expect(await screen.findByRole('button', { name: 'Désinstaller' })).toBeTruthy()
})

test.each([
  ['its candidate was withdrawn', 'available'],
  ['the account is no reviewer any more', 'forbidden'],
])('a test can be abandoned when %s', async (_, status) => {
  fakeNative({ abandon_reviewer_candidate: { ...underTest, status: 'abandoned' }, get_installed_addons: [] })
  native.answers.get_hub_reviewer_candidates = { status, message: '', candidates: [] }
  await act(refreshReviewerChannel)
  act(() => managePrivateInstallation(entry))
  act(() => void hub.getState().notice?.action?.run())
  await choose('Abandonner et restaurer l’état précédent')
  await idle()
  expect(native.requests('abandon_reviewer_candidate')).toEqual([{ candidateId, discardsReceipt: false }])
  expect(hub.getState().installedRegistry.size).toBe(0)
})

const corrected = {
  ...candidate,
  candidateId: '5c2f9d10-3b7e-4f61-9a58-2d4e6f801234',
  addon: { ...candidate.addon, versionId: 'fjord-3', version: '2.0.1' },
} as HubReviewCandidate

test('a recovery is followed to its end beside one that goes on waiting', async () => {
  const recovering = { ...underTest, status: 'recovery-pending' }
  let second: typeof recovering | null = { ...recovering, candidateId: corrected.candidateId }
  native.answers.get_installed_addons = []
  native.answers.get_reviewer_candidate_resume_state = (request: { candidateId: string }) =>
    request.candidateId === candidateId ? recovering : second
  await offer(candidate, corrected)
  act(() => openCandidate(corrected.candidateId))
  await waitFor(() => expect(hub.getState().resumedTests.size).toBe(2))
  second = null
  await screen.findByRole('button', { name: 'Installer' }, { timeout: 5000 })
})

test('once the simulator has closed, nothing asks to close it any more and the library is complete', async () => {
  const message = 'Close Microsoft Flight Simulator before the Hub changes the Community folder.'
  let hasRecovered = false
  Object.assign(native.answers, {
    get_installed_addons: () => (hasRecovered ? [entry] : []),
    get_reviewer_candidate_resume_state: { ...underTest, status: 'recovery-pending', message },
    test_reviewer_candidate: () =>
      Promise.reject(new Error(`${message} Reviewer baseline recovery also failed: ${message}`)),
  })
  await choose('Réparer')
  await idle()
  expect(hub.getState().notice?.title).toBe('Restauration interrompue.')
  await waitFor(() => expect(hub.getState().resumedTests.get(candidateId)?.status).toBe('recovery-pending'))

  native.answers.get_reviewer_candidate_resume_state = () => {
    hasRecovered = true
    return null
  }
  await offer(candidate)
  await waitFor(() => expect(hub.getState()).toMatchObject({ notice: null, installedRegistry: { size: 1 } }))
})

test('a corrected version is installed after the one in its way has been abandoned, though it is not listed', async () => {
  Object.assign(native.answers, {
    detect_msfs_community_folders: [msfs2024],
    abandon_reviewer_candidate: { ...underTest, status: 'abandoned' },
  })
  native.quarantinePaths.push('/sim/aside/fjord')
  await offer(corrected)
  act(() => openCandidate(corrected.candidateId))
  const install = async () => {
    await choose('Installer')
    await idle()
  }
  await install()
  expect(native.commands()).not.toContain('test_reviewer_candidate')
  expect(hub.getState().notice?.message).toMatch(/^La version 2\.0\.0 de cet add-on est en test/)

  native.answers.get_installed_addons = []
  const communityScan = { result: makeScan(), target: targetOf(msfs2024), otherTargets: [] }
  act(() => hub.setState({ communityScan }))
  act(() => void hub.getState().notice?.action?.run())
  await choose('Abandonner et restaurer l’état précédent')
  await idle()
  expect(hub.getState().operations[0]?.quarantinePaths).toEqual(['/sim/aside/fjord'])
  expect(hub.getState().communityScan).toBeNull()
  await install()
  expect(native.requests('test_reviewer_candidate')).toMatchObject([{ candidateId: corrected.candidateId }])
})

test('a receipt that waits is lost only after a question of its own, and hides no files that were set aside', async () => {
  const quarantinePaths = ['/sim/aside/fjord']
  native.quarantinePaths.push(...quarantinePaths)
  const message = 'Talvena reviewer receipt returned HTTP 503. La validation de ce test attend encore son envoi.'
  native.answers.test_reviewer_candidate = { ...underTest, status: 'receipt-pending', message }
  await confirm('Finaliser après mon essai')
  await idle()
  expect(hub.getState().operations[0]).toMatchObject({ status: 'error', quarantinePaths })
  const { notice } = hub.getState()
  expect(notice).toMatchObject({ action: { label: 'Abandonner et restaurer l’état précédent' }, isTechnical: true })

  native.answers.abandon_reviewer_candidate = ({ discardsReceipt }: { discardsReceipt: boolean }) =>
    discardsReceipt
      ? { ...underTest, status: 'abandoned' }
      : Promise.reject({ code: 'receipt_pending', message: 'Une validation terminée attend encore son envoi.' })
  for (const answer of ['Annuler', 'Abandonner la validation']) {
    await confirm('Abandonner et restaurer l’état précédent')
    await screen.findByText(/cette preuve est perdue/)
    await choose(answer)
    await idle()
  }
  expect(hub.getState().operations.map(({ status }) => status)).toEqual(['done', 'cancelled', 'error'])
})

test('a version whose test is unknown can be uninstalled like any add-on', async () => {
  Object.assign(native.answers, {
    abandon_reviewer_candidate: { ...underTest, status: 'not-active' },
    detect_msfs_community_folders: [msfs2024],
    uninstall_addon_package: null,
  })
  await confirm('Abandonner et restaurer l’état précédent')
  await screen.findByText('Désinstaller cet add-on ?')
  await choose('Désinstaller')
  await idle()
  expect(native.commands()).toContain('uninstall_addon_package')
})

test('an opened candidate takes the focus once, and not from the search field', async () => {
  expect(document.activeElement?.className).toBe('addon-open')
  await userEvent.type(screen.getByRole('searchbox'), 'z{Backspace}')
  expect(document.activeElement).toBe(screen.getByRole('searchbox'))
})
