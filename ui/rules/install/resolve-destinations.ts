// Decides where a batch goes without asking, from the stored simulator selection or from a link's target.
import type { SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { uniqueBy } from '../../lib/group-by'
import { type CatalogAddon, signedTargetsOf } from '../catalog/addon'
import { simulatorIds } from '../catalog/simulators'
import { type DestinationItem, isSignedFor } from './destination-item'
import { type DestinationOption, membersOf, offersTarget, preferredDestinationKeys } from './destinations'
import { belongsTo, selectedSimulatorIds, simulatorListLabel } from './targets'

/** With `recovery`, the user can put it right in that section of the settings. */
type Refusal = { status: 'blocked'; reason: string; recovery?: 'installations' }

export type DestinationResolution =
  | { status: 'ready'; options: DestinationOption[] }
  | { status: 'installed'; options: DestinationOption[] }
  | { status: 'choose' }
  | Refusal

const blocked = (reason: string): Refusal => ({ status: 'blocked', reason })
const blockedBySettings = (reason: string): Refusal => ({ ...blocked(reason), recovery: 'installations' })

const resolveLink = (options: readonly DestinationOption[], token: string): DestinationResolution => {
  const isLinked = ({ targetToken }: SelectedTarget) => targetToken === token
  const [option, second] = options.filter(
    (other) => membersOf(other).some(isLinked) && other.items.every(({ target }) => isLinked(target ?? other.target)),
  )
  if (!option || second) {
    return blocked(
      translate('La destination indiquée par le lien n’est plus disponible. Ouvrez l’add-on depuis le Hub.'),
    )
  }
  if (option.enabled) return { status: 'ready', options: [option] }
  if (option.items.length > 0 && option.items.every(({ satisfied }) => satisfied))
    return { status: 'installed', options: [option] }
  return blocked(option.reason || translate('Cette destination ne peut pas recevoir l’add-on.'))
}

const runsIn = (addon: CatalogAddon, simulatorId: SelectedTarget['simulatorId']) => {
  const signed = signedTargetsOf(addon)
  return (
    addon.compatibility.includes(simulatorId) &&
    (signed.length === 0 || signed.some((target) => belongsTo(target, simulatorId)))
  )
}

const madeForOthers = (name: string, needed: readonly string[], selected: readonly string[]): string =>
  translate`L’add-on « ${name} » est prévu pour ${simulatorListLabel(needed)}. Votre sélection actuelle : ${simulatorListLabel(selected)}.`

/** Says what the add-on is for when none of the chosen simulators can take it. */
export const simulatorMismatch = (
  addon: CatalogAddon,
  selection: readonly SelectedTarget[] | null,
): string | undefined => {
  const needed = simulatorIds.filter((id) => runsIn(addon, id))
  const selected = selectedSimulatorIds(selection)
  const isMismatch = needed.length > 0 && selected.length > 0 && !needed.some((id) => selected.includes(id))
  return isMismatch ? madeForOthers(addon.name, needed, selected) : undefined
}

const selectionAdvice = (isDetected: boolean, needed: readonly string[]): string => {
  if (needed.length > 1) {
    return isDetected
      ? translate('Sélectionnez un simulateur compatible dans les paramètres d’installation.')
      : translate(
          'Aucun de ces simulateurs n’est détecté. Installez-en un ou relancez la détection dans les paramètres d’installation.',
        )
  }
  return isDetected
    ? translate`Sélectionnez ${simulatorListLabel(needed)} dans les paramètres d’installation.`
    : translate(
        'Ce simulateur n’est pas détecté. Installez-le ou relancez sa détection dans les paramètres d’installation.',
      )
}

const explainNoCompatibleDestination = (
  all: readonly DestinationOption[],
  chosen: readonly DestinationOption[],
): Refusal => {
  const addons = uniqueBy(
    all.flatMap(({ items }) => items.map(({ addon }) => addon)),
    ({ id }) => id,
  )
  const isSingle = addons.length === 1
  const subject = isSingle ? addons[0]?.name || translate('Cet add-on') : translate('les add-ons sélectionnés')
  const needed = simulatorIds.filter((id) => addons.some((addon) => runsIn(addon, id)))
  if (needed.length === 0) {
    return blocked(
      translate`Le Hub ne peut pas déterminer une destination compatible pour ${subject}. Actualisez le catalogue, puis réessayez.`,
    )
  }
  const selected = chosen.map(({ target }) => target.simulatorId)
  const shared = needed.filter((id) => selected.includes(id))
  if (shared.length > 0) {
    return blockedBySettings(
      translate`Le Hub n’a pas trouvé de dossier d’installation compatible pour ${subject} dans ${simulatorListLabel(shared)}. Relancez la détection des simulateurs dans les paramètres d’installation.`,
    )
  }
  const mismatch = isSingle
    ? madeForOthers(subject, needed, selected)
    : translate`Les add-ons sélectionnés sont prévus pour ${simulatorListLabel(needed)}. Votre sélection actuelle : ${simulatorListLabel(selected)}.`
  const isDetected = all.some(({ target }) => needed.includes(target.simulatorId))
  return blockedBySettings(`${mismatch} ${selectionAdvice(isDetected, needed)}`)
}

/** The items that are meant for this destination; the others are passed over in silence. */
const relevantItems = (option: DestinationOption): DestinationItem[] =>
  option.items.filter(
    ({ addon, target }) =>
      addon.compatibility.includes(option.target.simulatorId) &&
      (signedTargetsOf(addon).length === 0 ||
        (target ? [target] : membersOf(option)).some((member) => isSignedFor(addon, member))),
  )

const resolveChosen = (
  all: readonly DestinationOption[],
  chosen: readonly DestinationOption[],
): DestinationResolution => {
  const options = chosen.filter((option) => relevantItems(option).length > 0)
  if (options.length === 0) return explainNoCompatibleDestination(all, chosen)
  for (const option of options) {
    const refused = relevantItems(option).find(({ action, satisfied }) => !satisfied && !(action && option.enabled))
    if (!refused) continue
    return blocked(
      refused.reason ||
        option.reason ||
        translate(
          'Une installation sélectionnée ne peut pas recevoir cet add-on. Vérifiez ses informations dans le Hub.',
        ),
    )
  }
  const enabled = options.filter((option) => option.enabled)
  return enabled.length > 0 ? { status: 'ready', options: enabled } : { status: 'installed', options }
}

/** The options must be merged already. */
export const resolveDestinations = (
  options: readonly DestinationOption[],
  selection: readonly SelectedTarget[] | null,
  linkToken?: string,
): DestinationResolution => {
  if (linkToken) return resolveLink(options, linkToken)
  const keys = preferredDestinationKeys(options, selection)
  const chosen = options.filter(({ key }) => keys.includes(key))
  if (!selection) return chosen.length > 0 ? resolveChosen(options, chosen) : { status: 'choose' }
  if (selection.length === 0) {
    return blockedBySettings(
      translate(
        'Aucun simulateur n’est sélectionné pour les installations. Choisissez au moins un simulateur dans les paramètres d’installation.',
      ),
    )
  }
  if (chosen.length === 0) {
    const lost = simulatorListLabel(selectedSimulatorIds(selection))
    return blockedBySettings(
      translate`Vos simulateurs sélectionnés (${lost}) ne sont plus détectés. Relancez la détection dans les paramètres d’installation.`,
    )
  }
  if (!selection.every((target) => chosen.some((option) => offersTarget(option, target)))) {
    return blockedBySettings(
      translate(
        'Un simulateur sélectionné n’est plus détecté. Relancez la détection dans les paramètres d’installation avant de continuer.',
      ),
    )
  }
  return resolveChosen(options, chosen)
}
