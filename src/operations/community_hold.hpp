#pragma once
// Whoever changes a Community folder holds it from his first change until his journal has ended: against unmounting,
// against the Hub of another user, and against links put in the way (platform/held_folder).
//
// Nobody waits for it, and nobody keeps it during a download, which may be paused for hours. Within one process it
// excludes nobody: the package locks do. Order: the activity gate, this, the bundle's lock, the packages' locks.

#include <string_view>

#include "platform/held_folder.hpp"

namespace hub {

/// Folders beside a Community folder that packages are moved to.
inline constexpr std::string_view quarantine_name = "_talvena-quarantine",
                                  reviewer_quarantine_name = ".talvena-review-quarantine";

using CommunityHold = HeldFolder;

/// `community` is a canonical path. When another process holds the folder, is_locked_elsewhere() is true for the
/// failure.
Result<CommunityHold> hold_community(const fs::path& community);

}  // namespace hub
