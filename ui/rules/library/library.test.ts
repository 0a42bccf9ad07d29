import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { CommunityScanEntry, LogicalTarget, NativeRegistryEntry } from '../../bridge/records'
import { setLanguagePreference } from '../../i18n/language'
import type { CatalogAddon } from '../catalog/addon'
import { dehydrateAddon } from '../catalog/keep-hydrated'
import { makeAddons, makeEntry, makeFolder, makeScan } from '../catalog/testing/addons'
import { groupIntegrityState } from '../install/install-state'
import { filterInstalledGroups, filterUncatalogued, type LibraryFilters, repairMessage } from './listing'
import { buildScanReport, conflictFoldersByAddon, type ScanRow } from './scan-report'

let addon: CatalogAddon
const conflict = { packageName: 'old', label: 'Old scenery', severity: 'error', note: 'It covers the runway.' } as const

beforeAll(async () => {
  setLanguagePreference('fr')
  ;[addon] = (await makeAddons({ conflicts: [conflict] })) as [CatalogAddon]
})
afterAll(() => vi.unstubAllGlobals())

const groupOf = (changes: Partial<NativeRegistryEntry>, of = addon) => {
  const record = makeEntry(addon, changes)
  const integrity = groupIntegrityState(of, [record])
  return { addon: of, record, records: [record], updateAvailable: integrity.status === 'update', integrity }
}

test.each<[LibraryFilters['filter'], string, string[]]>([
  ['all', '', ['healthy', 'card', 'old', 'damaged', 'adopted']],
  ['updates', '', ['old']],
  ['repairs', '', ['damaged', 'adopted']],
  ['current', '', ['healthy', 'card']],
  ['all', 'ADD 2020', ['card']],
  ['current', 'flight simulator 2024', ['healthy']],
  ['all', '0.9', ['old']],
])('the filter %s with the query "%s" keeps %j', (filter, query, kept) => {
  const groups = [
    groupOf({ installationId: 'healthy' }),
    groupOf({ installationId: 'card', simulatorId: 'msfs-2020' }, dehydrateAddon(addon)),
    groupOf({ installationId: 'old', version: '0.9' }),
    groupOf({ installationId: 'damaged', integrityState: 'repair' }),
    groupOf(
      { installationId: 'adopted', integrityState: 'unknown', managedFiles: ['pkg/talvena-install.json'] },
      dehydrateAddon(addon),
    ),
  ]
  expect(filterInstalledGroups(groups, { filter, query }).map(({ record }) => record.installationId)).toEqual(kept)
})

test('installations outside the catalogue are searched, and hidden by every state filter', () => {
  const entries = [makeEntry(addon, { packageName: 'brume-du-matin' }), makeEntry(addon)]
  expect(filterUncatalogued(entries, { filter: 'all', query: 'du matin' })).toEqual([entries[0]])
  expect(filterUncatalogued(entries, { filter: 'current', query: '' })).toEqual([])
})

test.each([
  ['unavailable', 'Vérifiez que son disque est connecté'],
  ['incomplete', 'Le dernier contrôle du Hub a trouvé'],
] as const)('the reason for repairing an installation that is %s avoids technical terms', (integrityState, text) => {
  expect(repairMessage(groupOf({ integrityState }))).toContain(text)
})

const checked = { name: 'pkg', requiredFiles: ['pkg/layout.json'] }
test.each<[string, Partial<CommunityScanEntry>, Partial<NativeRegistryEntry> | undefined, Partial<ScanRow>]>([
  ['an intact installation', checked, {}, { status: 'managed', severity: 'ok', label: 'Add-on 1' }],
  [
    'an installation that lost a file',
    { ...checked, missingRequiredFiles: ['pkg/layout.json'] },
    {},
    { status: 'managed', severity: 'warning' },
  ],
  [
    'an installation whose name differs in case',
    { name: 'PKG', manifestPackageName: 'pkg' },
    { version: '0.9' },
    { status: 'managed', version: '0.9' },
  ],
  [
    'a private test version',
    { name: 'secret', manifestTitle: 'Secret' },
    { packageName: 'secret', catalogId: 'review-candidate:1', integrityState: 'incomplete' },
    { status: 'managed', severity: 'warning', label: 'Secret' },
  ],
  [
    'an installation that the catalogue no longer has',
    { name: 'gone', manifestTitle: 'Gone' },
    { packageName: 'gone' },
    { status: 'managed', severity: 'ok', label: 'Gone' },
  ],
  [
    'one of those that lost a file',
    { name: 'gone' },
    { packageName: 'gone', integrityState: 'incomplete' },
    { status: 'managed', severity: 'warning' },
  ],
  [
    'a copy made by hand',
    { name: 'pkg', manifestVersion: '0.8' },
    undefined,
    { status: 'catalog-match', version: '0.8' },
  ],
  ['its files that an uninstall has left', { name: 'pkg', hasManifest: false }, undefined, { status: 'unmanaged' }],
  ['a renamed copy', { name: 'pkg.disabled', manifestPackageName: 'pkg' }, undefined, { status: 'unmanaged' }],
  ['a declared conflict', { name: 'old' }, undefined, { status: 'conflict', severity: 'error', detail: conflict.note }],
  ['a conflict’s name in another case', { name: 'Old' }, undefined, { status: 'unmanaged', label: 'Old' }],
])('the scan judges %s', (_, folder, entry, row) => {
  const entries = entry ? [makeEntry(addon, entry)] : []
  expect(buildScanReport([addon], entries, makeScan(makeFolder(folder)), {}).rows).toMatchObject([row])
})

test('the scan lists first what needs the user, and tells each add-on its conflicts', async () => {
  const catalog = await makeAddons({ conflicts: [conflict] }, { rootFolder: 'copy' })
  const scan = makeScan(...['a', 'copy', 'old', 'pkg'].map((name) => makeFolder({ name })))
  const reportIn = (logicalTarget: LogicalTarget) =>
    buildScanReport(catalog, [makeEntry(addon)], scan, { logicalTarget })
  const report = reportIn('msfs-2024-community')
  expect(report.rows.map(({ folderName }) => folderName)).toEqual(['old', 'copy', 'a', 'pkg'])
  expect(conflictFoldersByAddon(report)).toEqual(new Map([[addon.id, ['old']]]))
  expect(reportIn('msfs-2024-community2024').counts['catalog-match']).toBe(0) // nothing is signed for it
})
