// @vitest-environment happy-dom
import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeNative } from '../bridge/testing/native'
import { appearanceStore } from './appearance-store'
import { syncWindowTheme } from './window-theme'

const key = 'talvena.hub.appearance'
const script = readFileSync(`${import.meta.dirname}/../public/hub-appearance.js`, 'utf8')
const root = document.documentElement
const shown = () => [root.dataset.talvModePreference, root.dataset.talvMode]

let system: EventTarget & { matches: boolean }
const setSystem = (dark: boolean) => {
  system.matches = dark
  system.dispatchEvent(new Event('change'))
}

beforeEach(() => {
  localStorage.clear()
  system = Object.assign(new EventTarget(), { matches: false })
  vi.stubGlobal('matchMedia', () => system)
  delete window.TalvenaHubAppearance
})
afterEach(() => vi.unstubAllGlobals())

const load = (stored?: string) => {
  if (stored) localStorage.setItem(key, stored)
  new Function(script)()
  return appearanceStore()
}

test.each([
  ['dark', ['dark', 'dark']],
  ['light', ['light', 'light']],
  ['sepia', ['auto', 'light']],
  [undefined, ['auto', 'light']],
])('a stored %s marks the page before anything is drawn', (stored, marks) => {
  load(stored)
  expect(shown()).toEqual(marks)
  expect(localStorage.getItem(key)).toBe(stored ?? null)
})

test('a choice is stored, announced once, and "auto" follows the system', () => {
  const appearance = load()
  const listener = vi.fn()
  appearance.subscribe(listener)
  expect(appearance.setPreference('sepia')).toBe(false)
  expect(appearance.setPreference('light')).toBe(true)
  expect(localStorage.getItem(key)).toBe('light')
  setSystem(true)
  expect(shown()).toEqual(['light', 'light'])
  expect(listener).toHaveBeenCalledTimes(1)
  appearance.setPreference('auto')
  expect(localStorage.getItem(key)).toBeNull()
  expect(shown()).toEqual(['auto', 'dark'])
  appearance.setPreference('auto')
  expect(listener).toHaveBeenCalledTimes(2)
})

test('a storage that refuses keeps the choice until the page is loaded again', () => {
  const appearance = load()
  vi.stubGlobal('localStorage', undefined)
  expect(appearance.setPreference('dark')).toBe(false)
  expect(shown()).toEqual(['dark', 'dark'])
})

test('another page of the Hub changes this one, too', () => {
  load()
  const tell = (name: string | null, newValue: string | null) =>
    window.dispatchEvent(new StorageEvent('storage', { key: name, newValue }))
  tell(key, 'dark')
  expect(shown()).toEqual(['dark', 'dark'])
  tell('other', 'light')
  expect(shown()).toEqual(['dark', 'dark'])
  tell(null, null)
  expect(shown()).toEqual(['auto', 'light'])
})

test('the window gets each choice once', async () => {
  const native = fakeNative({ 'shell:set_theme': null })
  const appearance = load('dark')
  syncWindowTheme()
  appearance.setPreference('dark')
  appearance.setPreference('auto')
  setSystem(true)
  expect(native.requests('shell:set_theme')).toEqual([{ theme: 'dark' }, { theme: null }])
})
