// The published catalogue: which add-on versions exist, which are revoked, and the signed documents.
// Tests may change any of it, also into what the Hub has to refuse.

import { merge } from './merge.mjs'
import { chunksOf, fileBody } from './responses.mjs'
import { origin, settings } from './settings.mjs'
import { sha256, sha256OfChunks, signature } from './signing.mjs'
import { makePackage } from './world/package.mjs'
import { picture } from './world/pictures.mjs'
import { card, descriptor, envelope, packageUrl, publicationPayload } from './world/publication.mjs'
import { release } from './world/release.mjs'

const catalogId = 'talvena-production'
const pictureWidth = 1280
const thumbnailWidth = 480
const maxCachedArchives = 4

export async function createCatalog(addons) {
  // The Hub refuses a sequence below one that it has seen, also in an earlier run, so sequences come from the clock.
  let sequence = Date.now()
  let documents
  let indexChanges = {}
  const entries = new Map() // publication id → { release, payload, bytes, descriptor, card, archiveFile? }
  const offered = new Map() // add-on id → the publication id of its card
  const revoked = new Set()
  const archives = new Map()
  const drawings = new Map() // digest of a picture → the arguments that draw it
  const drawn = new Map() // the same arguments as JSON → a promise of the picture's metadata
  const pictureFiles = new Map() // address → { sha256, mimeType }

  async function drawOnce(drawing, width, format) {
    const bytes = await picture(drawing, width, format)
    const digest = sha256(bytes)
    drawings.set(digest, [drawing, width, format])
    return { sha256: digest, byteSize: bytes.length, width, height: (width * 9) / 16, mimeType: `image/${format}` }
  }

  function pictureMetadata(...drawing) {
    const name = JSON.stringify(drawing)
    if (!drawn.has(name)) drawn.set(name, drawOnce(...drawing))
    return drawn.get(name)
  }

  // Screenshots of liveries are WebP and all others PNG, so that both formats occur.
  const draw = ({ type, pictures }) =>
    Promise.all(
      pictures.map(async ([scene, palette, seed, altText]) => {
        const drawing = { scene, palette, seed }
        const [facts, thumbnail] = await Promise.all([
          pictureMetadata(drawing, pictureWidth, type === 'livery' ? 'webp' : 'png'),
          pictureMetadata(drawing, thumbnailWidth, 'webp'),
        ])
        return { ...facts, altText, thumbnail }
      }),
    )

  function publish(made, pictures) {
    const { archive, installation, manifest, packageNames } = makePackage(made)
    const packageByteSize = archive.reduce((size, piece) => size + piece.length, 0)
    const facts = {
      packageSha256: sha256OfChunks(archive),
      packageByteSize,
      canonicalManifestSha256: sha256(manifest),
      installation,
    }
    const payload = publicationPayload(made, facts, pictures)
    for (const { publishedArtifact, publishedThumbnailArtifact: thumbnail, ...screenshot } of payload.screenshots) {
      pictureFiles.set(publishedArtifact.publicUrl, screenshot)
      pictureFiles.set(thumbnail.publicUrl, thumbnail)
    }
    entries.set(made.publicationId, { release: made, card: card(made, payload, packageNames), ...signed(payload) })
    offered.set(made.addonId, made.publicationId)
  }

  function signed(payload, { key, signature: changes } = {}) {
    const bytes = Buffer.from(JSON.stringify(envelope(payload, signature(payload, key, changes))))
    return { payload, bytes, descriptor: descriptor(payload, bytes) }
  }

  function changed() {
    sequence++
    documents = undefined
  }

  function currentDocuments() {
    if (documents) return documents
    const generatedAt = new Date().toISOString()
    const payload = merge(
      {
        issuer: 'talvena',
        catalogId,
        sequence,
        generatedAt,
        legacyCatalogRawSha256: sha256('raw'),
        legacyCatalogCanonicalSha256: sha256('canonical'),
        publications: [...entries.values()].map((entry) => entry.descriptor),
        revokedPublicationIds: [...revoked],
      },
      indexChanges.payload ?? {},
    )
    const index = Buffer.from(
      JSON.stringify({
        schemaVersion: 'talvena-catalog-index-1',
        catalogId: payload.catalogId,
        signedPayload: payload,
        signature: signature(payload, indexChanges.key, indexChanges.signature),
      }),
    )
    const display = Buffer.from(
      JSON.stringify({
        schemaVersion: 'creator-display-catalog-index-1',
        catalogVersion: String(payload.sequence),
        generatedAt,
        minHubVersion: settings.version,
        source: { name: 'Talvena', baseUrl: origin.web, environment: 'production' },
        creatorCatalogUrl: `${origin.api}/api/v2/creator/catalog-index.json`,
        creatorCatalogBinding: { catalogId: payload.catalogId, sequence: payload.sequence, sha256: sha256(index) },
        addons: [...offered.values()].map((publicationId) => entries.get(publicationId).card),
      }),
    )
    documents = { index, indexTag: sha256(index), display, displayTag: sha256(display) }
    return documents
  }

  function entry(publicationId) {
    const found = entries.get(publicationId)
    if (!found) throw new Error(`Unknown publication ${publicationId}.`)
    return found
  }

  const latestRelease = (slug) => [...entries.values()].findLast((each) => each.release.slug === slug)?.release

  const pictures = await Promise.all(addons.map(draw))
  addons.forEach((addon, i) => {
    const { revoked: withdrawn = [], earlier = [], version } = addon
    for (const each of [...withdrawn, ...earlier, version]) publish(release(addon, each), pictures[i])
    for (const each of withdrawn) revoked.add(release(addon, each).publicationId)
  })

  return {
    entries,
    documents: currentDocuments,
    pictureFile: (address) => pictureFiles.get(address),
    picture: (digest) => picture(...drawings.get(digest)),
    latestRelease,
    offered: (addonId) => entries.get(offered.get(addonId)),
    list: () =>
      [...entries.values()].map(({ release: { slug, name }, descriptor: line }) => ({
        slug,
        name,
        ...line,
        revoked: revoked.has(line.publicationId),
      })),

    // Archives are rebuilt on demand: the same release always gives the same bytes.
    archive(publicationId) {
      const { archiveFile, release: made } = entry(publicationId)
      if (archiveFile) return fileBody(archiveFile)
      const known = archives.get(publicationId) ?? Buffer.concat(makePackage(made).archive)
      archives.delete(publicationId)
      archives.set(publicationId, known)
      if (archives.size > maxCachedArchives) archives.delete(archives.keys().next().value)
      return known
    },

    // A new version of a known add-on, or a new add-on, described like those in world/.
    async release(changes) {
      const made = release({ ...latestRelease(changes.slug), ...changes })
      publish(made, await draw(made))
      changed()
      return made
    },

    // Re-signs a publication with changed members, another key or an archive from a file.
    change(
      publicationId,
      {
        payload: changes = {},
        key,
        signature: signatureChanges,
        descriptor: descriptorChanges = {},
        card: cardChanges = {},
        archiveFile,
      },
    ) {
      const found = entry(publicationId)
      const archive = archiveFile && fileBody(archiveFile)
      const digest = archive && sha256OfChunks(chunksOf(archive))
      const facts = archive
        ? {
            packageSha256: digest,
            packageByteSize: archive.length,
            publishedArtifact: { publicUrl: packageUrl(found.release, digest) },
          }
        : {}
      const made = signed(merge(merge(found.payload, facts), changes), { key, signature: signatureChanges })
      entries.set(publicationId, {
        ...found,
        ...made,
        archiveFile: archiveFile ?? found.archiveFile,
        descriptor: merge(made.descriptor, descriptorChanges),
        card: merge(found.card, cardChanges),
      })
      changed()
      return made.payload
    },

    // Overrides members of the signed index, its key or its signature from now on; {} restores them.
    changeIndex(changes) {
      indexChanges = changes
      changed()
    },

    revoke(publicationId) {
      entry(publicationId)
      revoked.add(publicationId)
      changed()
    },
  }
}
