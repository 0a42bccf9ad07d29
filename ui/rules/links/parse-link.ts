/** Links of the scheme talvena-hub:. Any web page can send one, so nothing in them is trusted. */
import { parseUrl, resolveAgainstPage } from '../../lib/url'
import { isUuidLower } from '../../lib/uuid'

const actions = ['install', 'update', 'repair', 'uninstall', 'open'] as const
type LinkAction = (typeof actions)[number]

export type DeepLinkRequest = {
  action: LinkAction
  rawUrl: string
  /** Only in the private form, which has no other member. */
  candidateId?: string
  addonId?: string
  addonVersionId?: string
  publicationId?: string
  catalogVersion?: string
  catalogUrl?: string
  ackUrl?: string
  requestId?: string
  slug?: string
  packageName?: string
  installationId?: string
  targetToken?: string
  source?: string
}

const toAction = (word: string | undefined) => actions.find((action) => action === word?.toLowerCase())
const segmentsOf = (url: URL) => url.pathname.split('/').filter(Boolean)

const deepLinkAction = (url: URL): LinkAction | undefined => {
  const action = toAction(url.hostname || segmentsOf(url)[0])
  const intent = toAction(url.searchParams.get('intent')?.trim())
  return action === 'install' && intent && intent !== 'open' ? intent : action
}

const pathId = (url: URL): string | undefined => {
  try {
    return decodeURIComponent(segmentsOf(url)[url.hostname ? 0 : 1] ?? '').trim() || undefined
  } catch {
    return undefined
  }
}

const parsePrivateLink = (rawUrl: string, { hostname, searchParams: query }: URL): DeepLinkRequest | undefined => {
  const candidateId = query.get('candidateId') ?? ''
  const isExact = hostname === 'open' && /^talvena-hub:\/\/open\/?\?[^\0- \x7f#]*$/i.test(rawUrl)
  return isExact && query.size === 2 && query.get('channel') === 'private' && isUuidLower(candidateId)
    ? { action: 'open', candidateId, rawUrl }
    : undefined
}

/** The site's own links have less than 1,000 characters. */
export const maxLinkLength = 4096

export const namesAddon = ({ addonId, slug, packageName }: DeepLinkRequest): boolean =>
  Boolean(addonId ?? slug ?? packageName)

export const parseDeepLink = (rawUrl: string): DeepLinkRequest | undefined => {
  const url = rawUrl.length > maxLinkLength ? undefined : parseUrl(rawUrl)
  if (url?.protocol !== 'talvena-hub:') return undefined
  const query = url.searchParams
  if (query.has('channel') || query.has('candidateId')) return parsePrivateLink(rawUrl, url)

  const isOptionalOnce = (name: string, isValid: (value: string) => boolean) =>
    query.getAll(name).length <= 1 && query.getAll(name).every(isValid)
  const action = deepLinkAction(url)
  const isSound =
    isOptionalOnce('addonVersionId', isUuidLower) &&
    isOptionalOnce('publicationId', isUuidLower) &&
    isOptionalOnce('catalogVersion', (value) => value.trim() !== '')
  if (!action || !isSound) return undefined

  const text = (name: string) => query.get(name)?.trim() || undefined
  const httpsUrl = (name: string) => {
    const address = resolveAgainstPage(text(name) ?? '')
    return text(name) && address?.protocol === 'https:' ? address.href : undefined
  }
  const request: DeepLinkRequest = {
    action,
    rawUrl,
    addonId: text('addonId') ?? text('id') ?? pathId(url),
    addonVersionId: text('addonVersionId'),
    publicationId: text('publicationId'),
    catalogVersion: text('catalogVersion'),
    catalogUrl: httpsUrl('catalogUrl'),
    ackUrl: httpsUrl('ackUrl'),
    requestId: text('requestId'),
    slug: text('slug'),
    packageName: text('packageName'),
    installationId: text('installationId'),
    targetToken: text('targetToken'),
    source: text('source'),
  }
  return action === 'open' || namesAddon(request) ? request : undefined
}

/** Such a link installs without a question, once its identity has been checked against the signed catalogue. */
export const isDirectInstallLink = (request: DeepLinkRequest): boolean =>
  request.action === 'install' &&
  (request.source === 'public-catalog' || request.source === 'my-library') &&
  Boolean(request.addonId && request.addonVersionId && request.publicationId && request.catalogUrl)

/** Hides every `ackToken`, also in a URL that is the value of a parameter, however often that was percent-encoded. */
export const maskAcknowledgementUrl = (text: string): string =>
  text.replace(/(ackToken(?:=|%(?:25)*3D))(?:(?!&|%(?:25)*26).)*/gis, '$1[masque]')
