// The destinations offered for a set of add-ons: one for each detected folder, then one for each simulator.
import type { CommunityTarget, LogicalTarget, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { groupBy, uniqueBy } from '../../lib/group-by'
import type { CatalogAddon } from '../catalog/addon'
import { type DestinationItem, evaluateDestination, isSignedFor } from './destination-item'
import type { InstalledRegistry } from './installations'
import { matchesTarget, targetKey, targetOfFolder } from './targets'

export type DestinationOption = {
  key: string
  label: string
  simulatorFullName: string
  /** Some item has an action. */
  enabled: boolean
  reason?: string
  /** The button text for the items' actions. */
  action?: string
  alreadyInstalled: boolean
  debugDetail: string
  destinationPath: string
  /** On a merged destination, its representative member. */
  target: SelectedTarget
  items: DestinationItem[]
  /** The Community folders of one MSFS 2024, merged: each add-on goes to the one that it is signed for. */
  automaticDestination?: boolean
  memberTargets?: SelectedTarget[]
}

/** One install that the user asked for; its dependencies are added later. */
export type InstallRoot = {
  targetKey: string
  addon: CatalogAddon
  target: SelectedTarget
}

export const membersOf = ({ memberTargets, target }: DestinationOption): SelectedTarget[] => memberTargets ?? [target]

export const actionNames = { install: 'Installer', update: 'Mettre à jour', repair: 'Réparer' }
const countActions = (items: readonly DestinationItem[]) => items.filter(({ action }) => action).length

const actionLabelFor = (items: readonly DestinationItem[]): string | undefined => {
  const [action, other] = new Set(items.flatMap(({ action }) => action ?? []))
  return action && translate(other ? 'Installer / mettre à jour' : actionNames[action])
}

const summarize = (items: DestinationItem[], reasonForSeveral: string) => ({
  items,
  enabled: countActions(items) > 0,
  reason: items.length === 1 ? items[0]?.reason : reasonForSeveral,
  action: actionLabelFor(items),
  alreadyInstalled: items.length > 0 && items.every(({ installation }) => installation),
})

// ---- labels -------------------------------------------------------------------------------------------------------

const folderLabels: Record<LogicalTarget, string> = {
  'msfs-2020-community': 'Version MSFS 2020',
  'msfs-2024-community': 'Compatibilité MSFS 2020',
  'msfs-2024-community2024': 'Version MSFS 2024',
}

const origin = ({ label, source }: CommunityTarget): string[] => [
  label.replace(' UserCfg', '').replace(/ · Community(?:2024)?(?: \(compatibilité 2020\))?$/, ''),
  translate(source === 'user-cfg' ? 'Dossier configuré' : 'Dossier standard'),
]

const components = ({ destinationPath }: DestinationOption) => destinationPath.split('/').filter(Boolean)

/** Adds to equal labels the shortest end of their paths that tells them apart. */
const withDistinctLabels = (options: readonly DestinationOption[], minComponents: number): DestinationOption[] =>
  options.map((option) => {
    const paths = options.filter(({ label }) => label === option.label).map(components)
    if (paths.length === 1) return option
    const longest = Math.max(...paths.map(({ length }) => length))
    const differ = (count: number) =>
      new Set(paths.map((path) => path.slice(-count).join('/').toLowerCase())).size === paths.length
    let count = minComponents
    while (count < longest && !differ(count)) count++
    const path = components(option)
    return { ...option, label: `${option.label} · ${path.length > count ? '…/' : ''}${path.slice(-count).join('/')}` }
  })

// ---- one option for each folder -------------------------------------------------------------------------------------

export const buildDestinationOptions = (
  addons: readonly CatalogAddon[],
  detected: readonly CommunityTarget[],
  registry: InstalledRegistry,
  planning = false,
): DestinationOption[] => {
  const usable = detected.flatMap((folder) => {
    const target = targetOfFolder(folder)
    return target ? { folder, target, key: targetKey(target) } : []
  })
  const folders = uniqueBy(usable, ({ key }) => key)
  const options = folders.map(({ folder, target, key }): DestinationOption => {
    const items = uniqueBy(addons, ({ id }) => id).map((addon) =>
      evaluateDestination(addon, target, registry, planning),
    )
    const count = countActions(items)
    const reason = count
      ? translate`${count} add-on(s) sur ${items.length} peuvent être installés, mis à jour ou réparés ici.`
      : translate('Aucun add-on sélectionné ne peut être installé dans cette destination.')
    const hasTwin = folders.some((other) => other.key !== key && other.folder.logicalTarget === folder.logicalTarget)
    const label = [translate(folderLabels[folder.logicalTarget]), ...(hasTwin ? origin(folder) : [])]
    return {
      ...summarize(items, reason),
      key,
      label: label.filter(Boolean).join(' · '),
      simulatorFullName: folder.simulatorId.replace('msfs-', 'Microsoft Flight Simulator '),
      debugDetail: [folder.label, folder.path, folder.logicalTarget].join(' · '),
      destinationPath: folder.path,
      target,
    }
  })
  return withDistinctLabels(options, 2)
}

// ---- one option for each simulator ------------------------------------------------------------------------------------

/** The folder above the two Community folders of an MSFS 2024. The native side gives canonical paths. */
const packagesFolderOf = ({ target, destinationPath }: DestinationOption): string | undefined =>
  target.simulatorId === 'msfs-2024' ? destinationPath.replace(/\/[^/]+$/, '') || '/' : undefined

const mergedItem = (addon: CatalogAddon, members: readonly DestinationOption[]): DestinationItem => {
  const itemIn = ({ items }: DestinationOption) => items.find((item) => item.addon.id === addon.id)
  const [member, second] = members.filter(({ target }) => isSignedFor(addon, target))
  if (second) {
    const reason = translate(
      'Cet add-on indique plusieurs dossiers pour le même simulateur. Sa destination doit être clarifiée avant l’installation.',
    )
    return { addon, reason }
  }
  if (!member) {
    const reason = members.map((option) => itemIn(option)?.reason).find(Boolean)
    return { addon, reason: reason ?? translate('Cet add-on n’est pas compatible avec ce simulateur.') }
  }
  const { target, enabled, reason = translate('Cette destination n’est pas disponible.') } = member
  const item = itemIn(member)
  if (!item)
    return { addon, target, reason: translate('Les informations de cette destination ne sont plus disponibles.') }
  return item.action && !enabled ? { ...item, target, action: undefined, reason } : { ...item, target }
}

const mergedReason = (items: readonly DestinationItem[]): string => {
  const count = countActions(items)
  if (count > 0) {
    return translate`${count} add-on(s) sur ${items.length} peuvent être installés, mis à jour ou réparés dans ce simulateur.`
  }
  return items.every(({ satisfied }) => satisfied)
    ? translate('Les add-ons sélectionnés sont déjà installés dans ce simulateur.')
    : translate('Aucun add-on sélectionné ne peut être installé dans ce simulateur.')
}

const mergeGroup = (group: [DestinationOption, ...DestinationOption[]]): DestinationOption[] => {
  const packagesFolder = packagesFolderOf(group[0])
  if (!packagesFolder || uniqueBy(group, ({ target }) => target.logicalTarget).length < group.length) return group
  const members = group[0].target.logicalTarget === 'msfs-2024-community' ? group : group.toReversed()
  const representative = members.find(({ enabled }) => enabled) ?? members[0] ?? group[0]
  const addons = uniqueBy(
    members.flatMap(({ items }) => items.map(({ addon }) => addon)),
    ({ id }) => id,
  )
  const items = addons.map((addon) => mergedItem(addon, members))
  return [
    {
      ...representative,
      ...(items.length > 0 && summarize(items, mergedReason(items))),
      key: `simulator:${packagesFolder}`,
      label: representative.simulatorFullName,
      destinationPath: packagesFolder,
      debugDetail: members.map(({ debugDetail }) => debugDetail).join('\n'),
      automaticDestination: true,
      memberTargets: members.map(({ target }) => target),
    },
  ]
}

export const mergeSimulatorDestinations = (options: readonly DestinationOption[]): DestinationOption[] => {
  const groups = groupBy(options, (option) => packagesFolderOf(option) ?? option.key)
  return withDistinctLabels([...groups.values()].flatMap(mergeGroup), 1)
}

// ---- what was chosen ----------------------------------------------------------------------------------------------------

export const offersTarget = (option: DestinationOption, wanted: SelectedTarget): boolean =>
  membersOf(option).some((member) => matchesTarget(member, wanted))

/** For a user who has never chosen: the newest simulator, if there is only one of it. */
export const preferredDestinationKeys = (
  options: readonly DestinationOption[],
  preferred: readonly SelectedTarget[] | null,
): string[] => {
  if (preferred)
    return options.filter((option) => preferred.some((target) => offersTarget(option, target))).map(({ key }) => key)
  const newest = options.filter(({ target }) => target.simulatorId === 'msfs-2024')
  const candidates = newest.length > 0 ? newest : options
  return candidates.length === 1 ? candidates.map(({ key }) => key) : []
}

export const installRootsFor = (
  options: readonly DestinationOption[],
  keys: readonly string[] = options.map(({ key }) => key),
): InstallRoot[] =>
  [...new Set(keys)].flatMap((key) => {
    const option = options.find((other) => other.key === key)
    if (!option?.enabled) {
      throw new Error(
        translate('Une destination sélectionnée n’est plus disponible. Actualisez la détection avant de continuer.'),
      )
    }
    return option.items.flatMap(({ addon, action, target = option.target }) =>
      action ? { targetKey: targetKey(target), addon, target } : [],
    )
  })

/** The chosen folders that the add-on would be installed in. */
export const prerequisiteTargetsFor = (
  addon: CatalogAddon,
  detected: readonly CommunityTarget[],
  selection: readonly SelectedTarget[] | null,
): SelectedTarget[] => {
  const options = mergeSimulatorDestinations(buildDestinationOptions([addon], detected, new Map()))
  const keys = preferredDestinationKeys(options, selection)
  return options
    .filter(({ key }) => keys.includes(key))
    .map(({ items, target }) => items[0]?.target ?? target)
    .filter((target) => isSignedFor(addon, target) && addon.compatibility.includes(target.simulatorId))
}
