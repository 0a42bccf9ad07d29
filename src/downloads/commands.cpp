#include "downloads/commands.hpp"

#include "downloads/requests.hpp"

namespace hub {

std::vector<Command> download_commands() {
  return {
      {.name = "get_download_cache_status", .in_order = true, .read = reads(not_built_yet)},
      {.name = "clear_download_cache", .in_order = true, .read = reads(not_built_yet)},
      {.name = "prune_download_cache",
       .in_order = true,
       .read = reads(not_built_yet, request_as<PruneDownloadCacheRequest>)},
      {.name = "get_hub_installer_cache_status", .in_order = true, .read = reads(not_built_yet)},
      {.name = "clear_hub_installer_cache", .in_order = true, .read = reads(not_built_yet)},
      {.name = "clear_hub_installer_partial_downloads", .in_order = true, .read = reads(not_built_yet)},
  };
}

}  // namespace hub
