import type { SelectedTarget } from '../../bridge/records'
import { saveSelectedTarget, saveSimulatorSelection } from '../../rules/install/stored-targets'
import { hub } from '../../state/hub-state'

/** The folder that the scan, a reviewer's test and the support report refer to. */
export const selectTarget = (target: SelectedTarget): void => {
  saveSelectedTarget(target)
  hub.setState({ selectedTarget: target })
}

/** The simulators for future installs. Throws when they cannot be stored; nothing has changed then. */
export const saveTargetChoice = (targets: readonly SelectedTarget[]): void => {
  const selectedTargets = saveSimulatorSelection(targets)
  hub.setState({ selectedTargets })
  if (selectedTargets[0]) selectTarget(selectedTargets[0])
}
