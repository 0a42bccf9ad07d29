// Documents of a small catalogue, as the service writes them; for tests.
import { createHash } from 'node:crypto'
import { hosts } from '../../../lib/settings'

export const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')
export const uuid = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

const digest = 'a'.repeat(64)
const indexUrl = `https://${hosts.api}/api/v2/creator/catalog-index.json`

/** Installation contracts of the four profiles, each the smallest that is sound. */
export const contracts = {
  'tvpkg-1': {
    profile: 'tvpkg-1',
    rootFolder: 'pkg',
    targets: ['msfs-2024-community'],
    requiredFiles: ['manifest.json', 'layout.json'],
    dependencies: [] as object[],
    conflicts: [] as object[],
  },
  'install-recipe-1': {
    profile: 'install-recipe-1',
    rootFolder: 'pkg',
    targets: ['msfs-2024-community'],
    dependencies: [],
    conflicts: [],
    recipeId: uuid(1),
    recipeRevision: 1,
    recipeSha256: digest,
    managedFilePolicy: 'track-every-file',
    updatePolicy: 'replace-managed-files',
    uninstallPolicy: 'remove-managed-files-only',
    operations: [{ operation: 'copy-tree', source: 'in', target: 'msfs-2024-community', destination: 'pkg' }],
    requiredFiles: ['manifest.json', 'layout.json'].map((path) => ({
      path,
      phase: 'installed',
      target: 'msfs-2024-community',
      sha256: digest,
    })),
  },
  'tvpkg-2': {
    profile: 'tvpkg-2',
    targets: ['msfs-2024-community'],
    dependencies: [],
    conflicts: [],
    packageMappings: [{ source: '.', target: 'msfs-2024-community', destination: 'pkg' }],
    requiredFiles: ['pkg/manifest.json', 'pkg/layout.json'].map((path) => ({
      path,
      phase: 'installed',
      target: 'msfs-2024-community',
    })),
  },
}
export const recipeV2 = {
  ...contracts['install-recipe-1'],
  ...contracts['tvpkg-2'],
  profile: 'install-recipe-2',
  rootFolder: undefined,
}

const compatibilityFor = ({ targets }: Contract) => ({
  schemaVersion: 'compatibility-1',
  simulators: (targets as string[]).map((target) => {
    const [, release, installationRoot] = target.split('-')
    return { family: 'microsoft-flight-simulator', release, installationRoot }
  }),
})

export type Contract = { profile: string; [member: string]: unknown }

export const makeEnvelope = (number: number, installation: Contract = contracts['tvpkg-1']) => ({
  schemaVersion: installation.profile.endsWith('-2') ? 'publication-envelope-2' : 'publication-envelope-1',
  publicationId: uuid(1000 + number),
  signedPayload: {
    issuer: 'talvena',
    publicationId: uuid(1000 + number),
    packageIdentity: { addonId: uuid(number), addonVersionId: uuid(2000 + number), version: '1.0.0' },
    packageProfile: installation.profile,
    minimumHubVersion: '1.0.12',
    packageSha256: digest,
    packageByteSize: 5 * 1024 ** 2,
    canonicalManifestSha256: digest,
    publishedArtifact: { publicUrl: `https://${hosts.api}/package.tvpkg` },
    compatibility: compatibilityFor(installation),
    sourceCandidate: { candidateRunId: 'a', artifactId: 'b', manifestArtifactId: 'c' },
    verification: { verificationRunId: 'a', artifactId: 'b', sha256: digest, hubTestRunId: 'd' },
    screenshots: [
      {
        screenshotId: 's',
        position: 1,
        primary: true,
        altText: 'A runway',
        sha256: digest,
        byteSize: 1000,
        width: 1280,
        height: 720,
        mimeType: 'image/png',
        publishedArtifact: {
          artifactId: 'p',
          artifactClass: 'screenshot-public',
          publicUrl: `https://${hosts.web}/images/1.png`,
        },
      },
    ],
    installation,
  },
  signature: { algorithm: 'Ed25519', canonicalization: 'RFC8785', keyId: 'k', signedPayloadSha256: digest, value: 'v' },
})

type Envelope = ReturnType<typeof makeEnvelope>

const makeCard = ({ signedPayload: signed }: Envelope) => ({
  id: signed.packageIdentity.addonId,
  creatorPublicationId: signed.publicationId,
  creatorAddonVersionId: signed.packageIdentity.addonVersionId,
  slug: 'an-addon',
  name: `Add-on ${Number(signed.packageIdentity.addonId.slice(-6))}`,
  author: 'An author',
  version: signed.packageIdentity.version,
  updatedAt: '2026-12-01T10:00:00Z',
  summary: 'In a line.',
  region: 'Alpes',
  type: 'scenery',
  compatibility: [...new Set(signed.compatibility.simulators.map(({ release }) => `msfs-${release}`))],
  tags: ['montagne'],
  downloadSizeBytes: signed.packageByteSize,
})

/** The three kinds of documents, each naming the exact text of the next. */
export const makeCatalog = (envelopes: Envelope[], { sequence = 1, revoked = [] as string[] } = {}) => {
  const publications = new Map(envelopes.map((envelope) => [envelope.publicationId, JSON.stringify(envelope)]))
  const compact = {
    schemaVersion: 'talvena-catalog-index-1',
    catalogId: 'catalog',
    signedPayload: {
      issuer: 'talvena',
      catalogId: 'catalog',
      sequence,
      generatedAt: '2026-12-01T10:00:00Z',
      legacyCatalogRawSha256: digest,
      legacyCatalogCanonicalSha256: digest,
      publications: envelopes.map(({ publicationId, signedPayload: signed }) => ({
        publicationId,
        ...signed.packageIdentity,
        envelopeSha256: sha256(publications.get(publicationId) ?? ''),
        envelopeByteSize: Buffer.byteLength(publications.get(publicationId) ?? ''),
        packageProfile: signed.packageProfile,
        minimumHubVersion: signed.minimumHubVersion,
        compatibility: signed.compatibility,
      })),
      revokedPublicationIds: revoked,
    },
    signature: {},
  }
  const compactText = JSON.stringify(compact)
  const display = {
    schemaVersion: 'creator-display-catalog-index-1',
    catalogVersion: `catalog-${sequence}`,
    generatedAt: '2026-12-01T10:00:00Z',
    minHubVersion: '1.0.0',
    source: { name: 'Talvena', baseUrl: `https://${hosts.web}`, environment: 'test' },
    creatorCatalogUrl: indexUrl,
    creatorCatalogBinding: { catalogId: 'catalog', sequence, sha256: sha256(compactText) },
    addons: envelopes.map(makeCard),
  }
  const trust = {
    trustId: `trust-${sequence}`,
    mode: 'signed',
    keyId: 'k',
    addonBindingCount: envelopes.length,
    catalogId: 'catalog',
    sequence,
    revokedPublicationIds: revoked,
  }
  return { display, compactText, publications, trust, indexUrl }
}
export type Catalog = ReturnType<typeof makeCatalog>
