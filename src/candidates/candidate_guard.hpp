#pragma once

#include "candidates/candidate_store.hpp"

namespace hub {

/// Every ordinary operation calls this before its first change: it fails when a reviewer's test holds one of these
/// packages. An unreadable test state refuses every operation. `addon_id` extends the check to all packages of the
/// add-on. A test that is about to begin passes its candidate, whose own state is then ignored. A test that only waits
/// to send its receipt holds nothing: Community is restored by then.
Result<void> guard_private_channel_installation(const fs::path& community, const std::optional<std::string>& addon_id,
                                                const std::vector<std::string>& package_names,
                                                std::string_view beginning_candidate = {});

}  // namespace hub
