// Add-ons and installations as the page holds them; for tests.
import type { CommunityScanEntry, CommunityScanReport, NativeRegistryEntry } from '../../../bridge/records'
import { nativeModeMarker } from '../../../lib/settings'
import type { CatalogAddon } from '../addon'
import { hydrateCatalogAddon } from '../hydrate'
import { fetchDisplayCatalog } from '../load-catalog'
import { type Contract, contracts, makeCatalog, makeEnvelope } from './documents'
import { serveCatalog } from './maker'

let sequence = 1000

/** Cards of a catalogue with one add-on for each contract, numbered from 1; without a profile, members of `tvpkg-1`. */
export const makeCards = async (...installations: Partial<Contract>[]): Promise<CatalogAddon[]> => {
  const envelopes = installations.map((installation, index) =>
    makeEnvelope(
      index + 1,
      installation.profile ? (installation as Contract) : { ...contracts['tvpkg-1'], ...installation },
    ),
  )
  serveCatalog(makeCatalog(envelopes, { sequence: sequence++ }))
  return [...(await fetchDisplayCatalog()).addons]
}

export const makeAddons = async (...installations: Partial<Contract>[]): Promise<CatalogAddon[]> =>
  Promise.all((await makeCards(...installations)).map(hydrateCatalogAddon))

export const makeEntry = (addon: CatalogAddon, changes: Partial<NativeRegistryEntry> = {}): NativeRegistryEntry => {
  const packageName = changes.packageName ?? 'pkg'
  const files = ['talvena-install.json', 'manifest.json', 'layout.json']
  return {
    installationId: `installation of ${addon.id}`,
    addonId: addon.id,
    version: addon.version,
    installedAt: '2026-12-01T10:00:00Z',
    checkedAt: '2026-12-01T10:00:00Z',
    targetName: 'Community',
    mode: nativeModeMarker,
    packageName,
    sourceChecksum: addon.checksum,
    managedFiles: files.map((file) => `${packageName}/${file}`),
    cacheHit: false,
    targetToken: 'token',
    simulatorId: 'msfs-2024',
    packageProfile: addon.package.formatVersion,
    integrityState: 'current',
    ...changes,
  }
}

export const makeFolder = (changes: Partial<CommunityScanEntry>): CommunityScanEntry => ({
  name: 'folder',
  hasManifest: true,
  requiredFiles: [],
  missingRequiredFiles: [],
  corruptManagedFiles: [],
  ...changes,
})

export const makeScan = (...folders: CommunityScanEntry[]): CommunityScanReport => ({
  scannedAt: '2026-12-26T10:00:00Z',
  canScan: true,
  message: `${folders.length} folder(s) detected.`,
  folders,
})
