#pragma once
// Brings one package back into a whole state, old or new, after an operation on it was interrupted. Every operation
// calls this first, right after it took the package's lock, and stops when it fails. So does the start, for
// every package that shows traces of an interruption.

#include <functional>

#include "operations/operation_journal.hpp"
#include "operations/operation_lock.hpp"

namespace hub {

/// No operation may move or empty what the user has mounted in a package.
Result<void> require_nothing_mounted_in(const fs::path& package_folder);

/// Goes by the packages' journals, then looks for work folders that no journal names. Can be repeated after a failure
/// or another interruption. Refuses a package in which something is mounted.
Result<void> recover_packages(const fs::path& community_folder, const std::vector<LockedPackage>& packages);

/// For each package that has a journal or a work folder. One whose lock is held or whose recovery fails is left to its
/// next operation. `is_held`: a reviewer's test will look after the work folders that no journal names.
Result<void> recover_interrupted_packages(const fs::path& community_folder,
                                          const std::function<bool(const std::string& package_name)>& is_held);

// For an operation that has written its journal, the two ways in which it ends:

/// Discards what it moved aside (discard_backups). If that is out of reach, as on an unplugged disk, the journal is set
/// aside, so that nothing old returns. `before_move`: see Leftover.
Result<void> finish_operation(const fs::path& community_folder, const LockedPackage& package,
                              const DurableOperationJournal& journal,
                              std::unordered_map<std::string, EntryStatus> before_move = {});

/// Recovers the package after a failed step. Answers that failure, and the recovery's own if it fails too.
std::unexpected<Failure> undo_failed_operation(const fs::path& community_folder, const LockedPackage& package,
                                               Failure failure);

}  // namespace hub
