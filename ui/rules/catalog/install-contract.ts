// What a signed publication says about putting its package into a simulator: folders, operations, required files.
// These checks only decide whether the page offers the add-on; the native side judges again before it installs.
import * as v from 'valibot'
import type { LogicalTarget } from '../../bridge/records'
import { isPathSegment, isRelativePath, liesUnder, normalisedPath } from '../../lib/paths'
import { utf8Bytes } from '../../lib/text-rules'
import { isRecipeUuid } from '../../lib/uuid'
import { logicalTargets } from './simulators'
import { isUnique, list, wholeNumber } from './values'

const packageProfiles = ['tvpkg-1', 'install-recipe-1', 'tvpkg-2', 'install-recipe-2'] as const

export const isSupportedProfile = (profile: string): boolean => packageProfiles.some((known) => known === profile)

// ---- values ----------------------------------------------------------------------------------------------------------

const hubFolder = '_talvena'
const packageFiles = ['manifest.json', 'layout.json']
const isOrLiesUnder = (path: string, folder: string) => path === folder || liesUnder(path, folder)

/** The folders above a path, nearest first. */
const foldersAbove = (path: string): string[] => {
  const folders = []
  for (let end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1)) folders.push(path.slice(0, end))
  return folders
}

const hexSha256 = v.pipe(v.string(), v.regex(/^[a-f0-9]{64}$/i))
const recipeUuid = v.custom<string>(isRecipeUuid)
const folderName = v.pipe(
  v.string(),
  v.check((name) => !name.includes('/') && isPathSegment(name) && utf8Bytes(name) <= 191),
)
const path = v.custom<string>(isRelativePath)
const packagedPath = v.pipe(
  path,
  v.check((value) => !isOrLiesUnder(value, hubFolder)),
)
const installedPath = v.pipe(
  packagedPath,
  v.check((value) => value !== 'talvena-install.json'),
)
const target = v.picklist(logicalTargets)

const dependency = v.pipe(
  v.object({
    id: v.string(),
    label: v.string(),
    kind: v.picklist(['addon', 'sim-content', 'system']),
    required: v.boolean(),
    note: v.string(),
    addonId: v.optional(v.string()),
  }),
  v.check(({ kind, addonId }) => kind !== 'addon' || Boolean(addonId)),
)
export type Dependency = v.InferOutput<typeof dependency>

const conflict = v.object({
  packageName: folderName,
  label: v.string(),
  severity: v.picklist(['warning', 'error']),
  note: v.string(),
})
export type Conflict = v.InferOutput<typeof conflict>

const mapping = v.strictObject({
  source: v.union([v.literal('.'), path]),
  sourceId: v.optional(recipeUuid),
  target,
  destination: v.pipe(
    folderName,
    v.check((name) => !['community', 'community2024', hubFolder].includes(normalisedPath(name))),
  ),
})
export type PackageMapping = v.InferOutput<typeof mapping>

const copy = {
  source: packagedPath,
  target,
  destination: path,
  collisionPolicy: v.optional(v.picklist(['fail', 'replace-managed-file'])),
}
const copyFile = { ...copy, operation: v.literal('copy-file'), sourceSha256: v.optional(hexSha256) }
const copyTree = { ...copy, operation: v.literal('copy-tree') }
const fromSource = { sourceId: v.optional(recipeUuid) }

const sourceFile = { phase: v.literal('source'), path: packagedPath, sha256: v.optional(hexSha256) }
const installedFile = { phase: v.literal('installed'), path: installedPath, target }

// ---- the four profiles ------------------------------------------------------------------------------------------------

const common = {
  targets: v.pipe(
    list(target, 1, 2),
    v.check((targets) => isUnique(targets.map((name) => name.startsWith('msfs-2024')))), // one folder a simulator
  ),
  dependencies: v.array(dependency),
  conflicts: v.array(conflict),
}

const recipe = {
  recipeId: recipeUuid,
  recipeRevision: wholeNumber(1),
  recipeSha256: hexSha256,
  managedFilePolicy: v.literal('track-every-file'),
  updatePolicy: v.picklist(['replace-managed-files', 'fail-on-unmanaged-collision']),
  uninstallPolicy: v.literal('remove-managed-files-only'),
}

