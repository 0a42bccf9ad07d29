// Runs while the page's head is read, so that the first frame already has the chosen colours.
;(() => {
  if (window.TalvenaHubAppearance) return

  const storageKey = 'talvena.hub.appearance'
  const isPreference = (value) => value === 'auto' || value === 'light' || value === 'dark'
  const listeners = new Set()
  let preference = 'auto'
  let mode = 'light'

  let systemIsDark
  try {
    systemIsDark = window.matchMedia('(prefers-color-scheme: dark)')
  } catch {
    // the light appearance stays
  }

  const apply = (value) => {
    const newPreference = isPreference(value) ? value : 'auto'
    const newMode = newPreference === 'auto' ? (systemIsDark?.matches ? 'dark' : 'light') : newPreference
    const changed = newPreference !== preference || newMode !== mode
    preference = newPreference
    mode = newMode

    const root = document.documentElement
    root.setAttribute('data-talv-palette', 'default')
    root.setAttribute('data-talv-mode-preference', preference)
    root.setAttribute('data-talv-mode', mode)
    if (changed) for (const listener of [...listeners]) listener()
  }

  window.TalvenaHubAppearance = Object.freeze({
    getSnapshot: () => preference,
    getResolvedMode: () => mode,
    subscribe: (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    /** False for a value that is none, and when the choice lasts only until the page is loaded again. */
    setPreference: (value) => {
      if (!isPreference(value)) return false
      let stored = true
      try {
        if (value === 'auto') localStorage.removeItem(storageKey)
        else localStorage.setItem(storageKey, value)
      } catch {
        stored = false
      }
      apply(value)
      return stored
    },
  })

  let stored = null
  try {
    stored = localStorage.getItem(storageKey)
  } catch {
    // a blocked storage must not keep the Hub from opening
  }
  apply(stored)

  const followSystem = () => {
    if (preference === 'auto') apply('auto')
  }
  if (systemIsDark?.addEventListener) systemIsDark.addEventListener('change', followSystem)
  else systemIsDark?.addListener?.(followSystem)

  window.addEventListener('storage', (event) => {
    if (event.key === storageKey) apply(event.newValue)
    else if (event.key === null) apply('auto')
  })
})()
