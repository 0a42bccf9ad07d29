import { isNativeRuntime } from '../../bridge/host'
import { readSetupProgress, type SetupProgress } from '../../rules/install/setup-progress'
import { selectedSimulatorIds } from '../../rules/install/targets'
import { mayStart } from '../../state/busy'
import { type HubState, hub } from '../../state/hub-state'
import { openSetup } from './wizard'

type Known = Pick<HubState, 'hubAccount' | 'selectedTargets' | 'installedRegistry'>

/** The wizard opens by itself when it was interrupted, or on a fresh profile. */
const shouldOpenSetupAtStart = (progress: SetupProgress | undefined, known: Known): boolean => {
  if (progress) return progress.status === 'started'
  const hasTarget = selectedSimulatorIds(known.selectedTargets).length > 0
  return known.hubAccount.status !== 'connected' && !hasTarget && known.installedRegistry.size === 0
}

/** Decides once, when account and registry are known and nothing is busy; not when the user or a link has gone elsewhere. */
export const watchFirstStart = (): (() => void) => {
  let end = (): void => undefined
  const decide = () => {
    const state = hub.getState()
    if (!isNativeRuntime() || !state.accountLoaded || !state.registryLoaded) return
    const followsLink = state.openingLinks.length > 0 || state.privateLink !== null
    if (state.view === 'dashboard' && (followsLink || !mayStart('setup'))) return
    end()
    if (state.view === 'dashboard' && shouldOpenSetupAtStart(readSetupProgress(), state)) openSetup()
    hub.setState({ firstStartDecided: true })
  }
  end = hub.subscribe(decide)
  decide()
  return () => end()
}
