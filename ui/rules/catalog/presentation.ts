// The long description of an add-on, which lies on the maker's site and is not signed. It is fetched only under verified
// identities, must answer exactly what was asked, and any doubt leaves the catalogue's summary in place.

import * as v from 'valibot'
import { resolveLocale } from '../../i18n/language'
import { isCutShort, isJson, readBodyLimited } from '../../lib/read-body'
import { hosts } from '../../lib/settings'
import { parseUrl } from '../../lib/url'
import { isUuidLower } from '../../lib/uuid'
import { recordTiming } from '../support/timings'
import type { CatalogAddon } from './addon'
import { isDescriptionSizeAllowed } from './sanitize-description'
import { read } from './values'

type PresentationRequest = {
  key: string
  url: string
  addonId: string
  addonVersionId: string
  publicationId: string
  language: string
}
export type AddonPresentation = { description: string; descriptionHtml?: string }

const origin = (host: string) => `https://${host}`
const pageOrigins = [hosts.web, hosts.bare, hosts.staging].map(origin)
const allowedOrigins = [origin(hosts.api), ...pageOrigins]
const maxBytes = 512_000
const timeoutMs = 8000

// ---- what to ask for ---------------------------------------------------------------------------------------------

type Identity = Pick<PresentationRequest, 'addonId' | 'addonVersionId' | 'publicationId'>

/** The ids under which the add-on was verified; nothing when its parts do not agree. */
export const verifiedIdentity = (addon: CatalogAddon): Identity | undefined => {
  const { creatorPublicationId, creatorAddonVersionId, catalogEntry: entry } = addon
  const { publicationEnvelope: envelope, catalogTrustId } = addon.package
  const proof = envelope
    ? { ...envelope.signedPayload.packageIdentity, publicationId: envelope.publicationId, trustId: catalogTrustId }
    : entry?.eligible
      ? { ...entry.descriptor, trustId: entry.indexTrustId }
      : undefined
  if (!proof) return undefined
  const agrees =
    proof.trustId?.trim() &&
    proof.addonId === addon.id &&
    proof.version === addon.version &&
    proof.publicationId === creatorPublicationId &&
    proof.addonVersionId === creatorAddonVersionId
  return agrees && [proof.addonId, proof.addonVersionId, proof.publicationId].every(isUuidLower) ? proof : undefined
}

const siteOrigin = (catalogUrl: string): string | undefined => {
  const url = /[\u0000-\u0020\u007f\\]/.test(catalogUrl) ? undefined : parseUrl(catalogUrl)
  return url && !url.username && !url.password && allowedOrigins.includes(url.origin) ? url.origin : undefined
}

export const buildPresentationRequest = (addon: CatalogAddon, catalogUrl: string): PresentationRequest | undefined => {
  const identity = verifiedIdentity(addon)
  const site = siteOrigin(catalogUrl)
  if (!identity || !site) return undefined
  const { addonId, addonVersionId, publicationId } = identity
  const language = resolveLocale()
  const query = new URLSearchParams({ publicationId, addonVersionId, language })
  const url = `${site}/api/index.php/v1/talvena-hub/public-addons/${addonId}/presentation?${query}`
  const content = addon.catalogEntry?.snapshotKey ?? addon.package.publicationEnvelope?.signedPayload.packageSha256
  return { key: `${url}\n${content}`, url, addonId, addonVersionId, publicationId, language }
}

export const addonWebPageUrl = (addon: CatalogAddon, catalogUrl: string): string | undefined => {
  const request = buildPresentationRequest(addon, catalogUrl)
  if (!request) return undefined
  const { origin: asked } = new URL(request.url)
  const site = asked === origin(hosts.api) ? origin(hosts.web) : asked
  const language = request.language === 'fr-FR' ? 'fr' : 'en'
  return pageOrigins.includes(site) ? `${site}/${language}/addons-msfs/${addon.id}` : undefined
}

// ---- the answer ----------------------------------------------------------------------------------------------------

const description = v.custom<string>(isDescriptionSizeAllowed)

const presentation = ({ addonId, addonVersionId, publicationId, language }: PresentationRequest) =>
  v.object({
    schemaVersion: v.literal('talvena-addon-presentation-1'),
    addonId: v.literal(addonId),
    addonVersionId: v.literal(addonVersionId),
    publicationId: v.literal(publicationId),
    language: v.literal(language),
    description: v.pipe(description, v.regex(/\S/)),
    descriptionHtml: v.optional(description),
  })

const load = async (
  request: PresentationRequest,
  signal: AbortSignal,
  cache: RequestCache,
): Promise<AddonPresentation | undefined> => {
  const response = await fetch(request.url, {
    credentials: 'omit',
    redirect: 'error',
    cache,
    referrerPolicy: 'no-referrer',
    headers: { Accept: 'application/vnd.api+json, application/json' },
    signal,
  })
  if (!response.ok || !isJson(response)) {
    await response.body?.cancel()
    return undefined
  }
  try {
    const answer = read(presentation(request), JSON.parse(await readBodyLimited(response, maxBytes)))
    return answer && { description: answer.description, descriptionHtml: answer.descriptionHtml }
  } catch (failure) {
    if (cache === 'reload' || !isCutShort(failure)) throw failure
    return load(request, signal, 'reload')
  }
}

/** Never fails: whatever goes wrong answers nothing. */
export const fetchAddonPresentation = async (
  request: PresentationRequest,
  signal: AbortSignal,
): Promise<AddonPresentation | undefined> => {
  const started = performance.now()
  try {
    return await load(request, AbortSignal.any([signal, AbortSignal.timeout(timeoutMs)]), 'no-cache')
  } catch {
    return undefined
  } finally {
    recordTiming('description', performance.now() - started)
  }
}
