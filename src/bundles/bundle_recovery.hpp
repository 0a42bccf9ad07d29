#pragma once
// Brings all packages of an interrupted bundle operation to one end: what was committed is finished, everything else is
// undone. The journal stays until that has succeeded, so a recovery that fails or is interrupted can be repeated.
//
// `community` is a canonical path everywhere. Callers of the single steps hold the locks of the bundle and of all its
// packages.

#include "bundles/bundle_journal.hpp"
#include "simulators/community_targets.hpp"

namespace hub {

/// Before the first command. A failure names, on a line of its own, the folder that holds the journal.
Result<void> recover_bundles_at_startup(const std::vector<CommunityTarget>& targets);
/// Takes the locks itself, and fails when an operation holds one.
Result<void> recover_interrupted_bundle_operations(const std::vector<CommunityTarget>& targets);

/// Does nothing without a journal. Also undoes an operation whose step failed.
Result<void> recover_bundle_operation(const fs::path& community, const fs::path& bundle_folder);

/// Deletes what a committed operation moved aside.
Result<void> remove_bundle_leftovers(const fs::path& community, const BundleOperationJournal& journal);

}  // namespace hub
