// The archive of one add-on version and the installation contract that is signed with it, in each of the four profiles.

import { canonicalJson, sha256 } from '../signing.mjs'
import { simulatorPackage } from './contents.mjs'
import { uuid } from './identity.mjs'
import { manuals } from './manuals.mjs'
import { zip } from './zip.mjs'

export const simulatorOf = (target) => target.slice(0, 9) // "msfs-2024-community2024" is of "msfs-2024"
const under = (folder, files) => files.map((file) => ({ ...file, path: `${folder}/${file.path}` }))
const required = ['manifest.json', 'layout.json']
const digestOf = (files, path) => sha256(files.find((file) => file.path === path).data)

// The operations that copy a package folder by folder, so that none lies inside another.
function copies(files, source, target, destination, more = {}) {
  const tops = new Set(files.map(({ path }) => path.split('/')[0]))
  return [...tops].map((top) => {
    const file = files.find(({ path }) => path === top)
    return {
      operation: file ? 'copy-file' : 'copy-tree',
      source: `${source}/${top}`,
      target,
      destination: `${destination}/${top}`,
      ...more,
      ...(file && { sourceSha256: sha256(file.data) }),
    }
  })
}

function recipe(release, parts) {
  return {
    recipeId: uuid('recipe', release.slug),
    recipeRevision: 1,
    recipeSha256: sha256(canonicalJson(parts)),
    managedFilePolicy: 'track-every-file',
    updatePolicy: 'replace-managed-files',
    uninstallPolicy: 'remove-managed-files-only',
    ...parts,
  }
}

// Each returns { files: what the archive holds, contract: the profile's own members, documentation? }.
const profiles = {
  'tvpkg-1'(release) {
    const { folder, ...content } = release.folders[0]
    return {
      files: under(folder, simulatorPackage({ ...release, ...content })),
      contract: { rootFolder: folder, requiredFiles: required },
    }
  },

  // One folder, whose files for both simulators lie in "common" and whose own ones lie beside it.
  'install-recipe-1'(release) {
    const { folder, ...content } = release.folders[0]
    const common = simulatorPackage({ ...release, ...content })
    const installed = release.targets.flatMap((target) =>
      required.map((path) => ({ phase: 'installed', path, target, sha256: digestOf(common, path) })),
    )
    return {
      files: under('common', common),
      contract: {
        rootFolder: folder,
        ...recipe(release, {
          operations: release.targets.flatMap((target) => copies(common, 'common', target, folder)),
          requiredFiles: [{ phase: 'source', path: 'common/manifest.json' }, ...installed],
        }),
      },
    }
  },

  'tvpkg-2': (release) => mapped(release),

  'install-recipe-2'(release) {
    const { files, contract, documentation, folders } = mapped(release)
    const operations = contract.packageMappings.flatMap(({ source, sourceId, target, destination }) =>
      copies(folders.get(destination), source, target, destination, { sourceId }),
    )
    const { packageMappings, requiredFiles } = contract
    return { files, documentation, contract: { packageMappings, ...recipe(release, { operations, requiredFiles }) } }
  },
}

// Several folders, each for the simulators that it names, with the manuals beside them.
function mapped(release) {
  const sourceId = uuid('source', release.slug)
  const root = `sources/${sourceId}`
  const folders = new Map()
  const packageMappings = []
  const requiredFiles = []
  for (const { folder, targets = release.targets, ...content } of release.folders) {
    const files = simulatorPackage({ ...release, active: true, ...content })
    folders.set(folder, files)
    for (const target of targets) {
      packageMappings.push({ source: `${root}/${folder}`, sourceId, target, destination: folder })
      requiredFiles.push(
        ...required.map((path) => ({
          phase: 'installed',
          path: `${folder}/${path}`,
          target,
          sha256: digestOf(files, path),
        })),
      )
    }
  }
  const documents = release.manuals ? manuals(release) : []
  return {
    folders,
    files: [
      ...[...folders].flatMap(([folder, files]) => under(`${root}/${folder}`, files)),
      ...documents.map(({ path, data }) => ({ path: `${root}/documentation/${path}`, data })),
    ],
    contract: { packageMappings, requiredFiles },
    documentation: documents.length
      ? {
          schemaVersion: 'hub-documentation-1',
          files: documents.map(({ id, path, role, title }) => ({
            id,
            sourceId,
            source: `${root}/documentation/${path}`,
            path,
            role,
            title,
          })),
        }
      : undefined,
  }
}

// Returns { archive (in chunks), installation, manifest (its text), packageNames } of a release.
// candidate: the identities of a version under review, whose manifest is a document of its own.
export function makePackage(release, candidate) {
  const { profile, targets, dependencies, conflicts, addonId, addonVersionId, version, author } = release
  const { files, contract, documentation } = profiles[profile](release)
  const installation = { profile, targets, ...contract, dependencies, conflicts }
  const { recipeId, recipeRevision, recipeSha256 } = contract
  const manifest = JSON.stringify({
    schemaVersion: `${candidate ? 'release-candidate' : 'canonical-package'}-manifest-${profile.at(-1)}`,
    ...candidate,
    packageIdentity: { addonId, addonVersionId, version, author },
    installation: recipeId ? { profile, recipeId, recipeRevision, recipeSha256 } : installation,
    ...(candidate && recipeId && { installRecipe: installation }),
    files: files.map(({ path, data, reviewed }) => ({
      path,
      sha256: sha256(data),
      byteSize: Buffer.byteLength(data),
      executionAllowed: false,
      ...(reviewed && { contentClass: reviewed, reviewDisposition: 'exception-approved' }),
    })),
    documentation,
  })
  const folders = [...new Set(files.map(({ path }) => `${path.split('/')[0]}/`))]
  return {
    archive: zip(
      [
        { path: '_talvena/canonical-package-manifest.json', data: manifest },
        ...folders.map((path) => ({ path, data: '' })),
        ...files,
      ],
      !release.brief,
    ),
    installation,
    manifest,
    packageNames: release.folders.map(({ folder }) => folder),
  }
}
