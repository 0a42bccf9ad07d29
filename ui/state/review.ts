/** The private channel as far as it belongs to the present account, and the tests as far as they belong to its target. */
import type { HubReviewCandidate } from '../bridge/records'
import { accountScope } from '../rules/account/identity'
import { type CandidateState, privateCatalogState } from '../rules/review/candidates'
import type { HubState } from './hub-state'

export const canViewPrivateChannel = ({ reviewChannel, hubAccount }: HubState): boolean =>
  reviewChannel?.status === 'available' && reviewChannel.accountScope === accountScope(hubAccount)

const none: readonly HubReviewCandidate[] = []

export const privateCandidates = (state: HubState): readonly HubReviewCandidate[] =>
  (canViewPrivateChannel(state) && state.reviewChannel?.candidates) || none

/** "" without an account or a test target. */
export const reviewerScopeKey = ({ hubAccount, testTarget: target }: HubState): string => {
  const account = accountScope(hubAccount)
  return account && target ? JSON.stringify([account, target.simulatorId, target.targetToken]) : ''
}

export const candidateStateOf = (state: HubState, candidate: HubReviewCandidate): CandidateState => {
  const scope = reviewerScopeKey(state)
  return privateCatalogState(candidate, {
    result: state.testResults.get(candidate.candidateId) ?? state.resumedTests.get(candidate.candidateId),
    operations: state.operations.filter(({ accountScopeKey }) => accountScopeKey === scope),
    target: state.testTarget,
    installations: state.installedRegistry.values(),
  })
}
