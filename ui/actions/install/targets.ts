import type { SelectedTarget } from '../../bridge/records'
import { uniqueBy } from '../../lib/group-by'
import { saveSimulatorSelection } from '../../rules/install/stored-targets'
import { hub } from '../../state/hub-state'

/** The simulators for future installs. Throws when they cannot be stored; nothing has changed then. */
export const saveTargetChoice = (targets: readonly SelectedTarget[]): void =>
  hub.setState({ selectedTargets: saveSimulatorSelection(targets) })

/** Whoever has never chosen simulators keeps those of his first install. */
export const keepFirstTargets = (targets: readonly SelectedTarget[]): void => {
  if (hub.getState().selectedTargets) return
  try {
    saveTargetChoice(uniqueBy(targets, ({ simulatorId }) => simulatorId))
  } catch {
    // No reason to refuse the install. The next one asks again.
  }
}
