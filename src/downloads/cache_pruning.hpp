#pragma once
// Keeps the package cache bounded. An archive is removed a week after its last use, or oldest first while the cache is
// over its limit; a partial file after a day. Nothing is removed while a fetch holds its slot, and pruning waits for no
// fetch.

#include "base/record.hpp"
#include "platform/files.hpp"

namespace hub {

inline constexpr std::uint64_t max_package_cache_bytes = std::uint64_t{10} << 30;

/// The transfer slot of an archive, which also protects its partial file and its metadata.
std::string cache_admission_key(const fs::path& archive);

struct PruningRules {
  std::uint64_t max_bytes = max_package_cache_bytes;  // of archives and partial files together
  std::uint64_t shortage = 0;                         // how much smaller the cache has to become, if it can
  Instant current = now();
  bool clear = false;      // removes whatever is not in use
  std::string given_up{};  // the digest of a package whose partial file is no longer wanted
};

/// A failure stops it where it is.
Result<void> prune_package_cache(const fs::path& cache, PruningRules rules = {});

struct DownloadCacheStatus {
  std::string path;
  bool exists = false;
  std::uint64_t package_count = 0, total_bytes = 0, max_bytes = max_package_cache_bytes;
  bool over_limit = false;
  std::string message;
};
BOOST_DESCRIBE_STRUCT(DownloadCacheStatus, (),
                      (path, exists, package_count, total_bytes, max_bytes, over_limit, message))

Result<DownloadCacheStatus> get_download_cache_status();

}  // namespace hub
