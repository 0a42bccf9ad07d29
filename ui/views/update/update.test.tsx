// @vitest-environment happy-dom
import { act, cleanup, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { checkForHubUpdate, installHubUpdate, refreshHubRelease } from '../../actions/update/hub-release'
import { receiveEvents } from '../../bridge/host'
import { type FakeNative, fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { operationMessage } from '../../rules/install/progress'
import { mayStart, setWork } from '../../state/busy'
import { hub, initialState } from '../../state/hub-state'
import { HubVersionFold } from '../settings/HubVersionFold'
import { HubUpdateNotice } from './HubUpdateNotice'

const file = { fileName: 'setup.exe', sizeBytes: 4096, sha256: 'a'.repeat(64) }
const prepared = { ...file, cachePath: '/cache/setup.exe', cacheHit: false, message: 'Prêt.' }
const offer = (version: string) => ({
  status: 'ready',
  currentVersion: '1.0.12',
  message: '',
  updateAvailable: true,
  release: { version, channel: 'production' },
  platform: { id: 'x64', ...file },
  installerCheck: { message: '' },
})

const notice = () => within(screen.getByRole('complementary'))
const press = (name: string) => userEvent.click(notice().getByRole('button', { name }))
const statuses = () => hub.getState().operations.map(({ status }) => status)

let native: FakeNative
beforeEach(async () => {
  setLanguagePreference('fr')
  hub.setState(initialState(), true)
  native = fakeNative({ check_verified_hub_update: offer('1.0.13'), inspect_verified_hub_update: null })
  await receiveEvents()
  render(<HubUpdateNotice />)
  render(<HubVersionFold />)
  await act(checkForHubUpdate)
})
afterEach(cleanup)

test('a dismissed version stays hidden and is recorded once; a newer one, or a manual check, shows the notice', async () => {
  await press('Plus tard')
  await act(checkForHubUpdate)
  expect(screen.queryByRole('complementary')).toBeNull()
  expect(statuses()).toEqual(['done'])

  native.answers.check_verified_hub_update = offer('1.0.14')
  await act(checkForHubUpdate)
  notice().getByText(/La version 1\.0\.14 est disponible/)
  await press('Plus tard')
  native.answers.check_verified_hub_update = () => Promise.reject(new Error('offline'))
  await act(refreshHubRelease)
  notice().getByRole('button', { name: 'Réessayer' })
  expect(hub.getState().notice).toBeNull()
})

test('a download shows its progress under a plain badge, and its installer is then offered', async () => {
  let finish = (_: unknown) => {}
  native.answers.prepare_verified_hub_update = () => new Promise((resolve) => (finish = resolve))
  await press('Télécharger')
  const [request] = native.requests('prepare_verified_hub_update')
  act(() =>
    native.emit('talvena-install-progress', { ...(request as object), stage: 'download', progress: 61.6, message: '' }),
  )
  expect(notice().getByRole('progressbar').getAttribute('value')).toBe('62')
  expect(screen.getByText('Vérification en cours…').className.trim()).toBe('badge')
  expect(mayStart('install')).toBe(false)
  finish(prepared)
  await notice().findByRole('button', { name: 'Installer et redémarrer' })
})

const failed = 'Le téléchargement n’a pas abouti. Vous pouvez réessayer.'
test.each([
  ['another file', () => ({ ...prepared, sha256: 'b'.repeat(64) }), 'error', failed],
  ['no answer', () => null, 'error', failed],
  [
    'a cancellation',
    () => Promise.reject(new Error('Operation cancelled by user.')),
    'cancelled',
    'Opération annulée.',
  ],
])('a download that ends with %s can be tried again, and launches nothing', async (_, answer, status, message) => {
  native.answers.prepare_verified_hub_update = answer
  await press('Télécharger')
  await notice().findByRole('button', { name: 'Réessayer' })
  expect(statuses()[0]).toBe(status)
  expect(hub.getState().operations.slice(0, 1).map(operationMessage)).toEqual([message])
  await act(installHubUpdate)
  expect(native.commands()).not.toContain('launch_verified_hub_update')
})

test('a cached installer waits for running work; a failed launch frees the Hub, an accepted one does not', async () => {
  native.answers.inspect_verified_hub_update = prepared
  await act(checkForHubUpdate)
  act(() => setWork('files', true))
  await press('Installer et redémarrer')
  expect(native.commands()).not.toContain('launch_verified_hub_update')
  act(() => setWork('files', false))

  await act(installHubUpdate) // the fake has no answer to the launch yet
  expect(hub.getState().notice?.message).toMatch(/Le Hub reste ouvert/)
  expect(mayStart('install')).toBe(true)
  native.answers.launch_verified_hub_update = null
  await act(installHubUpdate)
  notice().getByText('Le Hub va se fermer puis redémarrer.')
  expect(mayStart('install')).toBe(false)
})
