// The condition of an installation: what the catalogue expects, beside what the registry and the last scan found.
import type {
  CommunityScanEntry,
  CommunityScanReport,
  CommunityTarget,
  LogicalTarget,
  NativeRegistryEntry,
  SelectedTarget,
} from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { groupBy } from '../../lib/group-by'
import { compareVersions } from '../../lib/versions'
import { type CatalogAddon, isUnhydratedCard } from '../catalog/addon'
import { hasCatalogueUpdate, type InstalledRegistry, rootFolderOf } from './installations'
import { logicalTargetOf } from './targets'

/** What a Community scan found of one add-on; paths are relative to the Community folder. */
export type DiskCheck = { missingFiles: string[]; corruptFiles: string[] }

export type IntegrityState = {
  status: 'unknown' | 'healthy' | 'update' | 'repair'
  severity: 'ok' | 'warning' | 'error'
  label: string
  message: string
  expectedFiles: string[]
  registryMissingFiles: string[]
  diskChecked: boolean
  diskMissingFiles: string[]
  diskCorruptFiles: string[]
  missingFiles: string[]
  canRepair: boolean
}

type Files = Omit<IntegrityState, 'status' | 'severity' | 'label' | 'message'>

const union = (...lists: (readonly string[])[]): string[] => [...new Set(lists.flat())]
/** Ignores letter case: a folder that a package spells in several ways is installed under one of them. */
const without = (files: readonly string[], others: readonly string[]) => {
  const known = new Set(others.map((file) => file.toLowerCase()))
  return files.filter((file) => !known.has(file.toLowerCase()))
}

// ---- expected files ---------------------------------------------------------------------------------------------------------

const installManifest = 'talvena-install.json'
/** What every package has, whatever its profile. */
const commonFiles = ['manifest.json', 'layout.json']

const addonRootFolder = (addon: CatalogAddon): string => {
  const folder = rootFolderOf(addon)
  if (!folder) throw new Error(translate("Le package {0} n'a aucune destination installable.", addon.id))
  return folder
}

const expectedFiles = (addon: CatalogAddon, packageName?: string): string[] => {
  if (isUnhydratedCard(addon)) return []
  const folder = packageName || addonRootFolder(addon)
  const { requiredFiles = commonFiles } = addon.package
  return union(
    [`${folder}/${installManifest}`],
    requiredFiles.map((file) => `${folder}/${file.replaceAll('\\', '/').replace(/^\/+/, '')}`),
  )
}

// ---- one installation ---------------------------------------------------------------------------------------------------------

export const needsRepair = ({ integrityState }: NativeRegistryEntry) =>
  ['repair', 'incomplete', 'unavailable'].includes(integrityState)

/**
 * A folder that the Hub took over as it stood holds only the Hub's own file so far, so that none was ever checked. Asked
 * first, the state spares a large installation the reading of its files.
 */
export const isAdoptedOnly = ({ integrityState, managedFiles, packageName }: NativeRegistryEntry) =>
  integrityState !== 'current' && managedFiles.length === 1 && managedFiles[0] === `${packageName}/${installManifest}`

/** Whole, as far as is known: an adopted copy is "incomplete" when it lacks files of the catalogue's version. */
export const isNewerThanCatalogue = (addon: CatalogAddon, entry: NativeRegistryEntry): boolean =>
  compareVersions(entry.version, addon.version) > 0 &&
  (!needsRepair(entry) || (entry.integrityState === 'incomplete' && isAdoptedOnly(entry)))

const missingFilesText = (files: Files, adoptedOnly: boolean): string => {
  if (files.diskCorruptFiles.length > 0) {
    return translate(
      'Scan disque : {0} fichier(s) géré(s) ne correspondent plus à leur SHA-256 publié. Une réparation les mettra de côté, sauf layout.json.',
      files.diskCorruptFiles.length,
    )
  }
  if (files.diskMissingFiles.length > 0) {
    return translate('Scan disque : {0} fichier(s) requis absent(s) dans Community.', files.diskMissingFiles.length)
  }
  return adoptedOnly
    ? translate(
        'Le Hub ne connaît pas encore les fichiers de cette copie. « Réparer » installe ceux de Talvena et garde vos ajouts.',
      )
    : translate('{0} fichier(s) attendu(s) manquent dans le registre local.', files.registryMissingFiles.length)
}

