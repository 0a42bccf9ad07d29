#pragma once
// Removes one package file by file: what its install manifest lists goes, the user's own files stay where they are.

#include <optional>
#include <string>

#include "platform/files.hpp"

namespace hub {

/// Also removes the registry record and documentation that nothing else needs. A folder that is gone already counts as
/// uninstalled. With an `installation_id`, the folder must hold that very installation. The caller asks the reviewer's
/// guard.
Result<void> uninstall_package(const fs::path& community_folder, const std::string& package_name,
                               const std::optional<std::string>& installation_id);

}  // namespace hub
