#pragma once
// Brings one package back into a whole state, old or new, after an operation on it was interrupted. Every operation
// calls this first, right after it took the package's lock, and stops when it fails.

#include <string_view>

#include "platform/files.hpp"

namespace hub {

/// `operation_folder` is the package's. Can be repeated after a failure or another interruption.
Result<void> recover_interrupted_operation(const fs::path& community_folder, std::string_view package_name,
                                           const fs::path& operation_folder);

/// Folders of installs that ended without a journal.
Result<void> remove_stale_install_staging(const fs::path& community_folder, std::string_view package_name);

}  // namespace hub
