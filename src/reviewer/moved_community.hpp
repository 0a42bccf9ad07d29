#pragma once

#include "base/result.hpp"

namespace hub {

/// When the simulator's packages were moved to another folder during a test, makes the test go on there. The new place
/// is known by the candidate's own install manifests. Takes the candidate's lock, but only for a change.
Result<void> follow_moved_community(std::string_view candidate_id);

}  // namespace hub
