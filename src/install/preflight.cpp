#include "install/preflight.hpp"

#include <algorithm>

#include "install_queue/claim_gate.hpp"
#include "simulators/simulator_process.hpp"

namespace hub {

Result<std::string> expected_digest_text(const InstallAddonRequest& request) {
  if (request.sha256) return *request.sha256;
  if (!request.checksum.starts_with(checksum_prefix)) return fail("Missing package SHA-256.");
  return request.checksum.substr(checksum_prefix.size());
}

Result<RefreshedInstall> require_verified_catalog_install(const InstallAddonRequest& request,
                                                          const std::string& logical_target,
                                                          std::stop_token cancelled) {
  if (!request.catalog_trust_id) return fail("Installation requires a natively verified signed catalog.");
  TRY(auto digest, expected_digest_text(request));
  return refresh_signed_catalog_before_install(
      {.catalog_trust_id = *request.catalog_trust_id,
       .addon_id = request.addon_id,
       .version = request.version,
       .package_profile = request.format_version.value_or(std::string(default_package_profile)),
       .package_name = request.package_name,
       .package_sha256 = std::move(digest),
       .logical_target = logical_target,
       .download_url = request.download_url,
       .simulator_id = request.target_simulator_id},
      std::move(cancelled));
}

Result<void> confirm_queue_claim(const InstallAddonRequest& request, const SignedInstallAuthorization& authorization,
                                 bool renew, std::stop_token cancelled) {
  if (!request.queue_item_id) return {};
  return confirm_queue_claim_for_install({.queue_item_id = *request.queue_item_id,
                                          .addon_id = request.addon_id,
                                          .publication_id = authorization.publication_id,
                                          .addon_version_id = authorization.addon_version_id,
                                          .target_token = request.target_token,
                                          .renew = renew},
                                         std::move(cancelled));
}

Result<void> run_install_preflight(const InstallAddonRequest& request, const std::string& logical_target,
                                   const SignedInstallAuthorization& prepared, std::stop_token cancelled) {
  TRY(require_simulator_ready(request.target_simulator_id));
  TRY(confirm_queue_claim(request, prepared, /*renew=*/true, cancelled));
  TRY(const auto refreshed, require_verified_catalog_install(request, logical_target, std::move(cancelled)));
  return check_signed_installation_unchanged(prepared, refreshed.authorization);
}

Result<void> inspect_community_conflicts(const fs::path& community, std::string_view package_name,
                                         const std::vector<SignedConflict>& conflicts) {
  const auto blocks = [](const SignedConflict& conflict) { return conflict.severity == "error"; };
  if (std::ranges::none_of(conflicts, blocks)) return {};
  TRY(const auto entries, list_folder(community).or_say("Unable to inspect Community conflicts: "));
  for (const auto& conflict : conflicts) {
    const auto is_named = [&](const FolderEntry& entry) {
      return entry.kind == EntryKind::folder && utf8_text(entry.name) == conflict.package_name;
    };
    if (blocks(conflict) && !ascii_case_insensitive_equals(conflict.package_name, package_name) &&
        std::ranges::any_of(entries, is_named))
      return fail("Blocking signed conflict detected: {} ({}). {}", conflict.label, conflict.package_name,
                  conflict.note);
  }
  return {};
}

}  // namespace hub
