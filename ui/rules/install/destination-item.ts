// What one add-on needs in one Community folder: an install, an update, a repair, or nothing, and why.
import type { NativeRegistryEntry, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { type CatalogAddon, isHydratable, isUnhydratedCard, signedTargetsOf } from '../catalog/addon'
import { simulatorNames } from '../catalog/simulators'
import { installBlockReason } from './install-plan'
import { groupIntegrityState, needsRepair } from './install-state'
import { entriesOn, type InstalledRegistry, isPrivateCandidateRecord, rootFolderOf } from './installations'

export type InstallAction = 'install' | 'update' | 'repair'

export type DestinationItem = {
  addon: CatalogAddon
  action?: InstallAction
  installation?: NativeRegistryEntry
  reason: string
  /** Installed there already, and nothing needs doing. */
  satisfied?: boolean
  /** On a merged destination, the folder that this add-on goes to. */
  target?: SelectedTarget
}

const registryObstacle = (entries: readonly NativeRegistryEntry[], target: SelectedTarget) => {
  if (entries.some(isPrivateCandidateRecord)) {
    return translate('Une version privée est installée ici. Gérez-la depuis le canal privé.')
  }
  if (entries.some(({ simulatorId }) => simulatorId !== target.simulatorId)) {
    return translate(
      'L’installation enregistrée ne correspond pas au simulateur détecté. Vérifiez Add-ons installés avant de continuer.',
    )
  }
  return undefined
}

type Verdict = Pick<DestinationItem, 'action' | 'reason' | 'satisfied'>

export const isSignedFor = (addon: CatalogAddon, { logicalTarget }: SelectedTarget) =>
  logicalTarget !== undefined && signedTargetsOf(addon).includes(logicalTarget)

const judgeCard = (card: CatalogAddon, target: SelectedTarget, isInstalled: boolean): Verdict => {
  if (!isHydratable(card)) return { reason: card.hub.reason || translate('Cet add-on ne peut pas être vérifié.') }
  if (!isSignedFor(card, target))
    return { reason: translate('Cet add-on n’est pas compatible avec cette destination.') }
  const reason = isInstalled
    ? translate('Installation à vérifier avant de continuer.')
    : translate('Informations d’installation vérifiées avant le téléchargement.')
  return { action: 'install', reason }
}

const judgeAddon = (addon: CatalogAddon, target: SelectedTarget, entries: readonly NativeRegistryEntry[]): Verdict => {
  const blocked = installBlockReason(addon)
  if (blocked) return { reason: blocked }
  if (!addon.compatibility.includes(target.simulatorId)) {
    return { reason: translate`Cet add-on n’est pas compatible avec ${simulatorNames[target.simulatorId]}.` }
  }
  if (!isSignedFor(addon, target)) return { reason: translate('Cet add-on ne s’installe pas dans cette destination.') }
  if (entries.length === 0) return { action: 'install', reason: translate('Pas encore installé dans ce simulateur.') }

  const { status, canRepair } = groupIntegrityState(addon, entries, undefined, target.logicalTarget)
  if (status === 'update')
    return { action: 'update', reason: translate('Une mise à jour est disponible dans ce simulateur.') }
  if (status !== 'repair') return { satisfied: true, reason: translate('Déjà installé dans ce simulateur.') }
  return canRepair
    ? { action: 'repair', reason: translate('Cette installation nécessite une réparation.') }
    : { reason: translate('Cette installation nécessite une réparation, indisponible pour le moment.') }
}

/** While `planning`, a card counts as installable: its publication is loaded and judged later. */
export const evaluateDestination = (
  addon: CatalogAddon,
  target: SelectedTarget,
  registry: InstalledRegistry,
  planning = false,
): DestinationItem => {
  const entries = entriesOn(registry, addon.id, target.targetToken)
  const rootFolder = rootFolderOf(addon) ?? addon.packageName
  const installation = entries.find(({ packageName }) => packageName === rootFolder) ?? entries[0]
  const obstacle = registryObstacle(entries, target)
  if (obstacle) return { addon, installation, reason: obstacle }
  const isCard = planning && isUnhydratedCard(addon)
  return {
    addon,
    installation,
    ...(isCard ? judgeCard(addon, target, entries.length > 0) : judgeAddon(addon, target, entries)),
  }
}

/** A plan need not install this dependency on the target. */
export const isInstalledForPlanning = (
  addonId: string,
  registry: InstalledRegistry,
  target: SelectedTarget,
  catalog: readonly CatalogAddon[],
): boolean => {
  const entries = entriesOn(registry, addonId, target.targetToken)
  if (entries.length === 0) return false
  const addon = catalog.find(({ id }) => id === addonId)
  if (addon) return evaluateDestination(addon, target, registry).satisfied === true
  return !registryObstacle(entries, target) && !entries.some(needsRepair)
}
