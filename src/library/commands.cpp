#include "library/commands.hpp"

#include "library/requests.hpp"

namespace hub {

std::vector<Command> library_commands() {
  return {
      {.name = "detect_msfs_community_folders", .in_order = true, .read = reads(not_built_yet)},
      {.name = "scan_community_folder",
       .holds_off_update = true,
       .read = reads(not_built_yet, request_as<ScanCommunityRequest>)},
      {.name = "reveal_community_folder",
       .in_order = true,
       .read = reads(not_built_yet, request_as<CommunityFolderRequest>)},
      {.name = "get_installed_addons", .holds_off_update = true, .coded_errors = true, .read = reads(not_built_yet)},
      {.name = "quarantine_community_folder",
       .in_order = true,
       .read = reads(not_built_yet, request_as<CommunityFolderRequest>)},
  };
}

}  // namespace hub
