// What the target-choice dialog offers and says.
import type { CommunityTarget, LogicalTarget, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import type { CatalogAddon } from '../catalog/addon'
import {
  buildDestinationOptions,
  type DestinationOption,
  mergeSimulatorDestinations,
  preferredDestinationKeys,
} from './destinations'
import type { InstalledRegistry } from './installations'

export type ChoiceRequest = {
  /** Empty when simulators are chosen for future installs. */
  addons: readonly CatalogAddon[]
  mode: 'single' | 'multiple'
  /** None for an install. */
  purpose?: 'addon-confirmation' | 'simulator-settings'
  linkToken?: string
  allowedTargets?: readonly LogicalTarget[]
  preferredTargets: readonly SelectedTarget[] | null
  /** Asked by the install list or a link, not by a click in the window. */
  isUnasked?: boolean
}

export type TargetChoice = ChoiceRequest & {
  id: number
  /** "hidden": the first detection of an install, which may need no dialog at all. */
  status: 'hidden' | 'loading' | 'ready' | 'error'
  options: readonly DestinationOption[]
  errorMessage?: string
  answer: (chosen: DestinationOption[] | undefined) => void
}

const restricted = (
  option: DestinationOption,
  { addons, linkToken, allowedTargets }: ChoiceRequest,
): DestinationOption => {
  const { targetToken, logicalTarget } = option.target
  if (allowedTargets && !allowedTargets.some((allowed) => allowed === logicalTarget)) {
    return {
      ...option,
      enabled: false,
      reason: translate('Cette version n’est pas compatible avec cette destination.'),
    }
  }
  if (linkToken && targetToken !== linkToken) {
    return { ...option, enabled: false, reason: translate('Cette destination ne correspond pas à celle du lien reçu.') }
  }
  return addons.length === 0 ? { ...option, enabled: true, reason: undefined } : option
}

export const choiceOptions = (
  request: ChoiceRequest,
  detected: readonly CommunityTarget[],
  registry: InstalledRegistry,
): DestinationOption[] => {
  const folders = buildDestinationOptions(request.addons, detected, registry, true)
  const options = mergeSimulatorDestinations(folders.map((option) => restricted(option, request)))
  if (request.purpose !== 'addon-confirmation') return options
  const keys = preferredDestinationKeys(options, request.preferredTargets)
  return options.filter(({ key }) => keys.includes(key))
}

export const enabledOptions = ({ options }: Pick<TargetChoice, 'options'>): DestinationOption[] =>
  options.filter(({ enabled }) => enabled)

export const initialSelection = (choice: TargetChoice): string[] => {
  const enabled = enabledOptions(choice).map(({ key }) => key)
  const preferred = preferredDestinationKeys(choice.options, choice.preferredTargets)
  const isAmbiguous = preferred.length === 0 || (choice.mode === 'single' && preferred.length > 1)
  if (isAmbiguous) return enabled.length === 1 ? enabled : []
  return preferred.filter((key) => enabled.includes(key))
}

// ---- texts ------------------------------------------------------------------------------------------------------------

const simulatorCount = (options: readonly DestinationOption[]) =>
  new Set(options.map(({ target }) => target.simulatorId)).size

const choosesSimulators = ({ purpose, mode }: TargetChoice) => purpose === 'simulator-settings' && mode === 'multiple'

export const choiceSubject = ({ addons }: ChoiceRequest): string | undefined =>
  addons.length > 1 ? `${addons.length} add-ons` : addons[0]?.name

export const choiceTitle = (choice: TargetChoice): string => {
  const subject = choiceSubject(choice)
  if (choice.purpose === 'addon-confirmation' && subject) return subject
  if (choosesSimulators(choice)) return translate('Choisir vos simulateurs')
  if (choice.mode === 'single') return translate('Choisir le simulateur')
  return subject ? translate`Installer ${subject}` : translate('Installer un add-on')
}

export const choiceDescription = (choice: TargetChoice): string => {
  if (choosesSimulators(choice))
    return translate('Choisissez un ou plusieurs simulateurs pour vos prochaines installations.')
  if (choice.purpose === 'addon-confirmation') {
    const enabled = enabledOptions(choice)
    return choice.mode === 'multiple' && enabled.length === 2 && simulatorCount(enabled) === 2
      ? translate('Choisissez un simulateur ou les deux.')
      : translate('Choisissez où installer cet add-on.')
  }
  return choice.mode === 'single'
    ? translate('Choisissez le simulateur à utiliser dans le Hub.')
    : translate('Choisissez où installer cet add-on. Vous pouvez sélectionner plusieurs simulateurs.')
}

export const optionReason = ({ enabled, reason, alreadyInstalled }: DestinationOption, { purpose }: ChoiceRequest) => {
  if (enabled && purpose === 'addon-confirmation') return undefined
  if (reason) return reason
  if (alreadyInstalled) return translate('Déjà installé')
  return enabled ? undefined : translate('Installation indisponible pour ce simulateur.')
}

export const optionFolder = ({ destinationPath, automaticDestination }: DestinationOption): string =>
  (automaticDestination ? translate('Dossier du simulateur : ') : translate('Dossier : ')) + destinationPath

/** Stands under the options. */
export const choiceNote = (choice: TargetChoice): string | undefined => {
  const count = enabledOptions(choice).length
  if (count === 0) return translate('Aucune des destinations détectées ne permet cette installation.')
  if (choice.purpose === 'simulator-settings' && count === 1)
    return translate('Un seul simulateur a été détecté sur ce PC.')
  if (choice.purpose || choice.mode === 'single') return undefined
  return translate('Les add-ons seront installés dans chaque simulateur sélectionné compatible.')
}

export const choiceStatus = (choice: TargetChoice, selected: readonly DestinationOption[]): string | undefined => {
  if (enabledOptions(choice).length > 1 && selected.length === 0) {
    return choice.mode === 'single'
      ? translate('Sélectionnez un simulateur pour continuer.')
      : translate('Sélectionnez au moins un simulateur pour continuer.')
  }
  if (choice.purpose !== 'simulator-settings') return undefined
  return translate('Ce choix s’applique aux prochaines installations du catalogue et de votre liste Talvena sur ce PC.')
}

export const confirmText = (choice: TargetChoice, selected: readonly DestinationOption[]): string => {
  if (choosesSimulators(choice)) return translate('Enregistrer')
  if (choice.mode === 'single') return translate('Utiliser ce simulateur')
  if (selected.length < 2) return translate('Installer')
  return simulatorCount(selected) === selected.length
    ? translate`Installer dans ${selected.length} simulateurs`
    : translate('Installer dans les destinations choisies')
}
