/** The simulators for future installs: one choice serves the catalogue and the account's install list. */
import { isNativeRuntime } from '../../bridge/host'
import type { SelectedTarget } from '../../bridge/records'
import { mayStart } from '../../state/busy'
import { clearNotice, showFailure } from '../../state/navigation'
import { listGeneration, setInstallListTargets } from '../install-list/install-list'
import { chooseTargets } from './target-choice'
import { saveTargetChoice } from './targets'

/** Returns the first one chosen; throws when they cannot be stored. */
export const askForSimulators = async (): Promise<SelectedTarget | undefined> => {
  if (!isNativeRuntime() || !mayStart('chooseSimulators')) return undefined
  const generation = listGeneration.current
  clearNotice()
  const targets = (await chooseTargets({ purpose: 'simulator-settings' }))?.map(({ target }) => target)
  if (!targets) return undefined
  saveTargetChoice(targets)
  if (listGeneration.isCurrent(generation)) setInstallListTargets(targets)
  return targets[0]
}

/** The same, with a failure shown in the error strip. */
export const chooseSimulators = (): Promise<SelectedTarget | undefined> =>
  askForSimulators().catch((failure) => void showFailure(failure))
