#pragma once
// Folders of the Hub's own caches, opened from the root on without following a link, and files reached only through
// them: a folder or file that somebody puts in their place meanwhile is neither read nor changed. The messages speak of
// the update cache whatever folder is opened.

#include <mutex>

#include "platform/files.hpp"

namespace hub {

class LockedCacheDirectory {
 public:
  LockedCacheDirectory(fs::path path, OpenFolder folder) : path_(std::move(path)), folder_(std::move(folder)) {}

  /// As it was asked for, to show or hand on.
  const fs::path& path() const { return path_; }
  /// An entry of the very folder that was opened.
  fs::path operator/(const fs::path& name) const { return folder_.path() / name; }

 private:
  fs::path path_;
  OpenFolder folder_;
};

/// Creates what is missing of an absolute path.
Result<LockedCacheDirectory> open_locked_cache_directory(const fs::path& path);

/// For reading; nobody else writes the file until it is closed.
Result<FileReader> open_update_file_no_follow(const fs::path& path);
Result<void> require_single_link_regular_file(const Result<EntryStatus>& status);

/// Its age counts from now on.
Result<void> refresh_verified_cache_file(const LockedCacheDirectory& folder, const fs::path& name);
/// False when the file stays: it is gone already, in use or not the user's.
Result<bool> remove_disposable_cache_file(const LockedCacheDirectory& folder, const fs::path& name);

/// For those who use the signed update cache, within this process. Never waits.
Result<std::unique_lock<std::mutex>> lock_signed_update_cache();

}  // namespace hub
