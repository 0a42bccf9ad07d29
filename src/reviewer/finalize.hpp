#pragma once

#include "reviewer/phase.hpp"

namespace hub {

/// After a flight, proves with the ordinary installers that the candidate can be repaired, uninstalled and, if it is an
/// update, installed afresh. Then restores the baseline and stores the receipt in the state, for the caller to send.
/// What can be foreseen is refused before the first proof; a proof that fails ends the test (reviewer_test_ended).
Result<void> finalize_reviewer_candidate(ReviewerPhase& phase, ReviewerCandidateTestState& state);

}  // namespace hub
