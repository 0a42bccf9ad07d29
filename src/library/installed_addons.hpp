#pragma once
// The list of installed add-ons, reconciled at each call: what is in the Community folders counts, whatever the
// registry says. Only install manifests are read, never the files that they list.

#include <set>

#include "platform/files.hpp"
#include "registry/records.hpp"
#include "simulators/community_targets.hpp"

namespace hub {

/// Finishes or undoes interrupted operations first. The registry is written only when something changed.
Result<std::vector<NativeRegistryEntry>> get_installed_addons();

/// Entries without a manifest go, manifests without an entry are adopted, and an entry whose folder can't be trusted
/// says so until an operation has repaired it. True when anything changed. Entries without a manifest stay where the
/// disk is absent or a recovery is `unfinished`.
bool reconcile_installed_addons(std::vector<NativeRegistryEntry>& entries, const std::vector<CommunityTarget>& targets,
                                const std::set<fs::path>& unfinished = {});

}  // namespace hub
