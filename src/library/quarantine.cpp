#include "library/quarantine.hpp"

#include "candidates/candidate_guard.hpp"
#include "operations/activity_gate.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_lock.hpp"
#include "operations/quarantine_folder.hpp"
#include "simulators/target_selection.hpp"

namespace hub {

Result<QuarantineResult> quarantine_community_folder(const CommunityFolderRequest& request) {
  TRY(const auto activity, OperationActivity::begin());
  TRY(const auto selected, resolve_selected_community_folder(request.target_token));
  TRY(const auto package, resolve_existing_package_folder(selected.folder, request.package_name));
  TRY(const auto hold, hold_community(package.community_folder));
  TRY(const auto locked, lock_packages_in_order(package.community_folder, {package.package_name}, "quarantine"));
  TRY(guard_private_channel_installation(package.community_folder, std::nullopt, {package.package_name}));
  TRY(const auto place, move_folder_to_quarantine(package.community_folder, package.package_name));
  return QuarantineResult{package.package_name, utf8_text(place), "Conflict folder moved out of Community."};
}

}  // namespace hub
