#pragma once
// Lists, prunes and clears the signed update cache. Only these names are touched, and no folder is ever removed:
//
//   <sha256>/Talvena-Hub-<version>-x64-setup.exe         a verified installer
//   <sha256>/<uuid>.download                             a partial download
//   <sha256>/handoff-<uuid>/TalvenaHubUpdateHelper.exe   the copy of the Hub that runs as update helper
//
// A link or a folder under such a name fails every function here until it is removed by hand.

#include <mutex>

#include "operations/pinned_folder.hpp"

namespace hub {

inline constexpr std::string_view installer_prefix = "Talvena-Hub-", installer_suffix = "-x64-setup.exe",
                                  handoff_prefix = "handoff-", update_helper_name = "TalvenaHubUpdateHelper.exe";

inline constexpr std::uint64_t max_cached_installers = 2, max_update_cache_bytes = 512 << 20;

struct SignedUpdateCacheSummary {
  fs::path path;
  bool exists = false;
  std::uint64_t installer_count = 0, total_bytes = 0, partial_download_count = 0, partial_download_bytes = 0;
};

/// For reading; nobody else writes the file until it is closed. Links are refused.
Result<FileReader> open_update_file_no_follow(const fs::path& path);

/// Serialises users of the signed update cache within this process. Non-blocking.
Result<std::unique_lock<std::mutex>> lock_signed_update_cache();

/// Takes no lock, so the figures may be those of a cache that is changing.
Result<SignedUpdateCacheSummary> summarize_signed_update_cache();

/// Removes installers after a week and other files after a day, then the oldest installers beyond the limits. The
/// caller holds lock_signed_update_cache().
Result<void> prune_signed_update_cache(const fs::path& root, Instant current, const fs::path& keep_path = {});

/// Fails at the first file that is in use.
Result<void> clear_signed_update_cache(bool partial_only);

/// The hourly pruning. Fails without touching anything while an installer is being prepared.
Result<void> maintain_signed_update_cache();

}  // namespace hub
