// Makes a card installable: its signed publication is fetched by the native side, and must be exactly the one that the
// card's entry in the signed index names.
import { fetchPublication } from '../../bridge/commands'
import type { CreatorPublicationResponse } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { sha256Hex } from '../../lib/digest'
import { Gate, shareRunning } from '../../lib/gate'
import { LruCache } from '../../lib/lru'
import { errorText, utf8Bytes } from '../../lib/text-rules'
import { type CatalogAddon, type CatalogEntry, entryKey, isHydratable, isUnhydratedCard } from './addon'
import { maxEnvelopeBytes } from './compact-index'
import { keepHydrated } from './keep-hydrated'
import { CatalogChangedError, type LoadedCatalog } from './load-catalog'
import { isPublicationEnvelope, type PublicationEnvelope } from './publication-check'
import { type Compatibility, logicalTargetsOf, simulatorsOf } from './simulators'

/** What a verified publication adds to its card. */
type Publication = Pick<CatalogAddon, 'compatibility' | 'checksum' | 'media' | 'hub' | 'package'>

const verified = new LruCache<Publication>(64, 16 * 1024 * 1024)
const shareRun = shareRunning<Publication>()
const gate = new Gate(4)

const signature = (compatibility: Compatibility) => logicalTargetsOf(compatibility).sort().join('|')

const isNamedBy = (envelope: PublicationEnvelope, card: CatalogAddon, { descriptor }: CatalogEntry): boolean => {
  const { packageIdentity, packageProfile, minimumHubVersion, compatibility } = envelope.signedPayload
  return (
    envelope.publicationId === descriptor.publicationId &&
    packageIdentity.addonId === card.id &&
    packageIdentity.addonVersionId === descriptor.addonVersionId &&
    packageIdentity.version === card.version &&
    packageProfile === descriptor.packageProfile &&
    minimumHubVersion === descriptor.minimumHubVersion &&
    signature(compatibility) === signature(descriptor.compatibility)
  )
}

const isTrusted = ({ trust, catalogUrl }: CreatorPublicationResponse, entry: CatalogEntry): boolean =>
  Boolean(trust.trustId) &&
  trust.catalogId === entry.catalogId &&
  trust.sequence >= entry.sequence &&
  !trust.revokedPublicationIds.includes(entry.descriptor.publicationId) &&
  catalogUrl === entry.indexUrl

/** Everything that could forbid installing was judged by then: the entry is eligible, and the envelope agrees with it. */
const installable = (
  card: CatalogAddon,
  envelope: PublicationEnvelope,
  { trust }: CreatorPublicationResponse,
): Publication => {
  const signed = envelope.signedPayload
  const { installation } = signed
  const digest = signed.packageSha256.replace(/^sha256-/i, '').toLowerCase()
  const place =
    'packageMappings' in installation
      ? { packageMappings: installation.packageMappings, rootFolder: installation.packageMappings[0]?.destination }
      : { rootFolder: installation.rootFolder }
  return {
    compatibility: simulatorsOf(signed.compatibility),
    checksum: `sha256-${digest}`,
    media: { screenshots: [...signed.screenshots].sort((a, b) => a.position - b.position) },
    hub: { installable: true },
    package: {
      ...card.package,
      ...place,
      formatVersion: installation.profile,
      minHubVersion: signed.minimumHubVersion,
      downloadUrl: new URL(signed.publishedArtifact.publicUrl, location.href).href,
      sha256: digest,
      downloadSizeBytes: signed.packageByteSize,
      downloadSizeMb: signed.packageByteSize / 1024 ** 2,
      requiredFiles: installation.profile === 'tvpkg-1' ? installation.requiredFiles : undefined,
      dependencies: installation.dependencies,
      conflicts: installation.conflicts,
      publicationEnvelope: envelope,
      catalogTrustId: trust.trustId,
    },
  }
}

const fetchVerified = async (card: CatalogAddon, entry: CatalogEntry): Promise<Publication> => {
  const { descriptor } = entry
  const answer = await fetchPublication(entry.indexTrustId, descriptor.publicationId)
  const bytes = utf8Bytes(answer.publicationJson)
  if (
    bytes !== descriptor.envelopeByteSize ||
    bytes > maxEnvelopeBytes ||
    (await sha256Hex(answer.publicationJson)) !== descriptor.envelopeSha256
  ) {
    throw new CatalogChangedError(translate('La publication a changé. Actualisez le catalogue avant de continuer.'))
  }
  const envelope: unknown = JSON.parse(answer.publicationJson)
  if (!isPublicationEnvelope(envelope) || !isNamedBy(envelope, card, entry) || !isTrusted(answer, entry)) {
    throw new Error(translate('L’identité de cet add-on n’a pas pu être vérifiée. Actualisez le catalogue.'))
  }
  return installable(card, envelope, answer)
}

export const hydrateCatalogAddon = async (card: CatalogAddon): Promise<CatalogAddon> => {
  if (!isUnhydratedCard(card)) return card
  const entry = card.catalogEntry
  if (!entry || !isHydratable(card)) throw new Error(card.hub.reason)

  const key = `${entryKey(card)}\0${entry.indexTrustId}`
  const publication =
    verified.get(key) ??
    (await shareRun(key, () =>
      gate.run(async () => {
        const fetched = await fetchVerified(card, entry)
        verified.set(key, fetched, entry.descriptor.envelopeByteSize)
        return fetched
      }),
    ))
  return { ...card, ...publication, catalogEntry: { ...entry, hydrated: true } }
}

// ---- stale trust -------------------------------------------------------------------------------------------------------

const staleTrust = new Set([
  'Catalog trust proof is missing; refresh the catalog before installing.',
  'Catalog trust proof is missing or expired.',
  'Catalog trust proof has expired; refresh the catalog before installing.',
  'Compact catalog changed; refresh before retrying.',
  'Publication is absent from the current compact catalog.',
  'This Creator publication has been revoked.',
])

const isTrustRefreshError = (failure: unknown): boolean =>
  failure instanceof CatalogChangedError || staleTrust.has(errorText(failure))

type Hydration = { addon?: CatalogAddon; refreshed?: LoadedCatalog }

/** Loads the catalogue again, once, when the card's signed index is no longer the present one. */
export const hydrateWithRefresh = async (
  card: CatalogAddon,
  reload: () => Promise<LoadedCatalog>,
  { forceRefresh = false, isCurrent = () => true }: { forceRefresh?: boolean; isCurrent?: () => boolean } = {},
): Promise<Hydration | undefined> => {
  if (!forceRefresh) {
    try {
      const addon = await hydrateCatalogAddon(card)
      return isCurrent() ? { addon } : undefined
    } catch (failure) {
      if (!isCurrent()) return undefined
      if (!isTrustRefreshError(failure)) throw failure
    }
  }
  const refreshed = await reload()
  if (!isCurrent()) return undefined
  if (refreshed.status !== 'ready') throw new Error(translate('Le catalogue n’a pas pu être actualisé.'))

  const renewed = refreshed.addons.find(({ id }) => id === card.id)
  if (!renewed || !isHydratable(renewed)) return { refreshed } // the new catalogue tells what became of it
  const addon = await hydrateCatalogAddon(renewed)
  if (!isCurrent()) return undefined
  return { addon, refreshed: { ...refreshed, addons: keepHydrated(refreshed.addons, [addon]) } }
}
