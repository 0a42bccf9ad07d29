// The simulator selection and the reviewer's test target in local storage. Tokens read here are detected again before use.
import * as v from 'valibot'
import type { SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { nativeModeMarker } from '../../lib/settings'
import { readStored, readStoredJson, writeStored } from '../../lib/storage'
import { logicalTargets, simulatorIds } from '../catalog/simulators'
import { belongsTo } from './targets'

const targetKey = 'talvena-hub-community-target'
const targetNameKey = 'talvena-hub-target-name'
const selectionKey = 'talvena-hub-simulator-targets'
const maxSelectionLength = 65_536

const shortText = v.pipe(v.string(), v.maxLength(1024))
const storedTarget = v.pipe(
  v.object({
    name: shortText,
    mode: v.literal(nativeModeMarker),
    targetToken: v.pipe(v.string(), v.maxLength(4096), v.regex(/\S/)),
    simulatorId: v.picklist(simulatorIds),
    logicalTarget: v.optional(v.picklist(logicalTargets)),
  }),
  v.check(({ logicalTarget, simulatorId }) => !logicalTarget || belongsTo(logicalTarget, simulatorId)),
)
const testMark = v.object({ isForTests: v.literal(true) })
const storedTargets = v.pipe(v.array(storedTarget), v.maxLength(64))
const storedSelection = v.object({ version: v.literal(1), targets: storedTargets })

/** A later duplicate takes the place of the earlier one. */
const distinct = (targets: readonly SelectedTarget[]): SelectedTarget[] => {
  const key = ({ simulatorId, targetToken, logicalTarget }: SelectedTarget) =>
    JSON.stringify([simulatorId, targetToken, logicalTarget])
  return [...new Map(targets.map((target) => [key(target), target])).values()]
}

const selectionText = (targets: readonly SelectedTarget[]) => JSON.stringify({ version: 1, targets })

export const readTestTarget = (): SelectedTarget | null => {
  const parsed = v.safeParse(storedTarget, readStoredJson(targetKey))
  return parsed.success ? parsed.output : null
}

export const saveTestTarget = (target: SelectedTarget): void => {
  if (!v.is(storedTarget, target)) throw new Error(translate('Sélectionnez un dossier MSFS détecté par le Hub.'))
  writeStored(targetKey, JSON.stringify({ ...target, isForTests: true }))
  writeStored(targetNameKey, target.name)
}

/** In earlier versions, the test target's key held the folder of the last install. */
const migrateSelectedTarget = (): SelectedTarget[] | null => {
  if (readStored(targetKey) === null || v.is(testMark, readStoredJson(targetKey))) return null
  const target = readTestTarget()
  if (target) writeStored(selectionKey, selectionText([target]))
  return target ? [target] : []
}

/** Null when the user has never chosen. A damaged selection is empty, which blocks installs until the next choice. */
export const readSimulatorSelection = (): SelectedTarget[] | null => {
  if (readStored(selectionKey) === null) return migrateSelectedTarget()
  const parsed = v.safeParse(storedSelection, readStoredJson(selectionKey, maxSelectionLength))
  return parsed.success ? distinct(parsed.output.targets) : []
}

/** Returns what was stored. */
export const saveSimulatorSelection = (targets: readonly SelectedTarget[]): SelectedTarget[] => {
  const parsed = v.safeParse(storedTargets, targets)
  if (!parsed.success) throw new Error(translate('Sélectionnez des simulateurs détectés par le Hub.'))
  const selection = distinct(parsed.output)
  const text = selectionText(selection)
  if (text.length > maxSelectionLength || !writeStored(selectionKey, text)) {
    throw new Error(translate('La sélection de simulateurs ne peut pas être enregistrée.'))
  }
  return selection
}
