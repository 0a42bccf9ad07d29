/** The one open choice of targets: callers wait for a promise, and the dialog answers it. */
import { detectCommunityTargets } from '../../bridge/commands'
import { Generation } from '../../lib/generation'
import { errorText } from '../../lib/text-rules'
import type { DestinationOption } from '../../rules/install/destinations'
import { type ChoiceRequest, choiceOptions, enabledOptions, type TargetChoice } from '../../rules/install/target-choice'
import { hub } from '../../state/hub-state'
import { reloadRegistry } from './registry'
import { isRunStopped } from './run'

const detection = new Generation()

/** Without keys, the choice is cancelled. */
export const resolveTargetChoice = (keys: readonly string[] = []): void => {
  const { targetChoice: choice } = hub.getState()
  if (!choice) return
  const chosen = enabledOptions(choice).filter(({ key }) => keys.includes(key))
  const isValid = chosen.length === 1 || (chosen.length > 1 && choice.mode === 'multiple')
  detection.next()
  hub.setState({ targetChoice: null })
  choice.answer(isValid && !isRunStopped() ? chosen : undefined)
}

const detect = async (choice: TargetChoice): Promise<TargetChoice> => {
  try {
    const detected = await detectCommunityTargets()
    return { ...choice, status: 'ready', options: choiceOptions(choice, detected, hub.getState().installedRegistry) }
  } catch (failure) {
    return { ...choice, status: 'error', options: [], errorMessage: errorText(failure) }
  }
}

/** Also the dialog's retry. An install with a single possible destination is answered without the dialog. */
export const runTargetDetection = async (): Promise<void> => {
  const { targetChoice: choice } = hub.getState()
  if (!choice) return
  const generation = detection.next()
  if (choice.status !== 'hidden') hub.setState({ targetChoice: { ...choice, status: 'loading', options: [] } })
  reloadRegistry().catch(() => undefined) // a simulator's disk may have been connected since the last time
  const detected = await detect(choice)
  if (!detection.isCurrent(generation)) return
  const keys = enabledOptions(detected).map(({ key }) => key)
  const needsNoDialog = isRunStopped() || (!choice.purpose && keys.length === 1)
  hub.setState({ targetChoice: needsNoDialog ? { ...detected, status: 'hidden' } : detected })
  if (needsNoDialog) resolveTargetChoice(keys)
}

/** Undefined when the user cancels, when the run is stopped, or when another choice is open. */
export const chooseTargets = (request: Partial<ChoiceRequest>): Promise<DestinationOption[] | undefined> =>
  new Promise((answer) => {
    const { targetChoice, selectedTargets: preferredTargets } = hub.getState()
    if (targetChoice) return answer(undefined)
    const status = request.purpose ? 'loading' : 'hidden'
    hub.setState({
      targetChoice: {
        addons: [],
        mode: 'multiple',
        preferredTargets,
        ...request,
        id: detection.next(),
        status,
        options: [],
        answer,
      },
    })
    runTargetDetection()
  })
