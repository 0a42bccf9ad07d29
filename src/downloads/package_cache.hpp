#pragma once
// The only way an install obtains an archive. Every archive is hashed against its signed digest before it is served;
// nothing is trusted for its name.
//
//   <cache>/<package>/<sha256>.zip        a verified archive, with a .json that describes it
//   <cache>/<package>/<sha256>.download   a partial file: it survives failures and restarts, and is resumed
//   <cache>/.reviewer/<candidate>/<sha256>.tvpkg   a reviewer's private archive (candidates/private_cache)

#include "downloads/transfer_slots.hpp"
#include "platform/files.hpp"

namespace hub {

struct DownloadStartRecorder;

struct PackageFetch {
  std::string package_name;
  std::string source;  // an HTTP(S) URL, "reviewer-candidate://<candidate>/<artifact>", or the path of a local archive
  std::string expected_sha256;                 // as signed
  std::optional<std::uint64_t> expected_size;  // required for a download
  fs::path community = {};                     // where it will be unpacked; without it, no room is asked for
  std::uint64_t min_unpacked_size = 0;
  DownloadStartRecorder* history = nullptr;
};

/// Keep it for as long as the archive is read: its slot keeps other fetches and the pruning away from the file.
struct CachedPackageArchive {
  std::string sha256;
  fs::path path;
  std::optional<TransferSlotGuard> admission;  // none for a reviewer's archive
  std::uint64_t size_bytes = 0;
  bool cache_hit = false;
};

/// Reports progress from 12 to 64, and can be paused while it downloads. Refuses before the first byte when a disk has
/// no room for what is still to come.
Result<CachedPackageArchive> fetch_package_through_cache(const PackageFetch& fetch, InstallProgressReporter& reporter);

/// Refuses a download of this size for which a disk has no room, counting the partial file and what unpacking needs.
/// The oldest archives in the cache give way.
Result<void> make_room_for_download(const fs::path& partial, std::uint64_t size, const fs::path& community,
                                    std::uint64_t min_unpacked_size = 0);

/// The oldest archives in the cache that are not in use give way, as far as `folder` lacks free bytes and lies on the
/// same disk. Whether there is room then is for the caller to check.
void make_room_from_cache(std::uint64_t required, const fs::path& folder);

struct HashProgress {
  std::string stage;
  std::uint64_t start = 0, end = 0;
  std::string message;
  bool cache_hit = false;
};

/// Like hash_file_with_size(), but reports progress and can be cancelled.
Result<HashedFile> hash_package_archive(const fs::path& file, InstallProgressReporter& reporter,
                                        const HashProgress& progress);

}  // namespace hub
