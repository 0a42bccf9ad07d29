#pragma once
// The statement that a candidate was tested on this device. It stays in the state until the service acknowledges it, so
// that no lost answer loses a finished test.

#include "reviewer/simulator_evidence.hpp"
#include "reviewer/test_answer.hpp"
#include "reviewer_channel/channel_records.hpp"

namespace hub {

/// Unsigned, its members in byte order. The state is as the proofs left it; `repaired` is the file that they deleted
/// and got back.
Result<Json> build_native_reviewer_receipt(const HubReviewerDownloadTicket& ticket,
                                           const ReviewerCandidateTestState& state,
                                           const ReviewerSimulatorProcessObservation& flight,
                                           const ManagedFileInventoryEntry& repaired);

/// Under the candidate's lock: submits the receipt that finalizing has just stored. The test ends when the service
/// acknowledges it, or says that it has expired.
Result<ReviewerTestResult> send_pending_receipt(const ReviewerCandidateTestState& state);

/// The same for a receipt that has waited. Takes the lock.
Result<ReviewerTestResult> run_reviewer_lifecycle_checks(const std::string& candidate_id);

}  // namespace hub
