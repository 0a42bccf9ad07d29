#pragma once

#include "reviewer/phase.hpp"
#include "reviewer/test_answer.hpp"

namespace hub {

/// Installs a registered candidate again; the reviewer must then fly again. After a failure the installation is as
/// before the repair, or the state says how to put it back.
Result<ReviewerTestResult> repair_reviewer_candidate(ReviewerPhase& phase, ReviewerCandidateTestState state);

}  // namespace hub
