// The signed index as the page checks it, once the native side has verified its signature.
import * as v from 'valibot'
import { maxAddons } from './display-index'
import { compatibility } from './simulators'
import { identifier, isUnique, jsonObject, list, sha256, text, wholeNumber } from './values'

export const maxEnvelopeBytes = 4 * 1024 * 1024

const descriptor = v.object({
  publicationId: identifier,
  addonId: identifier,
  addonVersionId: identifier,
  version: text(191),
  envelopeSha256: sha256,
  envelopeByteSize: wholeNumber(1, maxEnvelopeBytes),
  packageProfile: text(64),
  minimumHubVersion: text(191),
  compatibility,
})
export type CompactPublicationDescriptor = v.InferOutput<typeof descriptor>

const signedPayload = v.pipe(
  v.object({
    issuer: v.literal('talvena'),
    catalogId: identifier,
    sequence: wholeNumber(1),
    generatedAt: text(64),
    legacyCatalogRawSha256: sha256,
    legacyCatalogCanonicalSha256: sha256,
    publications: list(descriptor, 0, maxAddons),
    revokedPublicationIds: v.pipe(list(v.string(), 0, maxAddons), v.check(isUnique)),
  }),
  v.check(({ publications, revokedPublicationIds }) => {
    const published = new Set(publications.map(({ publicationId }) => publicationId))
    const revoked = new Set(revokedPublicationIds)
    const live = publications.filter(({ publicationId }) => !revoked.has(publicationId))
    return (
      published.size === publications.length &&
      revokedPublicationIds.every((id) => published.has(id)) &&
      isUnique(live.map(({ addonId, version }) => `${addonId}\n${version}`))
    )
  }),
)

export const compactCatalog = v.pipe(
  v.object({
    schemaVersion: v.literal('talvena-catalog-index-1'),
    catalogId: identifier,
    signedPayload,
    signature: jsonObject,
  }),
  v.check((index) => index.signedPayload.catalogId === index.catalogId),
)