const notYetTracked = ({ missingFiles }: Files): string =>
  missingFiles.length > 0 ? translate(' {0} fichier(s) attendu(s) ne sont pas encore suivis.', missingFiles.length) : ''

const updateVerdict = () => ({ status: 'update', severity: 'warning', label: translate('Mise à jour') }) as const

const repairVerdict = (canRepair: boolean) =>
  ({
    status: 'repair',
    severity: canRepair ? 'warning' : 'error',
    label: canRepair ? translate('Réparation') : translate('Package incomplet'),
  }) as const

const healthyText = ({ expectedFiles: expected, diskChecked }: Files): string =>
  diskChecked
    ? translate('{0} fichier(s) requis validés dans Community.', expected.length)
    : translate('{0} fichier(s) attendu(s) suivis par le registre local.', expected.length)

const repairText = (files: Files, { integrityState }: NativeRegistryEntry, adoptedOnly: boolean): string => {
  if (files.missingFiles.length > 0) return missingFilesText(files, adoptedOnly)
  if (integrityState === 'unavailable') return translate('Le dossier installé n’est plus disponible sur cette cible.')
  if (integrityState === 'incomplete') {
    return translate('Le dernier contrôle natif a trouvé une installation incomplète.')
  }
  return translate('Le dernier contrôle natif demande une réparation.')
}

/** A card does not know its files yet: the registry and the scan alone decide. */
const cardState = (addon: CatalogAddon, entry: NativeRegistryEntry | undefined, files: Files): IntegrityState => {
  if (entry && hasCatalogueUpdate(addon, entry)) {
    return {
      ...files,
      ...updateVerdict(),
      message: translate('Version installée {0}, catalogue {1}.', entry.version, addon.version),
    }
  }
  if (entry && (needsRepair(entry) || isAdoptedOnly(entry) || files.missingFiles.length > 0)) {
    return {
      ...files,
      ...repairVerdict(true),
      message: translate(
        'Cette installation nécessite une réparation. Les fichiers que vous avez modifiés, sauf layout.json, seront mis de côté.',
      ),
    }
  }
  return {
    ...files,
    status: 'unknown',
    severity: 'ok',
    label: entry ? translate('Installé') : translate('Non installé'),
    message: entry
      ? translate('Installation présente sur ce PC. Ouvrez la fiche pour charger ses informations de vérification.')
      : translate('Les informations d’installation seront chargées à l’ouverture de la fiche.'),
  }
}

export const integrityState = (
  addon: CatalogAddon,
  entry?: NativeRegistryEntry,
  diskCheck?: DiskCheck,
): IntegrityState => {
  const expected = expectedFiles(addon, entry?.packageName)
  const isCard = isUnhydratedCard(addon)
  const registryMissing = entry && !isCard ? without(expected, entry.managedFiles) : []
  const { missingFiles: diskMissing = [], corruptFiles: diskCorrupt = [] } = diskCheck ?? {}
  const files: Files = {
    expectedFiles: expected,
    registryMissingFiles: registryMissing,
    diskChecked: diskCheck !== undefined,
    diskMissingFiles: diskMissing,
    diskCorruptFiles: diskCorrupt,
    missingFiles: union(registryMissing, diskMissing, diskCorrupt),
    canRepair: isCard
      ? addon.catalogEntry?.eligible === true
      : Boolean(addon.package.downloadUrl && addon.package.sha256),
  }
  if (entry && isNewerThanCatalogue(addon, entry)) {
    return {
      ...files,
      status: 'healthy',
      severity: 'ok',
      label: translate('Installé'),
      message: translate('Version installée {0}, catalogue {1}.', entry.version, addon.version),
    }
  }
  if (isCard) return cardState(addon, entry, files)

  if (!entry) {
    return {
      ...files,
      status: 'unknown',
      severity: 'ok',
      label: translate('Non installé'),
      message: translate('Aucun registre local pour cet addon.'),
    }
  }
  if (hasCatalogueUpdate(addon, entry)) {
    return {
      ...files,
      ...updateVerdict(),
      message: translate(
        'Version installée {0}, catalogue {1}.{2}',
        entry.version,
        addon.version,
        notYetTracked(files),
      ),
    }
  }
  if (files.missingFiles.length > 0 || needsRepair(entry)) {
    return { ...files, ...repairVerdict(files.canRepair), message: repairText(files, entry, isAdoptedOnly(entry)) }
  }
  return { ...files, status: 'healthy', severity: 'ok', label: translate('Intégrité'), message: healthyText(files) }
}

