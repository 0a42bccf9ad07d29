import { beforeEach, describe, expect, test } from 'vitest'
import type { CommunityScanEntry, NativeRegistryEntry, SelectedTarget } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import { nativeModeMarker } from '../../lib/settings'
import type { CatalogAddon } from '../catalog/addon'
import { makeAddons, makeCards, makeEntry, makeFolder } from '../catalog/testing/addons'
import { contracts, uuid } from '../catalog/testing/documents'
import {
  type DiskCheck,
  diskChecksFromScan,
  groupIntegrityState,
  installedInSimulators,
  integrityState,
} from './install-state'
import {
  indexRegistryEntries,
  installationsForTarget,
  installedCatalogueAddons,
  latestInstalled,
  privateCandidateIdOf,
  uncataloguedInstallations,
} from './installations'

const disk = (changes: Partial<DiskCheck>): DiskCheck => ({
  missingFiles: [],
  corruptFiles: [],
  ...changes,
})

beforeEach(() => setLanguagePreference('fr'))

describe('the registry', () => {
  test('names entries without an id after what they are', async () => {
    const [addon] = (await makeCards({})) as [CatalogAddon]
    const entry = makeEntry(addon, { installationId: ' ', packageName: 'My Package', targetToken: null })
    const [id] = indexRegistryEntries([entry]).keys()
    expect(id).toBe(`legacy-installation:${addon.id}:msfs-2024:community:my%20package`)
  })

  test('gives each add-on its installation in the chosen folder, else the one checked last', async () => {
    const [addon] = (await makeCards({})) as [CatalogAddon]
    const here = makeEntry(addon, { installationId: 'here' })
    const there = makeEntry(addon, { installationId: 'there', targetToken: 'other', checkedAt: '2027' })
    const registry = indexRegistryEntries([here, there, makeEntry(addon, { installationId: 'web', mode: 'preview' })])
    const idIn = (token?: string) => installationsForTarget(registry, token).get(addon.id)?.installationId
    expect([idIn('token'), idIn('other'), idIn('none'), idIn()]).toEqual(['here', 'there', undefined, 'there'])
  })

  test('keeps both installations when a package folder was copied to another simulator, its id with it', async () => {
    const [addon] = (await makeCards({})) as [CatalogAddon]
    const registry = indexRegistryEntries([makeEntry(addon, {}), makeEntry(addon, { targetToken: 'other' })])
    expect(['token', 'other'].map((token) => installationsForTarget(registry, token).size)).toEqual([1, 1])
  })

  test('is set beside the catalogue: updates, unknown add-ons, versions under test', async () => {
    const [first, second] = (await makeCards({}, {})) as [CatalogAddon, CatalogAddon]
    const candidate = { installationId: 'test', catalogId: `review-candidate:${uuid(5)}` }
    const registry = indexRegistryEntries([
      makeEntry(first, { version: '0.9.10' }),
      makeEntry(second, { installedAt: '2027-01-01' }),
      makeEntry(second, candidate),
      makeEntry(first, { installationId: 'gone', addonId: 'gone' }),
    ])
    const groups = installedCatalogueAddons([first, second], registry)
    expect(groups.map(({ addon, updateAvailable }) => [addon, updateAvailable])).toEqual([
      [first, true],
      [second, false],
    ])
    expect(latestInstalled(groups, 1)[0]?.addon).toBe(second)
    const others = uncataloguedInstallations([first, second], registry)
    expect(others.map(({ installationId }) => installationId)).toEqual(['test', 'gone'])
    expect(others.map(privateCandidateIdOf)).toEqual([uuid(5), undefined])
  })
})

