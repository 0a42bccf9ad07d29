// From the display index to the list of cards: fetched by the page, then joined with the signed index, which the native
// side fetches and verifies. A load never fails; it answers what may be shown.

import { fetchCatalogIndex } from '../../bridge/commands'
import { HubNativeError } from '../../bridge/errors'
import { isNativeRuntime } from '../../bridge/host'
import type { CreatorCatalogResponse } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { sha256Hex } from '../../lib/digest'
import { isObject } from '../../lib/json-rules'
import { BodyTooLargeError, isCutShort, isJson, readBodyLimited } from '../../lib/read-body'
import { hubVersion, webOrigin } from '../../lib/settings'
import { errorText, utf8Bytes } from '../../lib/text-rules'
import { resolveAgainstPage } from '../../lib/url'
import { compareVersions } from '../../lib/versions'
import { localCause } from '../install/friendly-errors'
import { recordTiming } from '../support/timings'
import { type CatalogAddon, type CatalogEntry, type InstallBlocker, notInstallable } from './addon'
import { type CompactPublicationDescriptor, compactCatalog } from './compact-index'
import { type DisplayCard, type DisplayCatalogIndex, displayCatalogIndex } from './display-index'
import { isSupportedProfile } from './install-contract'
import { hasSameMembers, simulatorsOf } from './simulators'
import { read } from './values'

export type CatalogStatus = {
  status: 'loading' | 'ready' | 'fallback'
  /** The signed index was verified, and every card agrees with it. */
  creatorTrustVerified: boolean
  sourceLabel: string
  url: string
  catalogVersion: string
  message: string
  technicalDetail?: string
  availabilityReason?: typeof notCommitted
  /** The signed index arrived, but is not what the maker has signed last. */
  isRefused?: boolean
}

export type LoadedCatalog = CatalogStatus & { addons: readonly CatalogAddon[] }

export const isVerified = ({ status, creatorTrustVerified }: CatalogStatus): boolean =>
  status === 'ready' && creatorTrustVerified

/** The catalogue changed between two requests: load it again. */
export class CatalogChangedError extends Error {}

class RefusedIndexError extends Error {}

const notCommitted = 'creator_catalog_not_committed'
const maxIndexBytes = 16 * 1024 * 1024
const maxRefusalBytes = 4096
const timeoutMs = 15_000

export const defaultCatalogUrl = `${webOrigin}/api/catalog-index.json`
const signedIndexUrl = `${webOrigin}/api/v2/creator/catalog-index.json`

const withoutCatalog = (status: 'loading' | 'fallback', url: string, message: string): CatalogStatus => ({
  status,
  creatorTrustVerified: false,
  sourceLabel: 'Talvena',
  url,
  catalogVersion: '',
  message,
})

export const loadingStatus = (): CatalogStatus =>
  withoutCatalog('loading', defaultCatalogUrl, translate('Synchronisation du catalogue Talvena.'))

const fallbackStatus = (url: string, failure: unknown): CatalogStatus => {
  if ((failure as { code?: unknown } | null)?.code === notCommitted) {
    const message = 'Aucun catalogue n’est disponible pour le moment. Les nouvelles installations sont indisponibles.'
    return { ...withoutCatalog('fallback', url, translate(message)), availabilityReason: notCommitted }
  }
  const technicalDetail = errorText(failure) || translate('Catalogue indisponible')
  const offline =
    'Le catalogue est indisponible pour le moment. Vérifiez votre connexion et réessayez. Vos fichiers installés restent sur cet ordinateur.'
  return {
    ...withoutCatalog('fallback', url, localCause(technicalDetail) ?? translate(offline)),
    technicalDetail,
    isRefused: failure instanceof RefusedIndexError,
  }
}

// ---- the display index --------------------------------------------------------------------------------------------------

/** The absolute URL to load. That of the former catalogue leads to the index that replaced it. */
export const normalizeCatalogIndexUrl = (address: string): string => {
  const url = resolveAgainstPage(address)
  if (url?.pathname === '/api/catalog.json') url.pathname = '/api/catalog-index.json'
  return url?.href ?? address
}

