#pragma once
// The list of installed add-ons, reconciled at each call: what is in the Community folders counts, whatever the
// registry says. Only install manifests are read, never the files that they list.

#include "library/package_folders.hpp"

namespace hub {

/// Finishes or undoes interrupted operations first. The registry is written only when something changed.
Result<std::vector<NativeRegistryEntry>> get_installed_addons();

/// Brings the records in line with what was seen of their folders, without another look at the disk. Takes the entries
/// out of `folders`. True when anything changed.
bool reconcile_installed_addons(std::vector<NativeRegistryEntry>& entries, PackageFolders& folders,
                                const std::vector<CommunityTarget>& targets);

}  // namespace hub
