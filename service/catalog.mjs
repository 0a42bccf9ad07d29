// The published catalogue as it stands: which add-on versions exist, which are revoked, and the documents that say so.

import { availableParallelism } from 'node:os'
import { origin, settings } from './settings.mjs'
import { sha256, signature } from './signing.mjs'
import { uuid } from './world/identity.mjs'
import { makePackage } from './world/package.mjs'
import { picture } from './world/pictures.mjs'
import { card, descriptor, envelope, publicationPayload } from './world/publication.mjs'

const catalogId = 'talvena-production'
const pictureWidth = 1280, thumbnailWidth = 480
const keptArchives = 4

// Completes an add-on of the world with what follows from its name and version.
const release = addon => ({
  dependencies: [], conflicts: [], folders: [{ folder: addon.slug, slug: addon.slug, size: addon.size * 1024 }], ...addon,
  addonId: uuid('add-on', addon.slug),
  addonVersionId: uuid('version', addon.slug, addon.version),
  publicationId: uuid('publication', addon.slug, addon.version),
})

export async function createCatalog(addons) {
  // The Hub refuses a sequence that it has seen pass, also one of an earlier run: time gives ever greater ones.
  let sequence = Date.now()
  let documents
  const entries = new Map(), revoked = new Set(), drawings = new Map(), archives = new Map()

  async function draw([scene, palette, seed, altText]) {
    const drawing = { scene, palette, seed }, bytes = await picture(drawing, pictureWidth)
    const facts = { sha256: sha256(bytes), byteSize: bytes.length, width: pictureWidth, height: (pictureWidth * 9) / 16 }
    drawings.set(facts.sha256, drawing)
    return { ...facts, altText }
  }

  async function publish(addon) {
    return enter(release(addon), await Promise.all(addon.pictures.map(draw)))
  }

  function enter(made, pictures) {
    const { archive, installation, canonicalManifestSha256, packageNames } = makePackage(made)
    const facts = { packageSha256: sha256(archive), packageByteSize: archive.length, canonicalManifestSha256, installation }
    const payload = publicationPayload(made, facts, pictures)
    const bytes = Buffer.from(JSON.stringify(envelope(payload)))
    entries.set(made.publicationId, { release: made, payload, bytes, descriptor: descriptor(payload, bytes), card: card(made, payload, packageNames) })
    changed()
    return made.publicationId
  }

  function changed() {
    sequence++
    documents = undefined
  }

  function written() {
    if (documents) return documents
    const generatedAt = new Date().toISOString()
    const payload = {
      issuer: 'talvena', catalogId, sequence, generatedAt,
      legacyCatalogRawSha256: sha256('raw'), legacyCatalogCanonicalSha256: sha256('canonical'),
      publications: [...entries.values()].map(entry => entry.descriptor),
      revokedPublicationIds: [...revoked],
    }
    const index = Buffer.from(JSON.stringify({ schemaVersion: 'talvena-catalog-index-1', catalogId, signedPayload: payload, signature: signature(payload) }))
    const display = Buffer.from(JSON.stringify({
      schemaVersion: 'creator-display-catalog-index-1',
      catalogVersion: String(sequence),
      generatedAt,
      minHubVersion: settings.version,
      source: { name: 'Talvena', baseUrl: origin.web, environment: 'production' },
      creatorCatalogUrl: `${origin.api}/api/v2/creator/catalog-index.json`,
      creatorCatalogBinding: { catalogId, sequence, sha256: sha256(index) },
      addons: [...entries.values()].map(entry => entry.card),
    }))
    documents = { index, display }
    return documents
  }

  const pictures = await Promise.all(addons.map(addon => Promise.all(addon.pictures.map(draw))))
  addons.forEach((addon, i) => enter(release(addon), pictures[i]))
  return {
    entries,
    revoked,
    publish,
    index: () => written().index,
    display: () => written().display,
    picture: digest => drawings.has(digest) ? picture(drawings.get(digest), pictureWidth) : undefined,
    thumbnail: digest => drawings.has(digest) ? picture(drawings.get(digest), thumbnailWidth) : undefined,

    // Archives are made again when they are asked for: the same release always gives the same bytes.
    archive(publicationId) {
      const known = archives.get(publicationId) ?? makePackage(entries.get(publicationId).release).archive
      archives.delete(publicationId)
      archives.set(publicationId, known)
      if (archives.size > keptArchives) archives.delete(archives.keys().next().value)
      return known
    },

    revoke(publicationId) {
      revoked.add(publicationId)
      changed()
    },
  }
}
