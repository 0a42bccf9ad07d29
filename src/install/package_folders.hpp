#pragma once
// The folders that installs, uninstalls and adoptions work on: the Community folder, a package's place in it, and the
// temporary folders beside that.

#include <optional>
#include <string>

#include "operations/operation_lock.hpp"

namespace hub {

/// The canonical path of an existing Community folder.
Result<fs::path> resolve_community_folder(const fs::path& folder);

/// "<prefix>-<identity>-<Unix milliseconds>"
std::string make_operation_id(std::string_view prefix, std::string_view identity);

/// A free name for a temporary folder, as a journal records it. Creates nothing.
Result<std::string> reserve_folder_name(const fs::path& community, std::string_view prefix,
                                        const std::string& package_name);
/// The same for the backup of a package folder; nothing when there is no such folder.
Result<std::optional<std::string>> reserve_backup_name(const fs::path& community, const std::string& package_name);

/// A new folder that is deleted with all its content when this object ends, unless it was moved away before.
class StagingFolder {
 public:
  /// `what` stands before the cause of a failure.
  static Result<StagingFolder> create(const fs::path& community, const std::string& package_name,
                                      std::string_view what);
  StagingFolder(StagingFolder&& other) noexcept : path_(other.release()) {}
  ~StagingFolder();

  const fs::path& path() const { return path_; }
  /// The caller takes over its removal.
  fs::path release() { return std::exchange(path_, {}); }

 private:
  explicit StagingFolder(fs::path path) : path_(std::move(path)) {}
  fs::path path_;
};

}  // namespace hub
