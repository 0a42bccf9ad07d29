#pragma once
// Brings all packages of an interrupted bundle operation to one end: what was committed is finished, everything else is
// undone. The journal stays until that has succeeded, so a recovery that fails or is interrupted can be repeated.
//
// `community` is a canonical path everywhere. Callers of the single steps hold the locks of the bundle and of all its
// packages.

#include <set>

#include "bundles/bundle_journal.hpp"
#include "operations/quarantine_folder.hpp"
#include "simulators/community_targets.hpp"

namespace hub {

/// Takes the locks itself, and fails when an operation holds one or a journal is damaged. Answers the Community folders
/// where the disk kept a recovery from finishing: the next call or operation tries again.
Result<std::set<fs::path>> recover_interrupted_bundle_operations(const std::vector<CommunityTarget>& targets);
/// The same before the first command. A failure names, on a line of its own, the folder to look at.
Result<std::set<fs::path>> recover_bundles_at_startup(const std::vector<CommunityTarget>& targets);

/// The packages whose locks recover_bundle_operation() needs.
Result<std::vector<std::string>> packages_in_bundle_journals(const fs::path& bundle_folder);

/// Does nothing without a journal. Also undoes an operation whose step failed.
Result<void> recover_bundle_operation(const fs::path& community, const fs::path& bundle_folder);

/// Discards what a committed operation moved aside (discard_backups).
bool discard_bundle_backups(const fs::path& community, const BundleOperationJournal& journal);

}  // namespace hub
