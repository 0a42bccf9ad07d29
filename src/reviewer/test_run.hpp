#pragma once
// The commands of a reviewer's test, and its recovery at the start. One run is one candidate in one Community folder.
// Its state file is all that persists, and its checkpoint is written before every change.

#include "reviewer/commands.hpp"
#include "reviewer/test_answer.hpp"

namespace hub {

/// Finishes what was interrupted, obtains a ticket if the phase needs one, and runs the phase.
Result<ReviewerTestResult> test_reviewer_candidate(TestReviewerCandidateRequest request,
                                                   const Application& application);

/// Never contacts the service.
Result<ReviewerTestResult> abandon_reviewer_candidate(const AbandonReviewerCandidateRequest& request);

/// Finishes or undoes an interrupted phase of one test. Starts no watcher.
Result<void> recover_reviewer_test(const std::string& candidate_id);

/// The same for all tests, and watches for the flights of those that go on. A test that cannot be recovered now waits
/// for its simulator to close, else for the next command or start.
void recover_reviewer_state_at_startup();

}  // namespace hub