test.each<[string, Partial<NativeRegistryEntry> | undefined, DiskCheck | undefined, string]>([
  ['nothing', undefined, undefined, 'unknown ok: Aucun registre local pour cet addon.'],
  ['all of it', {}, undefined, 'healthy ok: 3 fichier(s) attendu(s) suivis par le registre local.'],
  ['all of it, checked', {}, disk({}), 'healthy ok: 3 fichier(s) requis validés dans Community.'],
  [
    'all of it, in other letter case',
    { managedFiles: ['pkg/talvena-install.json', 'pkg/Manifest.json', 'pkg/LAYOUT.json'] },
    undefined,
    'healthy ok: 3 fichier(s) attendu(s) suivis par le registre local.',
  ],
  ['an older version', { version: '0.9.12' }, undefined, 'update warning: Version installée 0.9.12, catalogue 1.0.0.'],
  [
    'a part of an older version',
    { version: '0.9', managedFiles: ['pkg/manifest.json'] },
    undefined,
    'update warning: Version installée 0.9, catalogue 1.0.0. 2 fichier(s) attendu(s) ne sont pas encore suivis.',
  ],
  [
    'a folder taken over',
    { managedFiles: ['pkg/talvena-install.json'], integrityState: 'unknown' },
    undefined,
    'repair warning: Le Hub ne connaît pas encore les fichiers de cette copie. « Réparer » installe ceux de Talvena et garde vos ajouts.',
  ],
  [
    'a newer copy by hand',
    { version: '1.9.0', managedFiles: ['pkg/talvena-install.json'], integrityState: 'incomplete' },
    disk({ missingFiles: ['pkg/b'] }),
    'healthy ok: Version installée 1.9.0, catalogue 1.0.0.',
  ],
  [
    'a newer version that is damaged',
    { version: '1.9.0', integrityState: 'repair' },
    undefined,
    'repair warning: Le dernier contrôle natif demande une réparation.',
  ],
  [
    'a file too few',
    { managedFiles: ['pkg/talvena-install.json', 'pkg/manifest.json'] },
    undefined,
    'repair warning: 1 fichier(s) attendu(s) manquent dans le registre local.',
  ],
  [
    'a changed file',
    {},
    disk({ corruptFiles: ['pkg/a'], missingFiles: ['pkg/b'] }),
    'repair warning: Scan disque : 1 fichier(s) géré(s) ne correspondent plus à leur SHA-256 publié. Une réparation les mettra de côté, sauf layout.json.',
  ],
  [
    'a folder that is gone',
    { integrityState: 'unavailable' },
    undefined,
    'repair warning: Le dossier installé n’est plus disponible sur cette cible.',
  ],
])('the condition when the folder holds %s', async (_, changes, diskCheck, expected) => {
  const [addon] = (await makeAddons({})) as [CatalogAddon]
  const entry = changes && makeEntry(addon, changes)
  const { status, severity, message } = integrityState(addon, entry, diskCheck)
  expect(`${status} ${severity}: ${message}`).toBe(expected)
})

test.each(Object.values(contracts))('a whole installation of $profile is healthy', async (contract) => {
  const [addon] = (await makeAddons(contract)) as [CatalogAddon]
  expect(integrityState(addon, makeEntry(addon)).status).toBe('healthy')
})

test('without an archive nothing can be repaired', async () => {
  const [addon] = (await makeAddons({})) as [CatalogAddon]
  const withoutArchive = { ...addon, package: { ...addon.package, downloadUrl: undefined } }
  const entry = makeEntry(addon, { managedFiles: [] })
  expect(integrityState(withoutArchive, entry)).toMatchObject({ label: 'Package incomplet', severity: 'error' })
})

test('a card judges by the registry and the scan alone', async () => {
  const [card] = (await makeCards({})) as [CatalogAddon]
  const states = [undefined, {}, { version: '0.9' }, { integrityState: 'incomplete' as const }].map(
    (changes) => integrityState(card, changes && makeEntry(card, { managedFiles: [], ...changes })).label,
  )
  expect(states).toEqual(['Non installé', 'Installé', 'Mise à jour', 'Réparation'])
})

