#pragma once
// What the package cache and the installer cache have in common: one folder for each package, with the files directly
// in it. Nothing here follows a link.

#include <map>

#include "operations/pinned_folder.hpp"

namespace hub {

/// Held for a whole pruning or clearing of either cache.
std::mutex& cache_cleaning_lock();

/// The real folders in `cache` that are named like a package; none when there is no cache. Hidden folders belong to
/// the reviewer's tests and are left out. `uninspectable` is the failure for an entry that cannot be inspected.
Result<std::vector<fs::path>> list_package_folders(const fs::path& cache, const ListingTexts& texts,
                                                   std::string_view uninspectable);

struct FileTally {
  std::uint64_t count = 0, bytes = 0;
};
using FilesByExtension = std::map<fs::path, FileTally>;

/// The files at any depth below `cache`; none when there is no cache. The label names the cache in the failure.
Result<FilesByExtension> count_cache_files(const fs::path& cache, std::string_view label);

inline fs::path with_extension(fs::path path, const fs::path& extension) { return path.replace_extension(extension); }

/// Removes the .json beside the file `name`. Anything but a regular file in its place is left alone.
Result<void> remove_cache_metadata(const LockedCacheDirectory& folder, const fs::path& name);

}  // namespace hub
