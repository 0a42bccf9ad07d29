#pragma once
// The simulator's own files in a package folder, `manifest.json` and `layout.json`: whether they describe what was
// unpacked.

#include "packages/recipe_expansion.hpp"

namespace hub {

/// With the signed version everything must agree; without it, as for one package of several, letter case and files that
/// the layout leaves out are forgiven.
Result<void> validate_msfs_package_layout(const fs::path& package_folder, const std::optional<std::string>& version,
                                          const ManagedFileInventory& inventory);

}  // namespace hub