/** The service has no catalogue yet, and says so in exactly this form; anything else is an ordinary failure. */
const saysNotCommitted = async (response: Response): Promise<boolean> => {
  if (response.status !== 503 || !isJson(response)) return false
  try {
    const answer: unknown = JSON.parse(await readBodyLimited(response, maxRefusalBytes))
    return (
      isObject(answer) &&
      Object.keys(answer).length === 2 &&
      answer.error === notCommitted &&
      typeof answer.message === 'string' &&
      answer.message.trim() !== ''
    )
  } catch {
    return false
  }
}

const readIndexText = async (response: Response): Promise<string> => {
  if (!response.body) throw new Error(translate('Le catalogue n’a pas pu être lu.'))
  try {
    return await readBodyLimited(response, maxIndexBytes)
  } catch (failure) {
    throw failure instanceof BodyTooLargeError
      ? new Error(translate('Le catalogue dépasse la taille autorisée.'))
      : failure
  }
}

/** The web view does not tell why it could not connect. The native side meets the same trouble, and does. */
const explained = (failure: unknown): Promise<unknown> =>
  failure instanceof TypeError && isNativeRuntime()
    ? fetchCatalogIndex(signedIndexUrl).then(
        () => failure,
        (cause) => cause,
      )
    : Promise.resolve(failure)

const fetchIndex = async (address: string, cache: RequestCache): Promise<{ document: unknown; url: string }> => {
  const response = await fetch(address, {
    cache,
    redirect: 'error',
    headers: { Accept: 'application/json' },
    signal: AbortSignal.timeout(timeoutMs),
  })
  if (!response.ok) {
    if (await saysNotCommitted(response)) throw new HubNativeError('', notCommitted)
    throw new Error(`Creator document service returned HTTP ${response.status}.`) // as the native side says
  }
  try {
    return { document: JSON.parse(await readIndexText(response)), url: response.url || address }
  } catch (failure) {
    if (cache === 'reload' || !isCutShort(failure)) throw failure
    return fetchIndex(address, 'reload')
  }
}

const readIndex = (document: unknown): DisplayCatalogIndex => {
  const index = read(displayCatalogIndex, document)
  if (index) return index
  throw new Error(translate('Le catalogue ne correspond pas au format vérifié attendu. Mettez le Hub à jour.'))
}

// ---- the signed index ---------------------------------------------------------------------------------------------------

type VerifiedIndex = {
  entryOf: (descriptor: CompactPublicationDescriptor, eligible: boolean) => CatalogEntry
  descriptors: ReadonlyMap<string, CompactPublicationDescriptor>
  revoked: ReadonlySet<string>
}

/** Asked for as soon as its address is known: the native side fetches and verifies while the page judges the cards. */
const requestSignedIndex = (document: unknown): Promise<CreatorCatalogResponse> | undefined => {
  if (!isNativeRuntime() || !isObject(document) || typeof document.creatorCatalogUrl !== 'string') return undefined
  const answer = fetchCatalogIndex(document.creatorCatalogUrl)
  answer.catch(() => undefined) // reported when it is awaited, unless the cards were refused before
  return answer
}

/** The native messages of a download that failed and of a state file that can't be written; others refuse the index. */
const indexUnavailable =
  /^(?:Unable to fetch the Creator document|Creator document (?:service returned|exceeds)|Unable to (?:read|save) the catalog trust state)/

const asRefusal = (failure: unknown): never => {
  const text = errorText(failure)
  const isUnavailable = indexUnavailable.test(text) || (failure as { code?: unknown } | null)?.code === notCommitted
  throw isUnavailable ? failure : new RefusedIndexError(text)
}

const readSignedIndex = async (
  display: DisplayCatalogIndex,
  answer: CreatorCatalogResponse,
): Promise<VerifiedIndex> => {
  const { catalogJson, catalogUrl, trust } = answer
  if (utf8Bytes(catalogJson) > maxIndexBytes) throw new Error(translate('Index Creator trop volumineux.'))
  const index = read(compactCatalog, JSON.parse(catalogJson))
  if (
    !index ||
    !trust.trustId ||
    trust.catalogId !== index.catalogId ||
    trust.sequence !== index.signedPayload.sequence ||
    catalogUrl !== display.creatorCatalogUrl
  ) {
    throw new RefusedIndexError(translate('La vérification du catalogue a échoué.'))
  }

  const { catalogId, signedPayload } = index
  const { sequence } = signedPayload
  const digest = await sha256Hex(catalogJson)
  const binding = display.creatorCatalogBinding
  if (binding.catalogId !== catalogId || binding.sequence !== sequence || binding.sha256 !== digest) {
    throw new CatalogChangedError(translate('Le catalogue vient de changer. Actualisez-le.'))
  }
  const common = {
    snapshotKey: `${catalogId}:${sequence}:${digest}`,
    indexUrl: catalogUrl,
    indexTrustId: trust.trustId,
    catalogId,
    sequence,
    hydrated: false,
  }
  return {
    entryOf: (descriptor, eligible) => ({ ...common, descriptor, eligible }),
    descriptors: new Map(signedPayload.publications.map((descriptor) => [descriptor.publicationId, descriptor])),
    revoked: new Set(signedPayload.revokedPublicationIds),
  }
}