test('a bundle is whole only with every folder that the simulator should have', async () => {
  const bundle = contracts['tvpkg-2']
  const second = { ...bundle.packageMappings[0], source: 'b', destination: 'second' }
  const installation = {
    ...bundle,
    packageMappings: [{ ...bundle.packageMappings[0], source: 'a' }, second],
    requiredFiles: ['pkg', 'second'].flatMap((folder) =>
      bundle.requiredFiles.map((file) => ({ ...file, path: file.path.replace('pkg', folder) })),
    ),
  }
  const [addon] = (await makeAddons(installation)) as [CatalogAddon]
  const [first, other] = [makeEntry(addon), makeEntry(addon, { packageName: 'second' })]
  expect(groupIntegrityState(addon, [first, other], undefined, 'msfs-2024-community')).toMatchObject({
    status: 'healthy',
    message: '6 fichier(s) attendu(s) suivis par le registre local.',
  })
  const newer = makeEntry(addon, { version: '1.9', managedFiles: ['pkg/talvena-install.json'] })
  expect(groupIntegrityState(addon, [newer], undefined, 'msfs-2024-community').status).toBe('healthy')
  const half = groupIntegrityState(addon, [first], undefined, 'msfs-2024-community')
  expect(half).toMatchObject({ status: 'repair', label: 'Réparation' })
  expect(half.missingFiles).toEqual(['second/talvena-install.json', 'second/manifest.json', 'second/layout.json'])
})

test('a scanned folder belongs to the add-on that its name, manifest or Hub file tells', async () => {
  const [first, second] = (await makeCards({}, {})) as [CatalogAddon, CatalogAddon]
  const catalog = [{ ...first, packageNames: ['one'] }, second]
  const folder = (changes: Partial<CommunityScanEntry>) => makeFolder({ requiredFiles: ['manifest.json'], ...changes })
  const folders = [
    folder({ name: 'one', missingRequiredFiles: ['one/a'] }),
    folder({ manifestPackageName: 'one', missingRequiredFiles: ['one/a', 'one/b'] }),
    folder({ talvenaAddonId: second.id }),
    folder({ name: 'unknown' }),
  ]
  const scan = { scannedAt: '', canScan: true, message: '', folders }
  expect(Object.fromEntries(diskChecksFromScan(catalog, scan))).toEqual({
    [first.id]: disk({ missingFiles: ['one/a', 'one/b'] }),
    [second.id]: disk({}),
  })
  expect(diskChecksFromScan(catalog, { ...scan, canScan: false }).size).toBe(0)
})

describe('the catalogue’s marks', () => {
  const msfs2020 = { name: '', mode: nativeModeMarker, targetToken: 'old', simulatorId: 'msfs-2020' } as const
  const msfs2024 = { ...msfs2020, targetToken: 'token', simulatorId: 'msfs-2024' } as const
  const old = { installationId: 'old', targetToken: 'old', simulatorId: 'msfs-2020' } as const
  const other = { installationId: 'other', targetToken: 'other' } // the second Community folder of MSFS 2024
  const both = [msfs2020, msfs2024]

  test.each<[string, Partial<NativeRegistryEntry>[], readonly SelectedTarget[] | null, string, string]>([
    ['one of two simulators', [old], both, 'token', 'healthy old, in msfs-2020'],
    ['both', [old, {}], both, 'token', 'healthy token, in msfs-2024 msfs-2020'],
    ['both, one outdated', [{}, { ...old, version: '0.9' }], both, 'token', 'update old, in msfs-2024 msfs-2020'],
    ['the simulator’s other folder', [other], [msfs2024], 'token', 'healthy other, in msfs-2024'],
    ['a simulator that is not chosen', [old], [msfs2024], 'old', 'none'],
    ['any simulator while none is chosen', [old, {}], null, 'token', 'healthy token, in msfs-2024 msfs-2020'],
  ])('for an add-on in %s', async (_, entries, chosen, openedFolder, expected) => {
    const [addon] = (await makeAddons({})) as [CatalogAddon]
    const registry = indexRegistryEntries(entries.map((changes) => makeEntry(addon, changes)))
    const found = installedInSimulators([addon], registry, chosen, null, openedFolder).get(addon.id)
    const shown = found && `${found.integrity.status} ${found.entry.targetToken}, in ${found.simulatorIds.join(' ')}`
    expect(shown ?? 'none').toBe(expected)
  })
})
