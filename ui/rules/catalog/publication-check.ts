// The structure of a publication envelope. The native side verifies its signature; a document that fails here is never
// offered for installing.

import * as v from 'valibot'
import { parseUrl } from '../../lib/url'
import { isUuidAnyCase } from '../../lib/uuid'
import { installationContract } from './install-contract'
import { compatibility, hasSameMembers, logicalTargetsOf } from './simulators'
import { isUnique, list, read, sha256, wholeNumber } from './values'

const megabyte = 1024 * 1024

const thumbnail = v.strictObject({
  artifactId: v.custom<string>(isUuidAnyCase),
  artifactClass: v.literal('screenshot-thumbnail-public'),
  mimeType: v.literal('image/webp'),
  sha256,
  byteSize: wholeNumber(1, megabyte / 2),
  width: wholeNumber(1, 512),
  height: wholeNumber(1, 512),
  publicUrl: v.string(),
})

const screenshot = v.object({
  screenshotId: v.string(),
  position: wholeNumber(1, 50),
  primary: v.boolean(),
  altText: v.string(),
  width: wholeNumber(1, 12_000),
  height: wholeNumber(1, 12_000),
  mimeType: v.picklist(['image/png', 'image/webp']),
  sha256,
  byteSize: wholeNumber(1, 50 * megabyte),
  publishedArtifact: v.object({
    artifactId: v.string(),
    artifactClass: v.literal('screenshot-public'),
    publicUrl: v.string(),
  }),
  publishedThumbnailArtifact: v.optional(thumbnail),
})
export type Screenshot = v.InferOutput<typeof screenshot>

const verificationRun = { verificationRunId: v.string(), artifactId: v.string(), sha256: v.string() }
const absent = v.optional(v.never())
const verification = v.union([
  v.object({ ...verificationRun, hubTestRunId: v.string(), nativeHubTest: absent }),
  v.object({
    ...verificationRun,
    hubTestRunId: absent,
    nativeHubTest: v.strictObject({ approvalDecisionId: v.string(), status: v.literal('not-performed') }),
  }),
])

const signedPayload = v.object({
  issuer: v.literal('talvena'),
  publicationId: v.string(),
  approvalDecisionId: v.optional(v.unknown()),
  packageIdentity: v.object({ addonId: v.string(), addonVersionId: v.string(), version: v.string() }),
  packageProfile: v.string(),
  minimumHubVersion: v.string(),
  canonicalManifestSha256: v.string(),
  packageSha256: v.string(),
  packageByteSize: v.number(),
  publishedArtifact: v.object({ publicUrl: v.string() }),
  sourceCandidate: v.object({ candidateRunId: v.string(), artifactId: v.string(), manifestArtifactId: v.string() }),
  verification,
  installation: installationContract,
  compatibility,
  screenshots: list(screenshot, 1, 50),
})
type SignedPayload = v.InferOutput<typeof signedPayload>

const profilesOf = {
  'publication-envelope-1': ['tvpkg-1', 'install-recipe-1'],
  'publication-envelope-2': ['tvpkg-2', 'install-recipe-2'],
}

/** Pictures that the service makes itself have one place each, named by what they hold. */
const isStoredAt = (address: string, path: string): boolean => {
  const url = parseUrl(address)
  return url !== undefined && url.href === `https://${url.hostname}${path}`
}

const isPlaced = (picture: Screenshot, publicationId: string): boolean => {
  const folder = `/api/v2/creator/objects/screenshots/${publicationId}`
  const position = String(picture.position).padStart(2, '0')
  const { publicUrl } = picture.publishedArtifact
  const small = picture.publishedThumbnailArtifact
  return (
    (picture.mimeType === 'image/png'
      ? parseUrl(publicUrl)?.pathname.endsWith('.png') === true
      : isStoredAt(publicUrl, `${folder}/${position}-${picture.sha256}.webp`)) &&
    (!small ||
      (small.width <= picture.width &&
        small.height <= picture.height &&
        isStoredAt(small.publicUrl, `${folder}/thumbnails/${position}-${small.sha256}.webp`)))
  )
}

const isTestStated = ({ verification, packageProfile, approvalDecisionId }: SignedPayload): boolean =>
  !verification.nativeHubTest ||
  (packageProfile === 'install-recipe-2' && verification.nativeHubTest.approvalDecisionId === approvalDecisionId)

const publicationEnvelope = v.pipe(
  v.object({
    schemaVersion: v.picklist(['publication-envelope-1', 'publication-envelope-2']),
    publicationId: v.string(),
    signedPayload,
    signature: v.object({
      algorithm: v.literal('Ed25519'),
      canonicalization: v.literal('RFC8785'),
      keyId: v.string(),
      signedPayloadSha256: v.string(),
      value: v.string(),
    }),
  }),
  v.check(({ schemaVersion, publicationId, signedPayload: signed }) => {
    const targets = logicalTargetsOf(signed.compatibility)
    return (
      signed.publicationId === publicationId &&
      signed.packageProfile === signed.installation.profile &&
      profilesOf[schemaVersion].includes(signed.packageProfile) &&
      isTestStated(signed) &&
      isUnique(targets) &&
      hasSameMembers(targets, signed.installation.targets) &&
      signed.screenshots.every((picture) => isPlaced(picture, publicationId))
    )
  }),
)
export type PublicationEnvelope = v.InferOutput<typeof publicationEnvelope>

export const isPublicationEnvelope = (value: unknown): value is PublicationEnvelope =>
  read(publicationEnvelope, value) !== undefined
