import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { CommunityTarget, NativeRegistryEntry } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import type { CatalogAddon } from '../catalog/addon'
import { makeAddons, makeCards, makeEntry } from '../catalog/testing/addons'
import { contracts } from '../catalog/testing/documents'
import { evaluateDestination } from './destination-item'
import {
  buildDestinationOptions,
  installRootsFor,
  mergeSimulatorDestinations,
  prerequisiteTargetsFor,
} from './destinations'
import { indexRegistryEntries } from './installations'
import { resolveDestinations, simulatorMismatch } from './resolve-destinations'
import { readSimulatorSelection, saveSimulatorSelection } from './stored-targets'
import { allFolders, community2024, makeFolder, msfs2020, msfs2024, signedFor, targetOf } from './testing/folders'

beforeEach(() => setLanguagePreference('fr'))

const destinations = (addons: CatalogAddon[], folders: CommunityTarget[], entries: NativeRegistryEntry[] = []) =>
  mergeSimulatorDestinations(buildDestinationOptions(addons, folders, indexRegistryEntries(entries), true))

const second = { installationId: 'second', packageName: 'other' }

test.each<[string, Partial<NativeRegistryEntry>[], string | undefined, string]>([
  ['nothing', [], 'install', 'Pas encore installé'],
  ['the same version', [{}], undefined, 'Déjà installé'],
  ['an older version', [{ version: '0.9' }], 'update', 'mise à jour'],
  ['a damaged folder', [{ integrityState: 'repair' }], 'repair', 'réparation'],
  ['a bundle without its signed package', [second], 'repair', 'réparation'],
  ['a consistent bundle', [{}, second], undefined, 'Déjà installé'],
  ['two versions', [{}, { ...second, version: '0.9' }], 'update', 'mise à jour'],
  ['a version under test', [{ catalogId: 'review-candidate:1', version: '0.9' }], undefined, 'version privée'],
  ['an entry of another simulator', [{ simulatorId: 'msfs-2020' }], undefined, 'ne correspond pas au simulateur'],
  ['an entry in another folder', [{ targetToken: 'elsewhere' }], 'install', 'Pas encore installé'],
])('a folder with %s', async (_, entries, action, reason) => {
  const [addon] = (await makeAddons(contracts['tvpkg-2'])) as [CatalogAddon]
  const registry = indexRegistryEntries(entries.map((changes) => makeEntry(addon, changes)))
  const item = evaluateDestination(addon, targetOf(msfs2024), registry)
  expect([item.action, item.reason]).toEqual([action, expect.stringContaining(reason)])
})

describe('the two Community folders of MSFS 2024', () => {
  test.each([
    ['/sim/Community', '/sim/Community2024', ['/sim']],
    ['/Community', '/Community2024', ['/']],
    ['/Sim/Community', '/sim/Community2024', ['/Sim', '/sim']],
  ])('%s and %s are offered as %o', (compatible, native, paths) => {
    const folders = [makeFolder('msfs-2024-community', compatible), makeFolder('msfs-2024-community2024', native)]
    expect(destinations([], folders).map(({ destinationPath }) => destinationPath)).toEqual(paths)
  })

  test.each([makeAddons, makeCards])('each add-on goes to the folder that it is signed for', async (make) => {
    const addons = await make(signedFor(msfs2024), signedFor(community2024), signedFor(msfs2020))
    const options = destinations(addons, [community2024, msfs2024])
    expect(options).toMatchObject([
      { label: 'Microsoft Flight Simulator 2024', reason: expect.stringMatching(/^2 .* sur 3/) },
    ])
    expect(installRootsFor(options).map(({ addon, target }) => [addon.name, target.logicalTarget])).toEqual([
      ['Add-on 1', 'msfs-2024-community'],
      ['Add-on 2', 'msfs-2024-community2024'],
    ])
  })

  test('an add-on signed for both is refused', async () => {
    const options = destinations(await makeCards(signedFor(msfs2024, community2024)), [msfs2024, community2024])
    expect(options).toMatchObject([{ enabled: false, reason: expect.stringContaining('plusieurs dossiers') }])
    expect(() => installRootsFor(options)).toThrow('n’est plus disponible')
  })

  test('prerequisites are inspected in the chosen folders that the add-on would go to', async () => {
    const [addon] = (await makeAddons(signedFor(msfs2020, community2024))) as [CatalogAddon]
    expect(prerequisiteTargetsFor(addon, allFolders, [targetOf(msfs2024)])).toEqual([targetOf(community2024)])
  })
})

test('folders of one kind are told apart by their origin, then by their paths', () => {
  const folders = [
    makeFolder('msfs-2020-community', '/home/steam/Community', { source: 'known-path' }),
    makeFolder('msfs-2020-community', '/one/msfs/packages/Community'),
    makeFolder('msfs-2020-community', '/two/fs/packages/Community'),
    makeFolder('msfs-2020-community', '/gone/Community', { exists: false, targetToken: null }),
    makeFolder('msfs-2024-community', '/one/2024/Community'),
    makeFolder('msfs-2024-community', '/two/2024/Community'),
  ]
  expect(destinations([], folders).map(({ label }) => label)).toEqual([
    'Version MSFS 2020 · MSFS Steam · Dossier standard',
    'Version MSFS 2020 · MSFS Steam · Dossier configuré · …/msfs/packages/Community',
    'Version MSFS 2020 · MSFS Steam · Dossier configuré · …/fs/packages/Community',
    'Microsoft Flight Simulator 2024 · one/2024',
    'Microsoft Flight Simulator 2024 · two/2024',
  ])
})

