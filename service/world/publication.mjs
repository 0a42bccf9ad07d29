// The signed publication of one add-on version, its descriptor in the compact index and its card in the display index.

import { origin, settings } from '../settings.mjs'
import { sha256 } from '../signing.mjs'
import { uuid } from './identity.mjs'
import { simulatorOf } from './package.mjs'

const simulator = (target) => ({
  family: 'microsoft-flight-simulator',
  release: simulatorOf(target).slice(-4),
  installationRoot: target.endsWith('community2024') ? 'community2024' : 'community',
})

// Most versions were tested in the Hub; some were approved without.
function verification({ untested }, part) {
  const report = { verificationRunId: part('verification'), artifactId: part('report'), sha256: sha256(part('report')) }
  if (!untested) return { verification: { ...report, hubTestRunId: part('test') } }
  const approvalDecisionId = part('approval')
  return {
    approvalDecisionId,
    verification: { ...report, nativeHubTest: { status: 'not-performed', approvalDecisionId } },
  }
}

export const packageUrl = ({ addonId, publicationId }, digest) =>
  `${origin.api}/api/v2/creator/objects/packages/${addonId}/${publicationId}/${digest}.tvpkg`

function screenshot({ publicationId }, part, { altText, thumbnail, ...picture }, i) {
  const folder = `${origin.web}/api/v2/creator/objects/screenshots/${publicationId}`
  const fileName = ({ sha256: digest, mimeType }) =>
    `${String(i + 1).padStart(2, '0')}-${digest}.${mimeType.slice('image/'.length)}`
  return {
    screenshotId: part('screenshot', i),
    position: i + 1,
    primary: i === 0,
    altText,
    ...picture,
    publishedArtifact: {
      artifactId: part('picture', i),
      artifactClass: 'screenshot-public',
      publicUrl: `${folder}/${fileName(picture)}`,
    },
    publishedThumbnailArtifact: {
      artifactId: part('thumbnail', i),
      artifactClass: 'screenshot-thumbnail-public',
      ...thumbnail,
      publicUrl: `${folder}/thumbnails/${fileName(thumbnail)}`,
    },
  }
}

// facts: { packageSha256, packageByteSize, canonicalManifestSha256, installation };
// pictures: { sha256, byteSize, width, height, mimeType, altText, thumbnail }, where the thumbnail has the first five.
export function publicationPayload(release, facts, pictures) {
  const part = (...names) => uuid(release.publicationId, ...names)
  return {
    issuer: 'talvena',
    publicationId: release.publicationId,
    packageIdentity: { addonId: release.addonId, addonVersionId: release.addonVersionId, version: release.version },
    packageProfile: release.profile,
    minimumHubVersion: release.minimumHubVersion ?? settings.version,
    ...facts,
    publishedArtifact: { publicUrl: packageUrl(release, facts.packageSha256) },
    compatibility: { schemaVersion: 'compatibility-1', simulators: release.targets.map(simulator) },
    sourceCandidate: { candidateRunId: part('run'), artifactId: part('package'), manifestArtifactId: part('manifest') },
    ...verification(release, part),
    screenshots: pictures.map((picture, i) => screenshot(release, part, picture, i)),
  }
}

export const envelope = (payload, signature) => ({
  schemaVersion: `publication-envelope-${payload.packageProfile.at(-1)}`,
  publicationId: payload.publicationId,
  signedPayload: payload,
  signature,
})

export const descriptor = (payload, bytes) => ({
  publicationId: payload.publicationId,
  addonId: payload.packageIdentity.addonId,
  addonVersionId: payload.packageIdentity.addonVersionId,
  version: payload.packageIdentity.version,
  envelopeSha256: sha256(bytes),
  envelopeByteSize: bytes.length,
  packageProfile: payload.packageProfile,
  minimumHubVersion: payload.minimumHubVersion,
  compatibility: payload.compatibility,
})

function cardPicture({ altText, publishedThumbnailArtifact: { publicUrl, width, height } }) {
  return { url: publicUrl, altText, width, height }
}

export const card = (release, payload, packageNames) => ({
  id: release.addonId,
  creatorPublicationId: release.publicationId,
  creatorAddonVersionId: release.addonVersionId,
  slug: release.slug,
  name: release.name,
  author: release.author,
  version: release.version,
  updatedAt: release.updatedAt,
  summary: release.summary,
  region: release.region,
  type: release.type,
  compatibility: [...new Set(release.targets.map(simulatorOf))],
  tags: release.tags,
  downloadSizeBytes: payload.packageByteSize,
  packageNames,
  thumbnail: cardPicture(payload.screenshots[0]),
})