/** What an installation needs, if the Hub can do it. */
export const neededAction = ({ status, canRepair }: IntegrityState): 'update' | 'repair' | undefined => {
  if (status === 'update') return 'update'
  return status === 'repair' && canRepair ? 'repair' : undefined
}

// ---- several packages of one add-on ----------------------------------------------------------------------------------------------

/** Folders of a bundle that the target should hold and no installation has. */
const missingPackages = (addon: CatalogAddon, entries: readonly NativeRegistryEntry[], target?: LogicalTarget) => {
  const signed = addon.package.packageMappings?.filter((mapping) => mapping.target === target) ?? []
  return without(
    union(signed.map(({ destination }) => destination)),
    entries.map(({ packageName }) => packageName),
  )
}

/** The entries are those of one folder. Without its kind, a bundle's missing folders go unnoticed. */
export const groupIntegrityState = (
  addon: CatalogAddon,
  entries: readonly NativeRegistryEntry[],
  diskCheck?: DiskCheck,
  target?: LogicalTarget,
): IntegrityState => {
  const states = entries.map((entry) => integrityState(addon, entry, diskCheck))
  const base =
    states.find(({ status }) => status === 'update') ??
    states.find(({ status }) => status === 'repair') ??
    states[0] ??
    integrityState(addon, undefined, diskCheck)
  const absent = missingPackages(addon, entries, target)
  const isNewer = entries.every((entry) => isNewerThanCatalogue(addon, entry))
  if (isNewer || (entries.length < 2 && absent.length === 0)) return base

  const absentFiles = absent.flatMap((folder) => expectedFiles(addon, folder))
  const ofAll = (list: 'diskMissingFiles' | 'diskCorruptFiles') => union(...states.map((state) => state[list]))
  const withAbsent = (list: 'expectedFiles' | 'registryMissingFiles' | 'missingFiles') =>
    union(...states.map((state) => state[list]), absentFiles)
  const files: Files = {
    expectedFiles: withAbsent('expectedFiles'),
    registryMissingFiles: withAbsent('registryMissingFiles'),
    diskChecked: base.diskChecked,
    diskMissingFiles: ofAll('diskMissingFiles'),
    diskCorruptFiles: ofAll('diskCorruptFiles'),
    missingFiles: withAbsent('missingFiles'),
    canRepair: states.every(({ canRepair }) => canRepair),
  }

  if (base.status === 'update') {
    const versions = union(entries.map(({ version }) => version))
    const plural = versions.length > 1 ? 's' : ''
    return {
      ...base,
      ...files,
      message: translate(
        'Version{0} installée{1} {2}, catalogue {3}.{4}',
        plural,
        plural,
        versions.join(' / '),
        addon.version,
        notYetTracked(files),
      ),
    }
  }
  if (base.status === 'repair' || absent.length > 0) {
    const message = files.missingFiles.length > 0 ? missingFilesText(files, entries.every(isAdoptedOnly)) : base.message
    return { ...files, ...repairVerdict(files.canRepair), message }
  }
  return { ...base, ...files, message: base.status === 'healthy' ? healthyText(files) : base.message }
}

/** An installation, and the condition of all that the add-on has in that folder. */
export type Installation = { entry: NativeRegistryEntry; integrity: IntegrityState }

/** The installation that needs something, or else any; and every chosen simulator that has one. */
export type InstalledAddon = Installation & { simulatorIds: readonly NativeRegistryEntry['simulatorId'][] }

type FolderScan = { target: SelectedTarget; diskChecks: ReadonlyMap<string, DiskCheck> }

