#pragma once
// Folders of the Hub's own caches, opened component by component with O_NOFOLLOW, and files reached only through that
// descriptor: a folder or file swapped in meanwhile is neither read nor changed. The error messages name the update
// cache, whatever folder is opened.

#include "platform/files.hpp"

namespace hub {

/// Locks nothing: the descriptor only keeps pointing at the folder that was opened.
class LockedCacheDirectory {
 public:
  LockedCacheDirectory(fs::path path, OpenFolder folder) : path_(std::move(path)), folder_(std::move(folder)) {}

  /// The path as given, for display and for other programs.
  const fs::path& path() const { return path_; }
  /// An entry of the folder that was opened, even if it has been renamed since.
  fs::path operator/(const fs::path& name) const { return folder_.path() / name; }

 private:
  fs::path path_;
  OpenFolder folder_;
};

/// Creates what is missing of an absolute path.
Result<LockedCacheDirectory> open_locked_cache_directory(const fs::path& path);

/// What to say when a folder cannot be opened, and when one of its entries cannot be read.
struct ListingTexts {
  std::string_view folder, entry;
};
/// The names of its entries, sorted.
Result<std::vector<fs::path>> list_cache_directory(const LockedCacheDirectory& folder, const ListingTexts& texts);
/// Follows no link. Nothing when the entry is gone; any other failure is `text`.
Result<std::optional<EntryStatus>> inspect_cache_entry(const fs::path& path, std::string_view text);

Result<void> require_single_link_regular_file(const Result<EntryStatus>& status);

/// Sets the file's modification time to now.
Result<void> refresh_verified_cache_file(const LockedCacheDirectory& folder, const fs::path& name);
/// False when the file stays: it is gone already, in use or not the user's.
Result<bool> remove_disposable_cache_file(const LockedCacheDirectory& folder, const fs::path& name);

}  // namespace hub
