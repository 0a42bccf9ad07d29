// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openSetup } from '../../actions/setup/wizard'
import { fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { nativeModeMarker } from '../../lib/settings'
import { readSetupProgress, writeSetupProgress } from '../../rules/install/setup-progress'
import { hub, initialState, useHub } from '../../state/hub-state'
import { navigateTo } from '../../state/navigation'
import { SetupView } from './SetupView'

const target = { name: 'Community', mode: nativeModeMarker, targetToken: 'token', simulatorId: 'msfs-2024' } as const

const Page = () => useHub((state) => state.view === 'setup') && <SetupView />
const open = () => {
  openSetup()
  render(<Page />)
}
const click = (name: string) => userEvent.click(screen.getByRole('button', { name }))

beforeEach(() => {
  setLanguagePreference('fr')
  hub.setState({ ...initialState(), accountLoaded: true }, true)
})
afterEach(cleanup)

test.each([
  ['deferred', 'account', 'Connectez votre compte Talvena'],
  ['complete', 'ready', 'Bienvenue dans Talvena Hub'],
  ['started', 'ready', 'Choisissez vos simulateurs'],
] as const)('stored as %s at %s and without a simulator, the wizard opens on "%s"', (status, step, title) => {
  writeSetupProgress(status, step)
  open()
  expect(document.activeElement).toBe(screen.getByRole('heading', { name: title }))
  expect(readSetupProgress()?.status).toBe('started')
})

test.each([
  ['another step', () => click('Retour')],
  ['another view', () => act(async () => navigateTo('library'))],
])('going to %s cancels a waiting pairing', async (_, leave) => {
  const native = fakeNative({
    begin_hub_pairing: { deviceCode: 'd', userCode: 'ABCD', verificationUri: 'https://a.example', intervalSeconds: 30 },
    open_hub_pairing_browser: null,
  })
  writeSetupProgress('started', 'account')
  open()
  await click('Connecter mon compte')
  await screen.findByText('ABCD')
  await leave()
  expect(native.requests('cancel_hub_pairing')).toHaveLength(1)
})

test('finishing opens the unfiltered catalogue and stays complete', async () => {
  hub.setState(({ catalogFilters }) => ({
    selectedTargets: [target],
    catalogFilters: { ...catalogFilters, query: 'x' },
  }))
  writeSetupProgress('started', 'ready')
  open()
  await click('Ouvrir le catalogue')
  expect(hub.getState()).toMatchObject({ view: 'catalog', catalogFilters: { query: '' } })
  expect(readSetupProgress()?.status).toBe('complete')
})

test('storage that refuses writes does not stop the wizard', async () => {
  writeSetupProgress('started', 'welcome')
  vi.stubGlobal('localStorage', undefined)
  open()
  await click('Commencer')
  await click('Terminer plus tard')
  expect(readSetupProgress()).toEqual({ status: 'deferred', step: 'account' })
})