const urgency = ({ integrity: { status } }: Installation): number => ['repair', 'update'].indexOf(status)

/**
 * By add-on id, in all Community folders of the chosen simulators, and everywhere while none was chosen. Of several
 * installations that need the same, the one in `openedFolder` comes first.
 */
export const installedInSimulators = (
  catalog: readonly CatalogAddon[],
  registry: InstalledRegistry,
  chosen: readonly SelectedTarget[] | null,
  detected: readonly CommunityTarget[] | null,
  openedFolder = '',
  scan?: FolderScan,
): ReadonlyMap<string, InstalledAddon> => {
  const installed = new Map<string, InstalledAddon>()
  const nearby = [...registry.values()].filter(
    (entry) =>
      !chosen ||
      chosen.some(
        ({ targetToken, simulatorId }) => targetToken === entry.targetToken || simulatorId === entry.simulatorId,
      ),
  )
  const isOpened = ({ targetToken }: NativeRegistryEntry) => targetToken === openedFolder
  const byAddon = groupBy(
    nearby.sort((a, b) => Number(isOpened(b)) - Number(isOpened(a))),
    ({ addonId }) => addonId,
  )
  for (const addon of catalog) {
    const entries = byAddon.get(addon.id)
    if (!entries) continue
    const installations = [...groupBy(entries, ({ targetToken }) => targetToken)].map(([token, records]) => {
      const diskCheck = scan && scan.target.targetToken === token ? scan.diskChecks.get(addon.id) : undefined
      const target = logicalTargetOf(records[0], detected)
      return { entry: records[0], integrity: groupIntegrityState(addon, records, diskCheck, target) }
    })
    const first = installations.reduce((best, other) => (urgency(other) > urgency(best) ? other : best))
    installed.set(addon.id, { ...first, simulatorIds: [...new Set(entries.map(({ simulatorId }) => simulatorId))] })
  }
  return installed
}

// ---- the last scan -----------------------------------------------------------------------------------------------------------------

/** The folders that an add-on is known to have. */
export const folderNamesOf = ({ package: { rootFolder }, packageName, packageNames = [] }: CatalogAddon) =>
  [rootFolder, packageName, ...packageNames].flatMap((name) => name || [])

/** Finds the add-on that a scanned folder belongs to: by folder name, by its manifest, or by the Hub's own file in it. */
export const matchScannedFolder = (
  catalog: readonly CatalogAddon[],
): ((folder: CommunityScanEntry) => CatalogAddon | undefined) => {
  const byName = new Map<string, number>()
  const byId = new Map<string, number>()
  catalog.forEach((addon, position) => {
    if (!byId.has(addon.id)) byId.set(addon.id, position)
    for (const name of folderNamesOf(addon)) if (!byName.has(name)) byName.set(name, position)
  })
  return ({ name, manifestPackageName, talvenaAddonId }) => {
    const found = [byName.get(name), byName.get(manifestPackageName ?? ''), byId.get(talvenaAddonId ?? '')]
    return catalog[Math.min(...found.map((position) => position ?? Infinity))]
  }
}

/** Only a folder whose required files were looked for has been checked. */
export const diskCheckOf = (folder: CommunityScanEntry): DiskCheck | undefined => {
  if (folder.requiredFiles.length === 0) return undefined
  return {
    missingFiles: folder.missingRequiredFiles,
    corruptFiles: folder.corruptManagedFiles,
  }
}

export const diskChecksFromScan = (
  catalog: readonly CatalogAddon[],
  scan: CommunityScanReport,
): Map<string, DiskCheck> => {
  const checks = new Map<string, DiskCheck>()
  if (!scan.canScan) return checks
  const addonOf = matchScannedFolder(catalog)
  for (const folder of scan.folders) {
    const check = diskCheckOf(folder)
    const addon = check && addonOf(folder)
    if (!addon) continue
    const known = checks.get(addon.id)
    checks.set(addon.id, {
      missingFiles: union(known?.missingFiles ?? [], check.missingFiles),
      corruptFiles: union(known?.corruptFiles ?? [], check.corruptFiles),
    })
  }
  return checks
}
