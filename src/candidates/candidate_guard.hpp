#pragma once

#include "candidates/candidate_store.hpp"

namespace hub {

/// Every ordinary operation asks this before its first change: may it touch these packages, or holds a reviewer's test
/// them? A test that can't be understood refuses all. `addon_id` widens the question to all that the add-on owns.
///
/// A test that is about to begin passes its candidate: its own state doesn't count then, nor those that only wait to
/// send their receipt.
Result<void> guard_private_channel_installation(const fs::path& community, const std::optional<std::string>& addon_id,
                                                const std::vector<std::string>& package_names,
                                                std::string_view beginning_candidate = {});

}  // namespace hub