// ---- cards ----------------------------------------------------------------------------------------------------------------

const agrees = (card: DisplayCard, descriptor: CompactPublicationDescriptor): boolean =>
  descriptor.addonId === card.id &&
  descriptor.addonVersionId === card.creatorAddonVersionId &&
  descriptor.version === card.version &&
  hasSameMembers(simulatorsOf(descriptor.compatibility), card.compatibility)

const blockerOf = (
  descriptor: CompactPublicationDescriptor | undefined,
  isRevoked: boolean,
): InstallBlocker | undefined => {
  if (!descriptor) return 'missing-creator-proof'
  if (isRevoked) return 'revoked-publication'
  if (!isSupportedProfile(descriptor.packageProfile)) return 'unsupported-package-profile'
  return compareVersions(hubVersion, descriptor.minimumHubVersion) < 0 ? 'minimum-hub-version' : undefined
}

const toCard = (
  { thumbnail, ...card }: DisplayCard,
  minHubVersion: string,
  verified: VerifiedIndex | undefined,
): CatalogAddon => {
  const descriptor = verified?.descriptors.get(card.creatorPublicationId)
  if (verified && !(descriptor && agrees(card, descriptor))) {
    throw new Error(translate('Une fiche ne correspond pas à sa publication vérifiée. Actualisez le catalogue.'))
  }
  const blocker = blockerOf(descriptor, verified?.revoked.has(card.creatorPublicationId) === true)
  return {
    ...card,
    catalogCard: true,
    packageName: '',
    checksum: '',
    previewImage: thumbnail,
    hub: notInstallable(blocker, descriptor?.minimumHubVersion),
    package: {
      formatVersion: descriptor?.packageProfile ?? '',
      minHubVersion: descriptor?.minimumHubVersion ?? minHubVersion,
      downloadSizeBytes: card.downloadSizeBytes,
      downloadSizeMb: card.downloadSizeBytes / 1024 ** 2,
      dependencies: [],
      conflicts: [],
    },
    catalogEntry: descriptor && verified?.entryOf(descriptor, !blocker),
  }
}

const readyMessage = (count: number): string => {
  if (count === 0) return translate('Aucun add-on n’est encore disponible dans ce catalogue.')
  const plural = count > 1 ? 's' : ''
  return translate('{0} add-on{1} disponible{2}.', count, plural, plural)
}

const loadOnce = async (address: string): Promise<LoadedCatalog> => {
  const started = performance.now()
  try {
    const { document, url } = await fetchIndex(address, 'no-cache')
    const answer = requestSignedIndex(document)
    const index = readIndex(document)
    const verified = answer && (await readSignedIndex(index, await answer.catch(asRefusal)))
    const addons = index.addons.map((card) => toCard(card, index.minHubVersion, verified))
    return {
      status: 'ready',
      addons,
      creatorTrustVerified: verified !== undefined,
      sourceLabel: index.source.name,
      url,
      catalogVersion: index.catalogVersion,
      message: readyMessage(addons.length),
    }
  } finally {
    recordTiming('catalogue', performance.now() - started)
  }
}

export const fetchDisplayCatalog = async (address = defaultCatalogUrl): Promise<LoadedCatalog> => {
  const url = normalizeCatalogIndexUrl(address)
  try {
    return await loadOnce(url).catch((failure: unknown) => {
      if (failure instanceof CatalogChangedError) return loadOnce(url)
      throw failure
    })
  } catch (failure) {
    return { ...fallbackStatus(url, await explained(failure)), addons: [] }
  }
}
