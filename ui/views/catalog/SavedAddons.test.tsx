// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { watchSavedAddons } from '../../actions/account/saved-addons'
import { type FakeNative, fakeNative } from '../../bridge/testing/native'
import { setLanguagePreference } from '../../i18n/language'
import { hosts, webOrigin } from '../../lib/settings'
import type { CatalogAddon } from '../../rules/catalog/addon'
import { makeAddons } from '../../rules/catalog/testing/addons'
import { type HubState, hub, initialState } from '../../state/hub-state'
import { CatalogView } from './CatalogView'

const account = {
  status: 'connected',
  message: '',
  deviceId: 'first',
  baseUrl: `https://${hosts.staging}`,
} as const
const wait = (ms = 100) => act(() => vi.advanceTimersByTimeAsync(ms))
const change = (changes: Partial<HubState>) => act(() => hub.setState(changes))
const bookmarks = () => screen.queryAllByRole('button', { name: /Voir plus tard : / })
const pressed = () => bookmarks().map((button) => button.getAttribute('aria-pressed'))
const bookmark = (number: number) => screen.getByRole('button', { name: new RegExp(`tard : Add-on ${number}$`) })

let addons: CatalogAddon[]
let native: FakeNative
const loads = () => native.requests('get_saved_addons').length

beforeEach(async () => {
  setLanguagePreference('fr')
  addons = await makeAddons({}, {})
  vi.useFakeTimers()
  native = fakeNative({
    get_saved_addons: [addons[0]?.id],
    set_saved_addon: ({ addonId, enabled }: { addonId: string; enabled: boolean }) => (enabled ? [addonId] : []),
  })
  hub.setState({ ...initialState(), catalogItems: addons, hubAccount: account }, true)
  onTestFinished(watchSavedAddons())
  render(<CatalogView />)
  change({ view: 'catalog' })
  fireEvent.click(screen.getByText('Recherche avancée'))
  await wait()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('each bookmark sends one request, however quickly it is clicked', async () => {
  expect(pressed()).toEqual(['true', 'false'])
  for (const number of [1, 1, 2]) fireEvent.click(bookmark(number))
  await wait()
  expect(native.requests('set_saved_addon')).toMatchObject([{ enabled: false }, { enabled: true }])
  expect(pressed()).toEqual(['false', 'true'])
})

test('the filter lists the saved add-ons, and has no effect without an account', async () => {
  fireEvent.click(screen.getByRole('checkbox', { name: 'Voir plus tard' }))
  await wait()
  expect(screen.getByText('1 add-on sur 2')).toBeTruthy()
  change({ hubAccount: { status: 'disconnected', message: '' } })
  await wait()
  expect(screen.getByText('2 add-ons sur 2')).toBeTruthy()
  expect(bookmarks()).toEqual([])
})

test('an account on a host without these lists is offered none', async () => {
  const asked = loads()
  change({ hubAccount: { ...account, baseUrl: webOrigin } })
  await wait()
  expect([bookmarks(), screen.queryByText('Voir plus tard'), loads()]).toEqual([[], null, asked])
})

test('a failed toggle keeps the bookmark and disables all of them until a retry succeeds', async () => {
  native.answers.set_saved_addon = () => Promise.reject('Offline.')
  fireEvent.click(bookmark(1))
  await wait()
  expect(screen.getByText('Synchronisation indisponible.')).toBeTruthy()
  expect(pressed()).toEqual(['true', 'false'])
  expect(bookmark(2).getAttribute('aria-disabled')).toBe('true')
  fireEvent.click(screen.getByRole('button', { name: 'Réessayer' }))
  await wait()
  expect(bookmark(2).getAttribute('aria-disabled')).toBeNull()
})

test("another account never sees the previous one's list, nor its late answer", async () => {
  native.answers.get_saved_addons = []
  fireEvent.click(bookmark(2))
  change({ hubAccount: { ...account, deviceId: 'second' } })
  expect(pressed()).toEqual(['false', 'false'])
  expect(screen.getByText('Synchronisation…')).toBeTruthy()
  await wait()
  expect(pressed()).toEqual(['false', 'false'])
})

test('the list is reloaded for new ids, every 5 minutes, on events 30 s apart, and only in the catalogue', async () => {
  change({ catalogItems: [...addons] })
  window.dispatchEvent(new Event('online'))
  expect(loads()).toBe(1)
  await wait(30_000)
  window.dispatchEvent(new Event('online'))
  expect(loads()).toBe(2)
  await wait(270_000)
  expect(loads()).toBe(3)
  change({ catalogItems: addons.slice(1) })
  expect(loads()).toBe(4)
  change({ view: 'library' })
  await wait(600_000)
  expect(loads()).toBe(4)
})
