#include "install/commands.hpp"

#include "install/requests.hpp"
#include "operations/download_controls.hpp"
#include "operations/progress.hpp"

namespace hub {
namespace {

Result<void> cancel(const CancelInstallRequest& request) { return cancel_install_operation(request.operation_id); }

/// Returns the request with what holds now.
Result<SetDownloadPausedRequest> set_download_paused(SetDownloadPausedRequest request) {
  TRY(request.paused, set_download_control_paused(request.operation_id, request.paused));
  return request;
}

}  // namespace

std::vector<Command> install_commands() {
  return {
      {.name = "install_addon_package",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(not_built_yet, request_as<InstallAddonRequest>)},
      {.name = "install_addon_bundle",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(not_built_yet, request_as<InstallAddonRequest>)},
      {.name = "cancel_install_operation", .in_order = true, .read = reads(cancel, request_as<CancelInstallRequest>)},
      {.name = "set_download_paused",
       .in_order = true,
       .read = reads(set_download_paused, request_as<SetDownloadPausedRequest>)},
      {.name = "adopt_existing_addon",
       .holds_off_update = true,
       .read = reads(not_built_yet, request_as<AdoptAddonRequest>)},
      {.name = "uninstall_addon_package",
       .holds_off_update = true,
       .read = reads(not_built_yet, request_as<UninstallAddonRequest>)},
      {.name = "uninstall_addon_bundle",
       .holds_off_update = true,
       .read = reads(not_built_yet, request_as<UninstallAddonRequest>)},
      {.name = "inspect_install_prerequisites",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(not_built_yet, request_as<InspectInstallPrerequisitesRequest>)},
  };
}

}  // namespace hub
