/** The setup wizard. Each step is stored as it is entered, so that a closed Hub reopens there. */
import { createStore } from '../../lib/store'
import { noCatalogFilters } from '../../rules/catalog/filter'
import { readSetupProgress, type SetupStep, writeSetupProgress } from '../../rules/install/setup-progress'
import { selectedSimulatorIds } from '../../rules/install/targets'
import { mayStart } from '../../state/busy'
import { hub } from '../../state/hub-state'
import { navigateTo } from '../../state/navigation'
import { abandonPairing } from '../account/pairing'

export const wizard = createStore<{ step: SetupStep }>({ step: 'welcome' })

const hasSimulators = () => selectedSimulatorIds(hub.getState().selectedTargets).length > 0

/** A code that the wizard no longer shows must not stay valid. */
export const cancelSetupPairing = (): void => {
  const { authorization, phase } = hub.getState().pairing
  if (authorization || phase === 'starting') abandonPairing()
}

const enterStep = (wanted: SetupStep) => {
  const step = wanted === 'ready' && !hasSimulators() ? 'simulators' : wanted
  writeSetupProgress('started', step)
  wizard.setState({ step })
}

/** Resumes at the stored step; a completed wizard starts over. */
export const openSetup = (): void => {
  if (!mayStart('setup')) return
  const progress = readSetupProgress()
  enterStep(progress && progress.status !== 'complete' ? progress.step : 'welcome')
  navigateTo('setup')
}

export const goToSetupStep = (step: SetupStep): void => {
  if (wizard.getState().step === 'account') cancelSetupPairing()
  enterStep(step)
}

export const finishSetup = (): void => {
  if (!hasSimulators()) return
  writeSetupProgress('complete', 'ready')
  hub.setState({ catalogFilters: noCatalogFilters })
  navigateTo('catalog')
}
