/** Keeps the private channel, and the state of each candidate's test, in step with the account and the target. */
import { getReviewerCandidates, getReviewerResumeState } from '../../bridge/commands'
import type { HubReviewCandidate, ReviewerCandidatesResult, SelectedTarget } from '../../bridge/records'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { watch } from '../../lib/store'
import { errorText } from '../../lib/text-rules'
import { endAll } from '../../lib/ticker'
import { accountScope } from '../../rules/account/identity'
import { friendlyOperationError } from '../../rules/install/friendly-errors'
import { saveTestTarget } from '../../rules/install/stored-targets'
import { setWork } from '../../state/busy'
import { type HubState, hub } from '../../state/hub-state'
import { clearNotice, navigateTo, showNotice } from '../../state/navigation'
import { canViewPrivateChannel, privateCandidates, reviewerScopeKey } from '../../state/review'
import { reloadRegistry } from '../install/registry'

const refreshes = new Generation()
const resumeReads = new Generation()

const isOutage = ({ status }: ReviewerCandidatesResult) => status === 'offline' || status === 'error'

/** Undefined without a connected account. Never fails. */
export const refreshReviewerChannel = async (): Promise<ReviewerCandidatesResult | undefined> => {
  const generation = refreshes.next()
  const scope = accountScope(hub.getState().hubAccount)
  setWork('reviewChannel', scope !== '')
  if (!scope) return undefined
  const channel = await getReviewerCandidates().catch(
    (): ReviewerCandidatesResult => ({ status: 'error', candidates: [] }),
  )
  if (refreshes.isCurrent(generation)) {
    // During an outage the list stays: its tab would not come back before the next refresh.
    if (!isOutage(channel) || !canViewPrivateChannel(hub.getState()))
      hub.setState({ reviewChannel: { ...channel, accountScope: scope } })
    setWork('reviewChannel', false)
  }
  return channel
}

/** The user's own refresh, which says when it fails. */
export const reloadCandidates = async (): Promise<void> => {
  clearNotice()
  const channel = await refreshReviewerChannel()
  if (channel && isOutage(channel)) showNotice(translate('Le canal privé de validation n’a pas pu être chargé.'))
}

/** A reviewer whose Hub started during an outage would have no tab to refresh. */
const retryAfterOutage = (): void => {
  const { catalogStatus, reviewChannel } = hub.getState()
  if (catalogStatus.status === 'ready' && reviewChannel && isOutage(reviewChannel)) refreshReviewerChannel()
}

const recoveryPeriodMs = 2000

/** The native side recovers an interrupted test by itself, but sends no event when it begins and ends. */
const followRecovery = async (shown: string, readMessage: () => Promise<string | undefined>): Promise<void> => {
  const generation = resumeReads.current
  let message: string | undefined
  do {
    await new Promise((resume) => setTimeout(resume, recoveryPeriodMs))
    message = await readMessage().catch(() => undefined)
    if (!resumeReads.isCurrent(generation)) return
  } while (message === shown)
  readResumeStates()
}

/** Only now does the registry list all that the recovery has brought back. */
const noteRecovered = (): void => {
  reloadRegistry().catch(() => undefined) // the next listing corrects it
  if (hub.getState().notice?.title === translate('Restauration interrompue.')) clearNotice()
}

const readResumeStates = async (): Promise<void> => {
  const generation = resumeReads.next()
  const state = hub.getState()
  const target = state.testTarget
  const candidates = privateCandidates(state)
  const read = async (candidate: HubReviewCandidate) =>
    target && getReviewerResumeState(candidate, target.simulatorId, target.targetToken)
  const answers = await Promise.allSettled(candidates.map(read))
  if (!resumeReads.isCurrent(generation)) return
  const resumed = answers
    .flatMap((answer) => (answer.status === 'fulfilled' && answer.value) || [])
    .filter(
      ({ status, targetSimulatorId }) => status !== 'installed-for-test' || targetSimulatorId === target?.simulatorId,
    )
  const resumedTests = new Map(resumed.map((test) => [test.candidateId, test]))
  const hasRecovered = [...hub.getState().resumedTests].some(
    ([id, { status }]) => status === 'recovery-pending' && resumedTests.get(id)?.status !== status,
  )
  hub.setState({ resumedTests })
  if (hasRecovered) noteRecovered()
  for (const { candidateId, status, message } of resumed) {
    const candidate = candidates.find((listed) => listed.candidateId === candidateId)
    if (status === 'recovery-pending' && candidate)
      followRecovery(message, async () => (await read(candidate))?.message)
  }
  const failed = answers.find((answer) => answer.status === 'rejected')
  if (!failed) return
  const text = translate('L’état local d’une version de test n’a pas pu être relu. Community n’a pas été modifié.')
  showNotice([text, friendlyOperationError(errorText(failed.reason))].filter(Boolean).join(' '))
}

export const setTestTarget = (testTarget: SelectedTarget): void => {
  saveTestTarget(testTarget)
  hub.setState({ testTarget })
}

export const selectCandidate = (selectedCandidateId: string): void => hub.setState({ selectedCandidateId })

/** Opens the private channel afresh, with the keyboard focus on this candidate. */
export const openCandidate = (candidateId: string): void => {
  hub.setState(({ candidateFocus }) => ({
    selectedCandidateId: candidateId,
    candidateFocus: { candidateId, revision: candidateFocus.revision + 1 },
  }))
  navigateTo('review')
}

export const clearCandidateFocus = (): void =>
  hub.setState(({ candidateFocus }) => ({ candidateFocus: { ...candidateFocus, candidateId: '' } }))

const hasLostAccess = (state: HubState) =>
  state.view === 'review' && !canViewPrivateChannel(state) && !state.work.has('reviewChannel')

const leaveWithoutAccess = (): void => {
  if (!hasLostAccess(hub.getState())) return
  selectCandidate('')
  navigateTo('catalog')
  document.querySelector('h1')?.focus() // the tabs are gone
}

export const watchReviewerChannel = (): (() => void) =>
  endAll([
    watch(hub, ({ hubAccount }) => [accountScope(hubAccount)], refreshReviewerChannel),
    watch(hub, ({ catalogStatus }) => [catalogStatus], retryAfterOutage),
    watch(
      hub,
      (state) => [reviewerScopeKey(state)],
      () => hub.setState({ testResults: new Map(), resumedTests: new Map() }),
    ),
    watch(hub, (state) => [reviewerScopeKey(state), privateCandidates(state)], readResumeStates),
    watch(hub, (state) => [hasLostAccess(state)], leaveWithoutAccess),
  ])
