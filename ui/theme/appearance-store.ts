import { useSyncExternalStore } from 'react'

export type AppearancePreference = 'auto' | 'light' | 'dark'
type AppearanceMode = 'light' | 'dark'

type Appearance = {
  getSnapshot(): AppearancePreference
  getResolvedMode(): AppearanceMode
  subscribe(listener: () => void): () => void
  setPreference(value: string): boolean
}

declare global {
  interface Window {
    TalvenaHubAppearance?: Readonly<Appearance>
  }
}

const withoutScript: Appearance = {
  getSnapshot: () => 'auto',
  getResolvedMode: () => 'light',
  subscribe: () => () => undefined,
  setPreference: () => false,
}

/** The choice of colours, which the script in the page's head keeps. */
export const appearanceStore = (): Appearance => window.TalvenaHubAppearance ?? withoutScript

export const useAppearance = (): { preference: AppearancePreference; mode: AppearanceMode } => {
  const { subscribe, getSnapshot, getResolvedMode } = appearanceStore()
  return {
    preference: useSyncExternalStore(subscribe, getSnapshot),
    mode: useSyncExternalStore(subscribe, getResolvedMode),
  }
}