type Resolution = {
  signed?: CommunityTarget[]
  detected?: CommunityTarget[]
  chosen: CommunityTarget[] | null
  link?: string
  installed?: boolean
}
const another2024 = makeFolder('msfs-2024-community', '/other/Community')
const both = [msfs2020, msfs2024]

test.each<[string, Resolution, string, string?]>([
  ['never chosen: the newest simulator', { chosen: null }, 'ready msfs-2024'],
  ['never chosen, two of the newest', { chosen: null, detected: [msfs2024, another2024] }, 'choose'],
  ['both chosen', { chosen: both }, 'ready msfs-2020 msfs-2024'],
  ['both chosen, one compatible', { chosen: both, signed: [msfs2020] }, 'ready msfs-2020'],
  ['both chosen, installed in one', { chosen: both, installed: true }, 'ready msfs-2020'],
  ['installed everywhere', { chosen: [msfs2024], installed: true }, 'installed msfs-2024'],
  ['an empty selection', { chosen: [] }, 'blocked installations', 'Aucun simulateur n’est sélectionné'],
  ['the selection is gone', { chosen: [another2024] }, 'blocked installations', '(MSFS 2024) ne sont plus détectés'],
  ['part of it is gone', { chosen: [msfs2020, another2024] }, 'blocked installations', 'Un simulateur sélectionné'],
  [
    'the other simulator is needed',
    { chosen: [msfs2020], signed: [msfs2024] },
    'blocked installations',
    'L’add-on « Add-on 1 » est prévu pour MSFS 2024. Votre sélection actuelle : MSFS 2020. Sélectionnez MSFS 2024 dans',
  ],
  [
    '…and not detected',
    { chosen: [msfs2020], signed: [msfs2024], detected: [msfs2020] },
    'blocked installations',
    'n’est pas détecté',
  ],
  [
    'its folder is missing',
    { chosen: [msfs2024], signed: [community2024], detected: both },
    'blocked installations',
    'pas trouvé de dossier',
  ],
  ['a link overrides the selection', { chosen: [msfs2020], link: 'token' }, 'ready msfs-2024'],
  ['a link to an unknown folder', { chosen: both, link: 'unknown' }, 'blocked', 'indiquée par le lien'],
  [
    'a link to the wrong folder of MSFS 2024',
    { chosen: both, link: 'token', signed: [community2024] },
    'blocked',
    'par le lien',
  ],
])('resolving destinations: %s', async (_, situation, outcome, reason = '') => {
  const { signed = both, detected = allFolders, chosen, link, installed } = situation
  const addons = await makeAddons(signedFor(...signed))
  const options = destinations(addons, detected, installed ? addons.map((addon) => makeEntry(addon)) : [])
  const result = resolveDestinations(options, chosen?.map(targetOf) ?? null, link)
  const details = 'options' in result ? result.options.map(({ target }) => target.simulatorId) : []
  expect([result.status, ...details, 'recovery' in result ? result.recovery : ''].join(' ').trim()).toBe(outcome)
  const refusal = 'reason' in result ? result.reason : ''
  expect(refusal).toContain(reason)
  // What a link's request says at once, and this refusal agree.
  const [mismatch] = addons.map((addon) => simulatorMismatch(addon, chosen?.map(targetOf) ?? null))
  expect(mismatch !== undefined).toBe(refusal.includes('est prévu pour'))
})

describe('the stored selection', () => {
  const [target, older] = [targetOf(msfs2024), targetOf(msfs2020)]
  const selection = (targets: unknown[], version = 1) => ({
    'talvena-hub-simulator-targets': JSON.stringify({ version, targets }),
  })

  test.each<[string, Record<string, string>, unknown]>([
    ['nothing stored', {}, null],
    ['only a selected target', { 'talvena-hub-community-target': JSON.stringify(target) }, [target]],
    ['only a damaged selected target', { 'talvena-hub-community-target': '{}' }, []],
    [
      'duplicates',
      selection([target, older, { ...target, name: 'Later', path: '/x' }]),
      [{ ...target, name: 'Later' }, older],
    ],
    ['broken JSON', { 'talvena-hub-simulator-targets': '{' }, []],
    ['another version', selection([target], 2), []],
    ['65 targets', selection(Array(65).fill(target)), []],
    ['a folder of the other simulator', selection([older, { ...target, logicalTarget: 'msfs-2020-community' }]), []],
  ])('%s', (_, stored, expected) => {
    vi.stubGlobal('localStorage', { getItem: (key: string) => stored[key] ?? null })
    expect(readSimulatorSelection()).toEqual(expected)
  })

  test('a storage that refuses is reported', () => {
    vi.stubGlobal('localStorage', {})
    expect(() => saveSimulatorSelection([target])).toThrow('ne peut pas être enregistrée')
  })
})
