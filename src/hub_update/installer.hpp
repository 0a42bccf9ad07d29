#pragma once
// Brings the published installer into the signed update cache. A file bears the installer's name only once it has the
// signed size and digest, and is hashed again at every use.

#include "hub_update/commands.hpp"
#include "hub_update/publication.hpp"
#include "operations/pinned_folder.hpp"

namespace hub {

struct PreparedHubUpdate {
  std::string file_name, cache_path, sha256;
  std::uint64_t size_bytes = 0;
  bool cache_hit = false;
  std::string message = "Mise à jour signée, prête à être installée.";
};
BOOST_DESCRIBE_STRUCT(PreparedHubUpdate, (), (file_name, cache_path, sha256, size_bytes, cache_hit, message))

/// Downloads the installer, unless the cache holds it. Reports progress and is cancelled like an install.
Result<PreparedHubUpdate> prepare_verified_hub_update(const PrepareRequest& request, const Application& application);
/// Nothing when no verified installer is cached. Downloads and deletes nothing.
Result<std::optional<PreparedHubUpdate>> inspect_verified_hub_update();
/// Shows the verified installer's folder in the file manager.
Result<void> reveal_verified_hub_update();

/// The release's folder in the cache, created if missing.
Result<LockedCacheDirectory> open_release_folder(const Release& release);
/// Writers are kept out while the file is open. Its name can still be given to another file: use the descriptor.
Result<FileReader> open_verified_cached_installer(const LockedCacheDirectory& folder, const Release& release);
Result<void> verify_open_installer(const FileReader& file, const Release& release);
Result<HashedFile> sha256_of_open_file(const FileReader& file);

}  // namespace hub
