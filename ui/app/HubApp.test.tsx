// @vitest-environment happy-dom
import { cleanup, configure, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toHubNativeError } from '../bridge/errors'
import { fakeNative } from '../bridge/testing/native'
import { setLanguagePreference } from '../i18n/language'
import { hub, initialState } from '../state/hub-state'
import { showFailure, showNotice } from '../state/navigation'
import { HubApp } from './HubApp'

configure({ asyncUtilTimeout: 10_000 })

const connected = { status: 'connected', message: '', user: { id: 1, username: 'Camille', name: '', email: '' } }
const cache = { path: '', exists: false, totalBytes: 0, maxBytes: 0 }

const nativeSide = (answers: Record<string, unknown> = {}) =>
  fakeNative({
    get_installed_addons: [],
    get_hub_account_status: connected,
    get_download_cache_status: cache,
    get_hub_installer_cache_status: cache,
    ...answers,
  })

const openedView = async (view: string) => {
  await waitFor(() => expect(screen.getByRole('heading', { level: 1 }).textContent).toBe(view))
}

beforeEach(() => {
  localStorage.clear()
  setLanguagePreference('fr')
  hub.setState(initialState(), true)
  vi.stubGlobal('fetch', async () => new Response('', { status: 500 }))
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

test('the start asks first what an earlier page has left running, and requests everything at once', async () => {
  const native = nativeSide()
  render(<HubApp />)
  expect(native.commands()).toEqual([
    'shell:ready',
    'check_verified_hub_update',
    'get_download_cache_status',
    'get_hub_installer_cache_status',
    'get_hub_account_status',
    'get_installed_addons',
  ])
  expect(document.documentElement.lang).toBe('fr')
  await screen.findByRole('button', { name: 'Compte associé : Camille' })
  expect(native.commands()).toContain('sync_hub_installations')
})

const nobody = { get_hub_account_status: { status: 'disconnected', message: '' } }

test('a fresh profile opens the wizard, once', async () => {
  nativeSide(nobody)
  const { unmount } = render(<HubApp />)
  await openedView('Premiers pas')
  await userEvent.click(screen.getByRole('button', { name: 'Accueil' }))
  unmount()

  hub.setState(initialState(), true)
  render(<HubApp />)
  await waitFor(() => expect(hub.getState()).toMatchObject({ accountLoaded: true, registryLoaded: true }))
  await openedView('Accueil')
})

test('the wizard waits for running work, and stays closed after the user navigated', async () => {
  nativeSide(nobody)
  hub.setState({ work: new Set(['scan']) })
  render(<HubApp />)
  await waitFor(() => expect(hub.getState()).toMatchObject({ accountLoaded: true, registryLoaded: true }))
  await openedView('Accueil')
  await userEvent.click(screen.getByRole('button', { name: 'Catalogue' }))
  hub.setState({ work: new Set() })
  await userEvent.click(screen.getByRole('button', { name: 'Accueil' }))
  await openedView('Accueil')
})

test('a new view gives its title the focus', async () => {
  render(<HubApp />)
  expect(document.activeElement).toBe(document.body)
  await userEvent.click(within(screen.getByRole('navigation')).getByRole('button', { name: 'Add-ons installés' }))
  expect(document.activeElement).toBe(screen.getByRole('heading', { level: 1, name: 'Add-ons installés' }))
})

test('a change of language shows at once', async () => {
  render(<HubApp />)
  await userEvent.click(screen.getByRole('button', { name: 'Paramètres' }))
  await userEvent.click(screen.getByRole('tab', { name: 'Interface' }))
  await userEvent.selectOptions(screen.getByLabelText('Langue de l’interface et des descriptions'), 'en')
  await openedView('Settings')
  expect(screen.getByRole('navigation', { name: 'Main navigation' })).toBeTruthy()
  expect(document.documentElement.lang).toBe('en')
  expect(localStorage.getItem('talvena-hub-language')).toBe('en')
})

test('settings: one tab stop, arrows wrap, all panels stay', async () => {
  render(<HubApp />)
  await userEvent.click(screen.getByRole('button', { name: 'Paramètres' }))
  await userEvent.click(screen.getByRole('tab', { name: 'Installations' }))
  await userEvent.keyboard('{ArrowLeft}')
  const support = screen.getByRole('tab', { name: 'Assistance', selected: true })
  expect(document.activeElement).toBe(support)
  await userEvent.keyboard('{ArrowRight}{End}{Home}')
  expect(screen.getAllByRole('tab').filter((tab) => tab.tabIndex === 0)).toEqual([document.activeElement])
  expect(document.activeElement?.textContent).toBe('Installations')
  expect(document.querySelectorAll('[role=tabpanel]')).toHaveLength(5)
})

test('a notice is shown in plain words, links to help, and keeps the original for support', async () => {
  render(<HubApp />)
  showFailure(toHubNativeError('Unable to parse C:\\x\\manifest.json'))
  const strip = await screen.findByRole('alert')
  expect(strip.textContent).toContain('L’opération n’a pas pu être terminée.')
  await userEvent.click(within(strip).getByRole('button', { name: 'Aide et diagnostic' }))
  expect(screen.getByRole('tab', { name: 'Assistance', selected: true })).toBeTruthy()
  expect(hub.getState().notice?.message).toContain('manifest.json')

  showFailure(new TypeError('Load failed: network'))
  await screen.findByText(/^Le service est momentanément inaccessible/)
  showFailure(new Error('Le nom « bay-signature » est déjà pris.'))
  await screen.findByText('Le nom « bay-signature » est déjà pris.')

  showNotice('Le manifest est inconnu.', { section: 'installations' })
  await screen.findByText('Installation impossible')
  expect(strip.textContent).toContain('Le manifest est inconnu.')
  await userEvent.click(screen.getByRole('button', { name: 'Fermer ce message' }))
  expect(screen.queryByRole('alert')).toBeNull()
})

test('a view that throws is reported, and the others still open', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  hub.setState({ view: 'downloads', operations: [{ startedAt: 'today' } as never] })
  render(<HubApp />)
  expect((await screen.findByRole('alert')).textContent).toContain('L’opération n’a pas pu être terminée.')
  await userEvent.click(screen.getByRole('button', { name: 'Accueil' }))
  expect(screen.getByText('Configurez votre simulateur.')).toBeTruthy()
})

test('a refresh clears the error strip, and its failure is recorded in the activity', async () => {
  showNotice('Le catalogue lié n’a pas pu être chargé.')
  render(<HubApp />)
  await userEvent.click(await screen.findByRole('button', { name: 'Actualiser' }))
  expect(screen.queryByRole('alert')).toBeNull()
  await userEvent.click(await screen.findByRole('button', { name: /^Activité, \d erreurs?/ }))
  expect(screen.getByText('Catalogue Talvena')).toBeTruthy()
})
