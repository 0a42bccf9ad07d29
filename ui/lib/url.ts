/** Undefined for a text that is no URL. */
export const parseUrl = (address: string, base?: string): URL | undefined =>
  URL.canParse(address, base) ? new URL(address, base) : undefined

export const resolveAgainstPage = (address: string): URL | undefined => parseUrl(address, globalThis.location?.href)
