#pragma once
// The simulator's own files in a package folder, `manifest.json` and `layout.json`: whether they describe what was
// unpacked.

#include "packages/recipe_expansion.hpp"

namespace hub {

/// Strict when the signed version is given. Without it, as for a package of a bundle, the layout may use another letter
/// case and leave files out.
Result<void> validate_msfs_package_layout(const fs::path& package_folder, const std::optional<std::string>& version,
                                          const ManagedFileInventory& inventory);

}  // namespace hub
