/** Local storage that may be blocked: it never stops the page. */
export const readStored = (key: string): string | null => {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** `null` removes the key. False when the storage refused. */
export const writeStored = (key: string, value: string | null): boolean => {
  try {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, value)
    return true
  } catch {
    return false
  }
}

/** Undefined when the text is absent, too long or not JSON. */
export const readStoredJson = (key: string, maxLength = Infinity): unknown => {
  const text = readStored(key)
  try {
    return text !== null && text.length <= maxLength ? JSON.parse(text) : undefined
  } catch {
    return undefined
  }
}