const bundle = {
  ...common,
  packageMappings: list(mapping, 1, 256),
  requiredFiles: list(
    v.variant('phase', [
      v.strictObject({ ...sourceFile, ...fromSource }),
      v.strictObject({ ...installedFile, sha256: v.optional(hexSha256) }),
    ]),
    2,
    1024,
  ),
}

const packageV1 = v.strictObject({
  profile: v.literal('tvpkg-1'),
  ...common,
  rootFolder: folderName,
  requiredFiles: list(path, 1, 128),
})

const recipeV1 = v.strictObject({
  profile: v.literal('install-recipe-1'),
  ...common,
  ...recipe,
  rootFolder: folderName,
  operations: list(v.variant('operation', [v.strictObject(copyFile), v.strictObject(copyTree)]), 1, 20_000),
  requiredFiles: list(
    v.variant('phase', [v.strictObject(sourceFile), v.strictObject({ ...installedFile, sha256: hexSha256 })]),
    1,
    384,
  ),
})

const packageV2 = v.strictObject({ profile: v.literal('tvpkg-2'), ...bundle })

const recipeV2 = v.strictObject({
  profile: v.literal('install-recipe-2'),
  ...bundle,
  ...recipe,
  operations: list(
    v.variant('operation', [
      v.strictObject({ ...copyFile, ...fromSource }),
      v.strictObject({ ...copyTree, ...fromSource }),
    ]),
    1,
    20_000,
  ),
})

type PackageV1 = v.InferOutput<typeof packageV1>
type RecipeV1 = v.InferOutput<typeof recipeV1>
type PackageV2 = v.InferOutput<typeof packageV2>
type RecipeV2 = v.InferOutput<typeof recipeV2>
type Operation = RecipeV1['operations'][number] | RecipeV2['operations'][number]
type RequiredFile = RecipeV1['requiredFiles'][number] | RecipeV2['requiredFiles'][number]

// ---- what the members must say together -------------------------------------------------------------------------------

/** No operation writes where an earlier one wrote. Files nested in each other are left to the native side. */
const overlap = (operations: readonly Operation[]): boolean => {
  const written = new Set<string>()
  const trees = new Set<string>()
  const occupied = new Set<string>()
  return operations.some(({ operation, target, destination }) => {
    const place = `${target}/${normalisedPath(destination)}`
    const above = foldersAbove(place)
    const isTree = operation === 'copy-tree'
    if (written.has(place) || above.some((folder) => trees.has(folder)) || (isTree && occupied.has(place))) return true
    written.add(place)
    if (isTree) trees.add(place)
    for (const folder of above) occupied.add(folder)
    return false
  })
}

const serveTheTargets = (entries: readonly { target: LogicalTarget }[], targets: readonly LogicalTarget[]): boolean =>
  entries.every((entry) => targets.includes(entry.target)) &&
  targets.every((target) => entries.some((entry) => entry.target === target))

/** What the operations write: single files, and trees whose files are not listed. */
const writtenBy = (operations: readonly Operation[]) => {
  const places = (kind: Operation['operation']) =>
    new Set(
      operations.filter(({ operation }) => operation === kind).map((entry) => `${entry.target}/${entry.destination}`),
    )
  const [files, trees] = [places('copy-file'), places('copy-tree')]
  return (target: LogicalTarget, file: string) =>
    files.has(`${target}/${file}`) || foldersAbove(`${target}/${file}`).some((folder) => trees.has(folder))
}

const areDistinct = (files: readonly RequiredFile[]): boolean =>
  isUnique(
    files.map((file) => {
      const owner = file.phase === 'installed' ? file.target : 'sourceId' in file ? file.sourceId : ''
      return `${file.phase}\n${owner ?? ''}\n${normalisedPath(file.path)}`
    }),
  )

const isSoundPackage = ({ requiredFiles }: PackageV1): boolean =>
  isUnique(requiredFiles.map(normalisedPath)) && packageFiles.every((name) => requiredFiles.includes(name))

