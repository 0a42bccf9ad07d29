#pragma once
// Checks of what really is in a Community folder, which belongs to the user and to other programs too: folders are
// reached only through real folders, never through a symlink. A check holds only for the moment, so callers repeat it
// right before an irreversible step.

#include <optional>
#include <string>
#include <string_view>

#include "platform/files.hpp"

namespace hub {

/// The label names the folder in the messages.
Result<void> require_real_directory(const fs::path& folder, std::string_view label);

/// By st_dev, so a bind mount within one file system is none.
bool is_mount_point(const fs::path& folder);

/// Creates what is missing of `target` below `root`, level by level.
Result<void> create_managed_directory(const fs::path& root, const fs::path& target);

/// Succeeds when the folder lies in the root, and all levels between them are real folders.
Result<void> resolve_community_subdirectory(const fs::path& root, const fs::path& folder);

/// The same for a folder that may be absent: false then. One that cannot be inspected is a failure.
Result<bool> has_community_subdirectory(const fs::path& root, const fs::path& folder);

/// Deletes such a folder recursively; a missing one is no failure. `what` prefixes the error.
Result<void> remove_community_subdirectory(const fs::path& root, const fs::path& folder, std::string_view what);

struct ResolvedPackageFolder {
  fs::path community_folder, package_folder;  // both canonical
  std::string package_name;
};
Result<ResolvedPackageFolder> resolve_existing_package_folder(const fs::path& community_folder,
                                                              std::string_view package_name);

/// A free name that begins with this text, or nothing; creates nothing.
std::optional<fs::path> free_stamped_path(const fs::path& folder, std::string_view start);

/// The folder whose name a journal recorded.
Result<fs::path> journal_child_path(const fs::path& root, std::string_view name, std::string_view prefix);

}  // namespace hub
