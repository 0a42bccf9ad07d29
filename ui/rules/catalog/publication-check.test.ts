import * as v from 'valibot'
import { describe, expect, test } from 'vitest'
import { installationContract } from './install-contract'
import { isPublicationEnvelope } from './publication-check'
import { type Contract, contracts, makeEnvelope, recipeV2, uuid } from './testing/documents'

const digest = 'b'.repeat(64)
const target = 'msfs-2024-community'
const [packageV1, recipeV1, packageV2] = [contracts['tvpkg-1'], contracts['install-recipe-1'], contracts['tvpkg-2']]
const { rootFolder: _, ...bundleRecipe } = recipeV2

const copy = (operation: 'copy-file' | 'copy-tree', destination: string) => ({
  operation,
  source: 'in',
  target,
  destination,
})
const installed = (path: string) => ({ path, phase: 'installed', target, sha256: digest })
const mapping = (source: string, destination: string, sourceId?: string) => ({ source, destination, target, sourceId })
const withFolders = (...mappings: ReturnType<typeof mapping>[]) => ({
  ...packageV2,
  packageMappings: JSON.parse(JSON.stringify(mappings)),
  requiredFiles: mappings.flatMap(({ destination }) =>
    ['manifest.json', 'layout.json'].map((name) => installed(`${destination}/${name}`)),
  ),
})

test.each<[string, boolean, object]>([
  ['a package', true, packageV1],
  ['a recipe', true, recipeV1],
  ['a bundle', true, packageV2],
  ['a recipe for a bundle', true, bundleRecipe],
  ['an unknown member', false, { ...packageV1, extra: 1 }],

  ['two simulators', true, { ...packageV1, targets: ['msfs-2020-community', 'msfs-2024-community2024'] }],
  ['one simulator twice', false, { ...packageV1, targets: [target, 'msfs-2024-community2024'] }],
  ['a device as folder', false, { ...packageV1, rootFolder: 'CON.txt' }],
  ['a folder that only begins like a device', true, { ...packageV1, rootFolder: 'console' }],
  ['a package without layout', false, { ...packageV1, requiredFiles: ['manifest.json'] }],
  [
    'one file in two spellings',
    false,
    { ...packageV1, requiredFiles: ['manifest.json', 'layout.json', 'Manifest.json'] },
  ],
  ['a file outside the package', false, { ...packageV1, requiredFiles: ['manifest.json', 'layout.json', '../x'] }],
  [
    'an add-on as dependency without id',
    false,
    { ...packageV1, dependencies: [{ id: 'd', label: 'D', kind: 'addon', required: true, note: '' }] },
  ],

  [
    'a tree over a file of it',
    false,
    { ...recipeV1, operations: [copy('copy-file', 'pkg/a.txt'), copy('copy-tree', 'pkg')] },
  ],
  [
    'a file over a tree',
    false,
    { ...recipeV1, operations: [copy('copy-tree', 'pkg'), copy('copy-file', 'pkg/a.txt')] },
  ],
  [
    'one destination in two spellings',
    false,
    { ...recipeV1, operations: [copy('copy-tree', 'pkg/a'), copy('copy-tree', 'pkg/A')] },
  ],
  [
    'a destination beside the package',
    false,
    { ...recipeV1, operations: [copy('copy-tree', 'pkg'), copy('copy-tree', 'pkg2')] },
  ],
  ['a file in the place of the package', false, { ...recipeV1, operations: [copy('copy-file', 'pkg')] }],
  [
    'a source from the folder of the Hub',
    false,
    { ...recipeV1, operations: [{ ...copy('copy-tree', 'pkg'), source: '_talvena/x' }] },
  ],
  ['a required file that nothing writes', false, { ...recipeV1, operations: [copy('copy-tree', 'pkg/sub')] }],
  [
    'a manifest of the Hub itself',
    false,
    { ...recipeV1, requiredFiles: [...recipeV1.requiredFiles, installed('talvena-install.json')] },
  ],

  ['two folders', true, withFolders(mapping('a', 'one'), mapping('b', 'two'))],
  ['two folders of one source', false, withFolders(mapping('a', 'one'), mapping('a/b', 'two'))],
  ['a folder with the name of Community', false, withFolders(mapping('.', 'Community2024'))],
  ['a source by its id', true, withFolders(mapping(`sources/${uuid(1)}/in`, 'one', uuid(1)))],
  ['a source elsewhere than its id says', false, withFolders(mapping(`src/${uuid(1)}`, 'one', uuid(1)))],
  ['a bundle with one required file', false, { ...packageV2, requiredFiles: [installed('pkg/manifest.json')] }],
  [
    'a required file outside every folder',
    false,
    { ...packageV2, requiredFiles: [...packageV2.requiredFiles, installed('other/x')] },
  ],
  ['an operation that no folder carries', false, { ...bundleRecipe, operations: [copy('copy-tree', 'other')] }],
])('%s: %s', (_, isSound, contract) => expect(v.is(installationContract, contract)).toBe(isSound))

