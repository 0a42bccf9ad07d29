#pragma once
// Brings one package back into a whole state, old or new, after an operation on it was interrupted. Every operation
// calls this first, right after it took the package's lock, and stops when it fails. So does the start, for
// every package that shows traces of an interruption.

#include <string_view>

#include "operations/operation_lock.hpp"

namespace hub {

/// `operation_folder` is the package's, and `outcome` goes into its history. Can be repeated after a failure or another
/// interruption.
Result<void> recover_interrupted_operation(const fs::path& community_folder, std::string_view package_name,
                                           const fs::path& operation_folder, std::string_view outcome = "recovered");

Result<void> recover_packages(const fs::path& community_folder, const std::vector<LockedPackage>& packages);

/// The same for an operation whose step failed. Answers that failure, and the recovery's own if it fails too.
std::unexpected<Failure> undo_failed_operation(const fs::path& community_folder, const LockedPackage& package,
                                               Failure failure);

/// Recovers each package that has a journal or a staging folder. One whose lock is held or whose recovery fails is left
/// to its next operation. Backup and uninstall folders that no journal names stay: they may hold the only copy of the
/// user's files.
Result<void> recover_interrupted_packages(const fs::path& community_folder);

/// Folders of installs that ended without a journal.
Result<void> remove_stale_install_staging(const fs::path& community_folder, std::string_view package_name);

}  // namespace hub
