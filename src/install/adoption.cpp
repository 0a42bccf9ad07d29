#include "install/adoption.hpp"

#include "base/path_rules.hpp"
#include "candidates/candidate_guard.hpp"
#include "install/manifest_writer.hpp"
#include "install/package_folders.hpp"
#include "install/preflight.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_folder.hpp"
#include "operations/package_recovery.hpp"
#include "registry/registry_updates.hpp"

namespace hub {
namespace {

/// Empty for a request without a trust id.
Result<SignedInstallAuthorization> verify_adoption_catalog_binding(const AdoptAddonRequest& request,
                                                                   const SelectedCommunityFolder& selected) {
  if (!request.catalog_trust_id) return SignedInstallAuthorization();
  if (!request.download_url) return fail("A verified catalog adoption requires the signed package URL.");
  return refresh_signed_catalog_for_adoption(
      {.catalog_trust_id = *request.catalog_trust_id,
       .addon_id = request.addon_id,
       .version = request.version,
       .package_profile = request.package_profile.value_or(std::string(default_package_profile)),
       .package_name = request.package_name,
       .package_sha256 = request.checksum,
       .logical_target = selected.logical_target,
       .download_url = request.download_url,
       .simulator_id = selected.simulator_id});
}

}  // namespace

Result<NativeRegistryEntry> adopt_existing_addon(const AdoptAddonRequest& request) {
  TRY(const auto name, validate_package_name(request.package_name));
  TRY(const auto selected, resolve_selected_community_folder(request.target_token, request.target_simulator_id));
  TRY(guard_private_channel_installation(selected.folder, request.addon_id, {name}));
  TRY(const auto first_binding, verify_adoption_catalog_binding(request, selected));
  TRY(const auto folders, resolve_existing_package_folder(selected.folder, name));
  const auto& community = folders.community_folder;

  TRY(const auto hold, hold_community(community));
  TRY(const auto locked, lock_packages_in_order(community, {name}, make_operation_id("adopt", name)));
  // A reviewer's test may have begun while the catalogue was asked.
  TRY(guard_private_channel_installation(community, request.addon_id, {name}));
  TRY(recover_packages(community, locked));
  TRY(const auto binding, verify_adoption_catalog_binding(request, selected));
  TRY(check_signed_installation_unchanged(first_binding, binding));

  auto entry = record_adopted_package(request, community, selected.simulator_id, binding);
  TRY(write_adoption_manifest(community, request, entry));
  TRY(replace_registry_records(community, {entry}));
  return entry;
}

}  // namespace hub
