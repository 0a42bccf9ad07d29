#pragma once
// The installer cache: a folder of update files that this Hub empties but never fills. Its own updates are downloaded
// to the signed update cache (hub_update/update_cache). The page shows both as one.

#include "base/record.hpp"
#include "hub_update/update_cache.hpp"

namespace hub {

struct InstallerCacheStatus {
  std::string path;
  bool exists = false;
  std::uint64_t installer_count = 0, total_bytes = 0, partial_count = 0, partial_bytes = 0;
  std::uint64_t max_installers = max_cached_installers, max_bytes = max_update_cache_bytes;
  bool over_limit = false;
  std::string message;
};
BOOST_DESCRIBE_STRUCT(InstallerCacheStatus, (),
                      (path, exists, installer_count, total_bytes, partial_count, partial_bytes, max_installers,
                       max_bytes, over_limit, message))

/// The sums of both caches.
Result<InstallerCacheStatus> get_hub_installer_cache_status();

/// Empties the cache, or removes its partial files only. A file in use stays.
Result<void> inspect_and_prune_installer_cache(const fs::path& cache, bool partial_only);

}  // namespace hub
