// What a scan of a Community folder found, judged against the catalogue and the registry.
import type {
  CommunityScanEntry,
  CommunityScanReport,
  CommunityTarget,
  NativeRegistryEntry,
  SelectedTarget,
} from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { groupBy, uniqueBy } from '../../lib/group-by'
import { type CatalogAddon, isUnhydratedCard, signedTargetsOf } from '../catalog/addon'
import type { Conflict } from '../catalog/install-contract'
import {
  diskCheckOf,
  folderNamesOf,
  type IntegrityState,
  integrityState,
  matchScannedFolder,
  needsRepair,
} from '../install/install-state'
import { isPrivateCandidateRecord } from '../install/installations'
import { targetOfFolder } from '../install/targets'

export type ScanRow = {
  folderName: string
  label: string
  detail: string
  status: 'managed' | 'catalog-match' | 'conflict' | 'unmanaged'
  severity: IntegrityState['severity']
  updateAvailable?: boolean
  addonId?: string
  version?: string
}

type CommunityScanView = {
  result: CommunityScanReport
  /** What needs the user first: conflicts, folders to add, folders to check, then the rest; each in the scan's order. */
  rows: ScanRow[]
  counts: Record<ScanRow['status'], number>
  /** Only a publication declares conflicts, and cards come without theirs. */
  knowsConflicts: boolean
}

type Target = Pick<SelectedTarget, 'logicalTarget'>

type Known = {
  entry?: NativeRegistryEntry
  addon?: CatalogAddon
  conflict?: Conflict & { addonId: string }
  target: Target
}

/** False where the Hub would refuse: for the user's leftovers, a renamed copy, or the wrong kind of Community folder. */
const canBeAdopted = (addon: CatalogAddon, { name, hasManifest }: CommunityScanEntry, { logicalTarget }: Target) => {
  const signed = signedTargetsOf(addon)
  const isSignedHere = !logicalTarget || signed.length === 0 || signed.includes(logicalTarget)
  return hasManifest && folderNamesOf(addon).includes(name) && isSignedHere
}

const judge = (folder: CommunityScanEntry, { entry, addon, conflict, target }: Known): Omit<ScanRow, 'folderName'> => {
  const version = folder.manifestVersion ?? undefined
  if (entry && isPrivateCandidateRecord(entry)) {
    return {
      status: 'managed',
      label: folder.manifestTitle || entry.packageName,
      detail: translate('Version privée gérée par le Hub. Retrouvez ses commandes dans le canal privé.'),
      severity: entry.integrityState === 'repair' || entry.integrityState === 'incomplete' ? 'warning' : 'ok',
      addonId: entry.addonId,
      version: entry.version,
    }
  }
  if (entry && addon) {
    const { status, severity, message } = integrityState(addon, entry, diskCheckOf(folder))
    const detail = status === 'healthy' ? translate('Géré par Talvena Hub, version {0}.', entry.version) : message
    const updateAvailable = status === 'update'
    const { name: label, id: addonId } = addon
    return { status: 'managed', label, detail, severity, updateAvailable, addonId, version: entry.version }
  }
  if (addon && canBeAdopted(addon, folder, target)) {
    const detail = translate('Addon connu du catalogue, mais non géré par ce registre local.')
    return { status: 'catalog-match', label: addon.name, detail, severity: 'warning', addonId: addon.id, version }
  }
  if (conflict) {
    const { label, note, severity, addonId } = conflict
    return { status: 'conflict', label, detail: note, severity, addonId, version }
  }
  if (entry) {
    // The catalogue is not loaded, or no longer has the add-on.
    const isDamaged = needsRepair(entry)
    const detail = isDamaged
      ? translate('Le dernier contrôle natif a trouvé une installation incomplète.')
      : translate('Géré par Talvena Hub, version {0}.', entry.version)
    const label = folder.manifestTitle || entry.packageName
    return { status: 'managed', label, detail, severity: isDamaged ? 'warning' : 'ok', version: entry.version }
  }
  return {
    status: 'unmanaged',
    label: folder.manifestTitle || folder.manifestPackageName || folder.name,
    detail: folder.hasManifest
      ? translate('Dossier Community détecté, non géré par Talvena Hub.')
      : translate('Dossier sans manifest MSFS détecté.'),
    severity: 'warning',
    addonId: addon?.id,
    version,
  }
}

const urgency = ({ status, severity }: ScanRow): number =>
  ({ conflict: 0, 'catalog-match': 1, managed: severity === 'ok' ? 4 : 2, unmanaged: 3 })[status]

/** `entries` are the installations in the scanned folder, the target. */
export const buildScanReport = (
  catalog: readonly CatalogAddon[],
  entries: readonly NativeRegistryEntry[],
  result: CommunityScanReport,
  target: Target,
): CommunityScanView => {
  const entriesByName = groupBy(entries, ({ packageName }) => packageName.toLowerCase())
  const conflicts = groupBy(
    catalog.flatMap(({ id, package: { conflicts } }) => conflicts.map((conflict) => ({ ...conflict, addonId: id }))),
    ({ packageName }) => packageName,
  )
  const addonOf = matchScannedFolder(catalog)
  const rows = result.folders.map((folder) => ({
    folderName: folder.name,
    ...judge(folder, {
      entry: entriesByName.get(folder.name.toLowerCase())?.[0],
      addon: addonOf(folder),
      conflict: conflicts.get(folder.name)?.[0],
      target,
    }),
  }))
  const counts = { managed: 0, 'catalog-match': 0, conflict: 0, unmanaged: 0 }
  for (const { status } of rows) counts[status]++
  const knowsConflicts = catalog.some((addon) => !isUnhydratedCard(addon))
  return { result, rows: rows.sort((a, b) => urgency(a) - urgency(b)), counts, knowsConflicts }
}

/** Add-on id → the scanned folders that it declares a conflict with. */
export const conflictFoldersByAddon = ({ rows }: CommunityScanView): Map<string, string[]> => {
  const conflicts = groupBy(
    rows.filter(({ status }) => status === 'conflict'),
    ({ addonId = '' }) => addonId,
  )
  return new Map([...conflicts].map(([addonId, found]) => [addonId, found.map(({ folderName }) => folderName)]))
}

/** The Community folders beside the scanned one, one of each kind. */
export const otherFolders = (scanned: SelectedTarget, detected: readonly CommunityTarget[]): SelectedTarget[] => {
  const folders = detected.flatMap((folder) => targetOfFolder(folder) ?? [])
  const others = folders.filter(({ logicalTarget }) => logicalTarget !== scanned.logicalTarget)
  return uniqueBy(others, ({ logicalTarget }) => logicalTarget)
}
