// Community folders as the page names them: by the token that detection handed out, never by a path.

import type {
  CommunityTarget,
  LogicalTarget,
  NativeRegistryEntry,
  SelectedTarget,
  SimulatorId,
} from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { isNative, nativeModeMarker } from '../../lib/settings'
import { logicalTargets, simulatorIds, simulatorNames } from '../catalog/simulators'

export const isSimulatorId = (id: unknown): id is SimulatorId => simulatorIds.some((known) => known === id)

export const belongsTo = (logicalTarget: unknown, simulatorId: SimulatorId): boolean =>
  logicalTargets.some((known) => known === logicalTarget && known.startsWith(`${simulatorId}-`))

export const targetOfFolder = (detected: CommunityTarget): SelectedTarget | undefined => {
  const { label, exists, targetToken, simulatorId, logicalTarget } = detected
  if (!exists || !targetToken?.trim() || !belongsTo(logicalTarget, simulatorId)) return undefined
  return { name: label, mode: nativeModeMarker, targetToken, simulatorId, logicalTarget }
}

/** The folder that holds an installation. The registry does not record its logical target. */
export const targetOfInstallation = (entry: NativeRegistryEntry): SelectedTarget | undefined => {
  const { targetName, mode, targetToken, simulatorId } = entry
  if (!isNative(entry) || !targetToken || !isSimulatorId(simulatorId)) return undefined
  return { name: targetName, mode, targetToken, simulatorId }
}

/** Which kind of folder holds an installation. Unknown while the folder is not detected. */
export const logicalTargetOf = (
  { targetToken }: NativeRegistryEntry,
  detected: readonly CommunityTarget[] | null,
): LogicalTarget | undefined =>
  detected?.find((folder) => folder.exists && folder.targetToken === targetToken)?.logicalTarget

/** The logical target is compared only when the wanted one has it. */
export const matchesTarget = (found: SelectedTarget | CommunityTarget, wanted: SelectedTarget): boolean =>
  isNative(wanted) &&
  found.targetToken === wanted.targetToken &&
  found.simulatorId === wanted.simulatorId &&
  (!wanted.logicalTarget || found.logicalTarget === wanted.logicalTarget)

/**
 * Whether the folder is missing with its disk. One that its simulator no longer uses has moved: the simulator's own
 * configuration then names another that is there.
 */
export const isUnmounted = (target: SelectedTarget, detected: readonly CommunityTarget[]): boolean =>
  !detected.some(
    ({ exists, simulatorId, targetToken, source }) =>
      exists && simulatorId === target.simulatorId && (targetToken === target.targetToken || source === 'user-cfg'),
  )

export const targetKey = ({ targetToken, logicalTarget }: SelectedTarget): string =>
  JSON.stringify([targetToken, logicalTarget])

export const selectedSimulatorIds = (selection: readonly SelectedTarget[] | null): SimulatorId[] => {
  const usable = (selection ?? []).filter((target) => isNative(target) && target.targetToken.trim() !== '')
  return [...new Set(usable.map(({ simulatorId }) => simulatorId))]
}

export const simulatorLabel = (id: string | null | undefined): string | undefined =>
  isSimulatorId(id) ? simulatorNames[id] : undefined

export const simulatorListLabel = (ids: readonly string[]): string =>
  simulatorIds
    .filter((id) => ids.includes(id))
    .map((id) => simulatorNames[id])
    .join(' / ')

/** The native side names the older Community folder of MSFS 2024 in French. */
export const displayTargetName = (name: string): string =>
  name.replace('compatibilité 2020', translate('compatibilité 2020'))
