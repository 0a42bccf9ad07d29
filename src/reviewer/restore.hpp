#pragma once
// Undoes a test or a repair. The caller holds the candidate's lock, and gives the state as its file holds it. After a
// failure the state stays, and each can be run again.

#include "candidates/candidate_state.hpp"

namespace hub {

/// Puts Community, the registry and the manuals back as they were before the test; the caller then records
/// "baseline-restored". Refuses while the simulator runs, and deletes nothing when a snapshot is damaged.
Result<void> restore_reviewer_baseline(ReviewerCandidateTestState& state);

/// Ends a test at any checkpoint before its receipt: restores what it changed, and purges it.
Result<void> undo_reviewer_run(ReviewerCandidateTestState& state);

/// The code of a failure after which Community is restored and the test is over.
inline constexpr char reviewer_test_ended[] = "reviewer_test_ended";

/// The same after a phase has failed, unless it had not begun to change anything. Answers the failure to report.
std::unexpected<Failure> undo_failed_reviewer_run(const std::string& candidate_id, Failure failure);

/// Puts the candidate back as it was installed before the repair.
Result<void> recover_interrupted_manual_repair(ReviewerCandidateTestState& state);

Result<void> remove_archive_and_recovery_files(const ReviewerCandidateTestState& state);
/// The same and, last, the state.
Result<void> purge_reviewer_cache_and_recovery_files(const ReviewerCandidateTestState& state);

}  // namespace hub