const isSoundRecipe = ({ targets, rootFolder, operations, requiredFiles }: RecipeV1): boolean => {
  const copiesTree = operations.some(({ operation }) => operation === 'copy-tree')
  const sources = new Set(operations.map(({ source }) => source))
  const isWritten = writtenBy(operations)
  const isInstalled = (target: LogicalTarget, name: string) =>
    requiredFiles.some((file) => file.phase === 'installed' && file.target === target && file.path === name)
  return (
    operations.every(
      ({ operation, destination }) =>
        liesUnder(destination, rootFolder) || (operation === 'copy-tree' && destination === rootFolder),
    ) &&
    serveTheTargets(operations, targets) &&
    !overlap(operations) &&
    areDistinct(requiredFiles) &&
    requiredFiles.every((file) =>
      file.phase === 'source'
        ? copiesTree || sources.has(file.path)
        : isWritten(file.target, `${rootFolder}/${file.path}`),
    ) &&
    targets.every((target) => packageFiles.every((name) => isInstalled(target, name)))
  )
}

const areSoundMappings = ({ targets, packageMappings }: PackageV2 | RecipeV2): boolean => {
  const nests = (inner: PackageMapping, outer: PackageMapping) =>
    inner !== outer &&
    inner.target === outer.target &&
    inner.sourceId === outer.sourceId &&
    (outer.source === '.' || isOrLiesUnder(normalisedPath(inner.source), normalisedPath(outer.source)))
  return (
    serveTheTargets(packageMappings, targets) &&
    packageMappings.every(({ source, sourceId }) => !sourceId || isOrLiesUnder(source, `sources/${sourceId}`)) &&
    isUnique(packageMappings.map(({ target, destination }) => `${target}/${normalisedPath(destination)}`)) &&
    !packageMappings.some((inner) => packageMappings.some((outer) => nests(inner, outer)))
  )
}

const areSoundInstalledFiles = ({ packageMappings, requiredFiles }: PackageV2 | RecipeV2): boolean => {
  const installed = requiredFiles.filter((file) => file.phase === 'installed')
  const places = new Set(installed.map((file) => `${file.target}/${normalisedPath(file.path)}`))
  const holders = (target: LogicalTarget, file: string) =>
    packageMappings.filter((entry) => entry.target === target && isOrLiesUnder(file, entry.destination))
  return (
    areDistinct(requiredFiles) &&
    installed.every((file) => holders(file.target, file.path).length === 1) &&
    packageMappings.every(({ target, destination }) =>
      packageFiles.every((name) => places.has(`${target}/${normalisedPath(destination)}/${name}`)),
    )
  )
}

const isSoundBundle = (contract: PackageV2 | RecipeV2): boolean =>
  areSoundMappings(contract) && areSoundInstalledFiles(contract)

const isSoundBundleRecipe = ({ targets, packageMappings, operations, requiredFiles }: RecipeV2): boolean => {
  const isCarried = (entry: RecipeV2['operations'][number]) => {
    const carriers = packageMappings.filter(
      ({ target, source, sourceId, destination }) =>
        target === entry.target &&
        sourceId === entry.sourceId &&
        (source === '.' || isOrLiesUnder(entry.source, source)) &&
        isOrLiesUnder(entry.destination, destination),
    )
    return carriers.length === 1 && (entry.operation === 'copy-tree' || entry.destination !== carriers[0]?.destination)
  }
  const sources = new Set(operations.map(({ source, sourceId }) => `${sourceId}\n${source}`))
  const copiedTrees = new Set(
    operations.filter(({ operation }) => operation === 'copy-tree').map(({ sourceId }) => sourceId),
  )
  const isWritten = writtenBy(operations)
  return (
    operations.every(isCarried) &&
    serveTheTargets(operations, targets) &&
    !overlap(operations) &&
    requiredFiles.every((file) =>
      file.phase === 'source'
        ? copiedTrees.has(file.sourceId) || sources.has(`${file.sourceId}\n${file.path}`)
        : isWritten(file.target, file.path),
    )
  )
}

export const installationContract = v.variant('profile', [
  v.pipe(packageV1, v.check(isSoundPackage)),
  v.pipe(recipeV1, v.check(isSoundRecipe)),
  v.pipe(
    packageV2,
    v.check((contract) => isSoundBundle(contract)),
  ),
  v.pipe(
    recipeV2,
    v.check((contract) => isSoundBundle(contract) && isSoundBundleRecipe(contract)),
  ),
])
