#pragma once
// Ends a test by removing the candidate as any add-on: the user's own files stay, and the version that it replaced does
// not come back. Needs no ticket.

#include "candidates/candidate_state.hpp"
#include "reviewer/commands.hpp"
#include "reviewer/test_answer.hpp"

namespace hub {

/// Takes the candidate's lock.
Result<ReviewerTestResult> uninstall_reviewer_candidate(const TestReviewerCandidateRequest& request);

/// Under the candidate's lock. Also finishes an uninstall that was interrupted.
Result<void> run_manual_reviewer_uninstall(ReviewerCandidateTestState& state);

}  // namespace hub
