#include "install/commands.hpp"

#include "base/path_rules.hpp"
#include "candidates/candidate_guard.hpp"
#include "install/adoption.hpp"
#include "install/bundle_install.hpp"
#include "install/bundle_uninstall.hpp"
#include "install/package_folders.hpp"
#include "install/package_install.hpp"
#include "install/package_uninstall.hpp"
#include "install/prerequisites.hpp"
#include "install/superseded_packages.hpp"
#include "operations/download_controls.hpp"
#include "simulators/target_selection.hpp"

namespace hub {
namespace {

/// Fills the request with the Community folder that its token stands for, unless a reviewer's test holds the package.
Result<SelectedCommunityFolder> resolve_install_target(InstallAddonRequest& request) {
  TRY(auto selected, resolve_selected_community_folder(request.target_token, request.target_simulator_id));
  TRY(guard_private_channel_installation(selected.folder, request.addon_id, {request.package_name}));
  request.target_path = selected.folder;
  request.target_simulator_id = selected.simulator_id;
  return selected;
}

/// Runs the pipeline with its reporter. A cancel is forgotten only afterwards: the dispatcher has dropped older ones,
/// and one that came since must count.
auto run_with_reporter(const InstallAddonRequest& request, std::string_view id_prefix, const Application& application,
                       const auto& pipeline) {
  InstallProgressReporter reporter(&application,
                                   request.operation_id.value_or(make_operation_id(id_prefix, request.addon_id)),
                                   request.addon_id, request.package_name);
  auto result = pipeline(reporter);
  forget_cancelled_operation(reporter.operation_id());
  return result;
}

Result<AnsweredRegistryEntry> install_addon_package(InstallAddonRequest request, const Application& application) {
  TRY(resolve_install_target(request));
  return run_with_reporter(request, "install", application,
                           [&](auto& reporter) { return install_single_package(request, reporter); });
}

Result<std::vector<AnsweredRegistryEntry>> install_addon_bundle(InstallAddonRequest request,
                                                                const Application& application) {
  TRY(const auto selected, resolve_install_target(request));
  TRY(auto answer, run_with_reporter(request, "install-bundle", application, [&](auto& reporter) {
        return install_bundle_packages(request, selected.logical_target, reporter);
      }));
  for (auto& installed : answer) installed.remaining_folders = find_copies_beside(installed.entry);
  return answer;
}

template <auto uninstall>
Result<void> uninstall_addon(const UninstallAddonRequest& request) {
  TRY(validate_package_name(request.package_name));
  TRY(const auto selected, resolve_selected_community_folder(request.target_token));
  TRY(guard_private_channel_installation(selected.folder, std::nullopt, {request.package_name}));
  return uninstall(selected.folder, request.package_name, request.installation_id);
}

Result<AnsweredRegistryEntry> adopt(const AdoptAddonRequest& request) {
  TRY(auto entry, adopt_existing_addon(request));
  return AnsweredRegistryEntry{std::move(entry)};
}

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
       .read = reads(install_addon_package, request_as<InstallAddonRequest>)},
      {.name = "install_addon_bundle",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(install_addon_bundle, request_as<InstallAddonRequest>)},
      {.name = "cancel_install_operation", .in_order = true, .read = reads(cancel, request_as<CancelInstallRequest>)},
      {.name = "set_download_paused",
       .in_order = true,
       .read = reads(set_download_paused, request_as<SetDownloadPausedRequest>)},
      {.name = "adopt_existing_addon", .holds_off_update = true, .read = reads(adopt, request_as<AdoptAddonRequest>)},
      {.name = "uninstall_addon_package",
       .holds_off_update = true,
       .read = reads(uninstall_addon<uninstall_package>, request_as<UninstallAddonRequest>)},
      {.name = "uninstall_addon_bundle",
       .holds_off_update = true,
       .read = reads(uninstall_addon<uninstall_bundle_package>, request_as<UninstallAddonRequest>)},
      {.name = "inspect_install_prerequisites",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(inspect_install_prerequisites, request_as<InspectInstallPrerequisitesRequest>)},
  };
}

}  // namespace hub
