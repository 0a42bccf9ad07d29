// The published catalogue as it stands: which add-on versions exist, which are revoked, and the documents that say so.

import { availableParallelism } from 'node:os'
import { origin, settings } from './settings.mjs'
import { sha256, sha256OfPieces, signature } from './signing.mjs'
import { uuid } from './world/identity.mjs'
import { makePackage } from './world/package.mjs'
import { picture } from './world/pictures.mjs'
import { card, descriptor, envelope, publicationPayload } from './world/publication.mjs'

const catalogId = 'talvena-production'
const pictureWidth = 1280, thumbnailWidth = 480
const keptArchives = 4

// One version of an add-on of the world, with its identities and what the add-on leaves out.
const release = (addon, version = addon.version) => ({
  dependencies: [], conflicts: [], folders: [{ folder: addon.slug, size: addon.size }], ...addon, version,
  addonId: uuid('add-on', addon.slug),
  addonVersionId: uuid('version', addon.slug, version),
  publicationId: uuid('publication', addon.slug, version),
})

export async function createCatalog(addons) {
  // The Hub refuses a sequence that it has seen pass, also one of an earlier run: time gives ever greater ones.
  let sequence = Date.now()
  let documents
  const entries = new Map()                                      // publication id → { release, payload, bytes, descriptor, card }
  const offered = new Map()                                      // add-on id → the publication id of its card
  const revoked = new Set(), archives = new Map()
  const drawings = new Map()                                     // PNG digest → what is drawn
  const drawn = new Map()                                        // what is drawn → its facts, promised

  async function drawOnce(drawing) {
    const bytes = await picture(drawing, pictureWidth), digest = sha256(bytes)
    drawings.set(digest, drawing)
    return { sha256: digest, byteSize: bytes.length, width: pictureWidth, height: (pictureWidth * 9) / 16 }
  }

  async function draw([scene, palette, seed, altText]) {
    const name = `${scene} ${palette} ${seed}`
    if (!drawn.has(name)) drawn.set(name, drawOnce({ scene, palette, seed }))
    return { ...await drawn.get(name), altText }
  }

  function publish(made, pictures) {
    const { archive, installation, canonicalManifestSha256, packageNames } = makePackage(made)
    const packageByteSize = archive.reduce((size, piece) => size + piece.length, 0)
    const facts = { packageSha256: sha256OfPieces(archive), packageByteSize, canonicalManifestSha256, installation }
    const payload = publicationPayload(made, facts, pictures)
    const bytes = Buffer.from(JSON.stringify(envelope(payload)))
    entries.set(made.publicationId, { release: made, payload, bytes, descriptor: descriptor(payload, bytes), card: card(made, payload, packageNames) })
    offered.set(made.addonId, made.publicationId)
  }

  function publishAll(addon, pictures) {
    const { revoked: withdrawn = [], earlier = [] } = addon
    for (const version of withdrawn) revoked.add(release(addon, version).publicationId)
    for (const version of [...withdrawn, ...earlier, addon.version]) publish(release(addon, version), pictures)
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
      addons: [...offered.values()].map(publicationId => entries.get(publicationId).card),
    }))
    documents = { index, indexTag: sha256(index), display, displayTag: sha256(display) }
    return documents
  }

  const pictures = await Promise.all(addons.map(addon => Promise.all(addon.pictures.map(draw))))
  addons.forEach((addon, i) => publishAll(addon, pictures[i]))
  return {
    entries,
    revoked,
    documents: written,
    picture: digest => drawings.has(digest) ? picture(drawings.get(digest), pictureWidth) : undefined,
    thumbnail: digest => drawings.has(digest) ? picture(drawings.get(digest), thumbnailWidth) : undefined,

    // Archives are made again when they are asked for: the same release always gives the same bytes.
    archive(publicationId) {
      const known = archives.get(publicationId) ?? Buffer.concat(makePackage(entries.get(publicationId).release).archive)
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
