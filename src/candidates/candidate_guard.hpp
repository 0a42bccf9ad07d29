#pragma once

#include "candidates/candidate_store.hpp"

namespace hub {

/// Every ordinary operation calls this before its first change: it fails when a reviewer's test holds one of these
/// packages. An unreadable test state refuses every operation. `addon_id` extends the check to all packages of the
/// add-on. A test that is about to begin passes its candidate: its own state is then ignored, and so are tests that
/// only wait to send their receipt. A test whose receipt is too old to be accepted holds nothing.
Result<void> guard_private_channel_installation(const fs::path& community, const std::optional<std::string>& addon_id,
                                                const std::vector<std::string>& package_names,
                                                std::string_view beginning_candidate = {});

}  // namespace hub