test('checks 20,000 operations without quadratic time', () => {
  const files = Array.from({ length: 19_998 }, (_, i) => copy('copy-file', `pkg/folder ${i % 100}/file ${i}`))
  const operations = [...files, copy('copy-file', 'pkg/manifest.json'), copy('copy-file', 'pkg/layout.json')]
  expect(v.is(installationContract, { ...recipeV1, operations })).toBe(true)
})

describe('an envelope', () => {
  type Signed = ReturnType<typeof makeEnvelope>['signedPayload']
  const webp = (query = '') => ({
    mimeType: 'image/webp',
    publishedArtifact: {
      artifactId: 'p',
      artifactClass: 'screenshot-public',
      publicUrl: `https://api.example.com/api/v2/creator/objects/screenshots/${uuid(1001)}/01-${digest}.webp${query}`,
    },
    sha256: digest,
  })
  const thumbnail = (width: number) => ({
    publishedThumbnailArtifact: {
      artifactId: uuid(7),
      artifactClass: 'screenshot-thumbnail-public',
      mimeType: 'image/webp',
      sha256: digest,
      byteSize: 1000,
      width,
      height: 100,
      publicUrl: `https://api.example.com/api/v2/creator/objects/screenshots/${uuid(1001)}/thumbnails/01-${digest}.webp`,
    },
  })
  const picture = (changes: object) => (signed: Signed) => Object.assign(signed.screenshots[0] ?? {}, changes)
  const untested = { hubTestRunId: undefined, nativeHubTest: { approvalDecisionId: 'x', status: 'not-performed' } }
  const approved = (signed: Signed) => {
    Object.assign(signed, { approvalDecisionId: 'x' })
    Object.assign(signed.verification, untested)
  }

  test.each<[string, boolean, (signed: Signed) => unknown, Contract?]>([
    ['as it is', true, () => 0],
    ['by somebody else', false, (signed) => Object.assign(signed, { issuer: 'other' })],
    [
      'for another folder than it installs to',
      false,
      (signed) => Object.assign(signed.installation, { targets: ['msfs-2020-community'] }),
    ],
    ['of another profile than it says', false, (signed) => Object.assign(signed, { packageProfile: 'tvpkg-2' })],
    ['without a picture', false, (signed) => signed.screenshots.pop()],
    ['with a WebP picture in its place', true, picture(webp())],
    ['with a WebP picture that asks for something', false, picture(webp('?a=1'))],
    ['with a thumbnail', true, picture(thumbnail(512))],
    ['with a thumbnail that is none', false, picture(thumbnail(600))],
    ['approved without a test', false, approved],
    ['approved without a test, as a recipe for a bundle', true, approved, bundleRecipe],
    [
      'tested and not tested',
      false,
      (signed) => Object.assign(signed.verification, { ...untested, hubTestRunId: 'd' }),
    ],
  ])('%s: %s', (_, isSound, change, installation) => {
    const envelope = structuredClone(makeEnvelope(1, installation))
    change(envelope.signedPayload)
    expect(isPublicationEnvelope(JSON.parse(JSON.stringify(envelope)))).toBe(isSound)
  })
})
