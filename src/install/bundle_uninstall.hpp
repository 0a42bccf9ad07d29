#pragma once
// Removes all packages of a bundle from one Community folder, or none. Each folder is moved aside whole, and a new one
// in its place gets copies of the user's own files.

#include <optional>
#include <string>

#include "platform/files.hpp"

namespace hub {

/// `package_name` is any package of the bundle; the other arguments are as for uninstall_package, which also takes over
/// when the package was only adopted.
Result<void> uninstall_bundle_package(const fs::path& community_folder, const std::string& package_name,
                                      const std::optional<std::string>& installation_id);

}  // namespace hub
