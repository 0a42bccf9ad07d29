#include "downloads/commands.hpp"

#include "candidates/private_cache.hpp"
#include "downloads/cache_pruning.hpp"
#include "downloads/installer_cache.hpp"
#include "operations/activity_gate.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

Result<DownloadCacheStatus> clear_download_cache() {
  TRY(const auto activity, OperationActivity::begin());
  TRY(const auto cache, resolve_package_cache_folder());
  prune_private_cache(std::chrono::hours(0));
  TRY(prune_package_cache(cache, {.clear = true}));
  return get_download_cache_status();
}

Result<DownloadCacheStatus> prune_download_cache(const PruneDownloadCacheRequest& request) {
  TRY(const auto activity, OperationActivity::begin());
  TRY(const auto cache, resolve_package_cache_folder());
  PruningRules rules{.max_bytes = request.max_bytes};
  if (request.given_up) {
    TRY(rules.given_up, normalize_sha256_value(*request.given_up));
  }
  TRY(prune_package_cache(cache, std::move(rules)).or_say("Unable to prune download cache: "));
  return get_download_cache_status();
}

template <bool partial_only>
Result<InstallerCacheStatus> clear_installer_caches() {
  TRY(const auto activity, OperationActivity::begin());
  TRY(clear_signed_update_cache(partial_only));
  TRY(const auto cache, resolve_installer_cache_folder());
  TRY(inspect_and_prune_installer_cache(cache, partial_only));
  return get_hub_installer_cache_status();
}

}  // namespace

std::vector<Command> download_commands() {
  return {
      {.name = "get_download_cache_status", .in_order = true, .read = reads(get_download_cache_status)},
      {.name = "clear_download_cache", .in_order = true, .read = reads(clear_download_cache)},
      {.name = "prune_download_cache",
       .in_order = true,
       .read = reads(prune_download_cache, request_as<PruneDownloadCacheRequest>)},
      {.name = "get_hub_installer_cache_status", .in_order = true, .read = reads(get_hub_installer_cache_status)},
      {.name = "clear_hub_installer_cache",
       .in_order = true,
       .read = reads(clear_installer_caches</*partial_only=*/false>)},
      {.name = "clear_hub_installer_partial_downloads",
       .in_order = true,
       .read = reads(clear_installer_caches</*partial_only=*/true>)},
  };
}

}  // namespace hub
