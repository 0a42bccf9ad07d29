#include "library/commands.hpp"

#include "library/community_scan.hpp"
#include "library/installed_addons.hpp"
#include "library/quarantine.hpp"
#include "simulators/target_selection.hpp"

namespace hub {
namespace {

Result<std::vector<CommunityTarget>> detect_folders() { return detect_community_targets(true); }

Result<void> reveal_folder(const CommunityFolderRequest& request) {
  return reveal_community_folder(request.package_name, request.target_token);
}

Result<std::vector<AnsweredRegistryEntry>> list_installed_addons() {
  TRY(auto entries, get_installed_addons());
  std::vector<AnsweredRegistryEntry> answer;
  answer.reserve(entries.size());
  for (auto& entry : entries) answer.push_back({std::move(entry)});
  return answer;
}

}  // namespace

std::vector<Command> library_commands() {
  return {
      {.name = "detect_msfs_community_folders", .in_order = true, .read = reads(detect_folders)},
      {.name = "scan_community_folder",
       .holds_off_update = true,
       .read = reads(scan_community_folder, request_as<ScanCommunityRequest>)},
      {.name = "reveal_community_folder",
       .in_order = true,
       .read = reads(reveal_folder, request_as<CommunityFolderRequest>)},
      {.name = "get_installed_addons",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(list_installed_addons)},
      {.name = "quarantine_community_folder",
       .in_order = true,
       .read = reads(quarantine_community_folder, request_as<CommunityFolderRequest>)},
  };
}

}  // namespace hub
