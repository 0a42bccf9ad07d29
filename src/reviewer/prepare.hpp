#pragma once

#include "reviewer/phase.hpp"
#include "reviewer/test_answer.hpp"

namespace hub {

/// Keeps what the candidate will replace, then installs and registers it. A candidate that is registered already is
/// only checked; any other earlier run is undone first. A failure is undone too.
Result<ReviewerTestResult> prepare_reviewer_candidate(ReviewerPhase& phase);

}  // namespace hub
