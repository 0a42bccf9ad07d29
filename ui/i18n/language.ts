import { useSyncExternalStore } from 'react'
import { readStored, writeStored } from '../lib/storage'

export type Language = 'fr' | 'en'
type LanguagePreference = Language | 'auto'

const storageKey = 'talvena-hub-language'
const isPreference = (value: unknown): value is LanguagePreference =>
  value === 'fr' || value === 'en' || value === 'auto'

const stored = readStored(storageKey)
let preference: LanguagePreference = isPreference(stored) ? stored : 'auto'
const listeners = new Set<() => void>()

const getLanguagePreference = (): LanguagePreference => preference

/** What "auto" means is asked each time: the system's language may change while the Hub runs. */
export const resolveLanguage = (): Language => {
  if (preference !== 'auto') return preference
  return /^fr(?:-|$)/i.test(globalThis.navigator?.language ?? '') ? 'fr' : 'en'
}

export const resolveLocale = (): 'fr-FR' | 'en-GB' => (resolveLanguage() === 'en' ? 'en-GB' : 'fr-FR')

export const setLanguagePreference = (value: unknown): void => {
  if (!isPreference(value)) return
  preference = value
  writeStored(storageKey, value)
  for (const listener of [...listeners]) listener()
}

export const subscribeLanguage = (listener: () => void): (() => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** A view that shows translated text calls this, so that a change of language draws it again. */
export const useResolvedLanguage = (): Language => useSyncExternalStore(subscribeLanguage, resolveLanguage)
export const useLanguagePreference = (): LanguagePreference =>
  useSyncExternalStore(subscribeLanguage, getLanguagePreference)
