#pragma once

#include "reviewer/phase.hpp"

namespace hub {

/// After a flight, proves with the ordinary installers that the candidate can be repaired, uninstalled and, if it is an
/// update, installed afresh. Then restores the baseline and stores the receipt in the state, for the caller to send.
/// A failed proof ends the test.
Result<void> finalize_reviewer_candidate(ReviewerPhase& phase, ReviewerCandidateTestState& state);

}  // namespace hub
