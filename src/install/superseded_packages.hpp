#pragma once
// What a single-package add-on had installed before its folder got another name, before it was a single package, or
// before it moved to the simulator's other Community folder. The simulator would load both versions.

#include "registry/records.hpp"

namespace hub {

/// Copies of the package that the user has put into the simulator's other Community folder, as "Community/name".
std::vector<std::string> find_copies_beside(const NativeRegistryEntry& installed);

/// Uninstalls them one by one. The user's own files stay. Answers the folders in which the simulator still finds
/// another version; the next update or repair tries again. The new version must be in place.
std::vector<std::string> remove_superseded_packages(const NativeRegistryEntry& installed);

}  // namespace hub
