#include "install/install_run.hpp"

#include <algorithm>

#include "base/digest.hpp"
#include "base/path_rules.hpp"
#include "candidates/candidate_guard.hpp"
#include "install/preflight.hpp"
#include "operations/managed_folder.hpp"
#include "packages/documentation_rules.hpp"
#include "platform/jobs.hpp"
#include "platform/letter_case.hpp"
#include "reports/download_events.hpp"
#include "simulators/simulator_process.hpp"

namespace hub {
namespace {

/// The least that unpacking adds to Community. Documents, the signed manifest and the ZIP's own records stay in the
/// archive, and one for two simulators may hold a package for each.
std::uint64_t min_unpacked_size(const InstallRun& run) {
  const auto& contract = run.authorization.contract;
  const auto size = run.authorization.package_byte_size.value_or(0);
  const auto is_taken = [&](const PackageMapping& mapping) {
    return std::ranges::any_of(contract.mappings, [&](const PackageMapping& other) {
      return other.source == mapping.source && other.target == run.logical_target;
    });
  };
  const bool takes_all = contract.operations.empty() && std::ranges::all_of(contract.mappings, is_taken);
  return takes_all ? size - std::min(size, max_documentation_bytes) : 0;
}

}  // namespace

Result<void> begin_stage(InstallRun& run, InstallProgressEvent event) {
  emit_install_progress(run.reporter, std::move(event));
  return stop_if_operation_cancelled(run.reporter);
}

Result<void> authorize_install(InstallRun& run) {
  if (!run.is_public) return {};
  TRY(require_simulator_ready(run.request.target_simulator_id));
  TRY(auto refreshed, unless_cancelled(run.reporter, require_verified_catalog_install(run.request, run.logical_target,
                                                                                      run.reporter.stop_token())));
  run.request.catalog_trust_id = std::move(refreshed.catalog_trust_id);
  run.request.download_url = std::move(refreshed.download_url);
  run.authorization = std::move(refreshed.authorization);
  return {};
}

Result<void> check_request(InstallRun& run) {
  TRY(validate_package_name(run.request.package_name));
  if (!run.request.download_url) return fail("No downloadable archive is linked to this addon.");
  TRY(const auto digest, expected_digest_text(run.request));
  TRY(run.sha256, normalize_sha256_value(trim_white_space(digest)));
  return confirm_queue_claim(run.request, run.authorization, /*renew=*/false);
}

Result<void> check_destination(const InstallRun& run, const std::string& package_name) {
  TRY(validate_package_name(package_name));
  const auto folder = child_in_any_case(run.community, package_name);
  // The simulator would load both folders, and the registry can hold only one.
  if (folder.filename() != package_name)
    return fail("The conflicting folder {} differs from this package in letter case alone.",
                utf8_text(folder.filename()));
  // lstat(): a symlink is refused even while its target is away.
  TRY(const auto taken, inspect_if_present(folder).or_say("Unable to inspect Community subdirectory: "));
  if (taken) TRY(resolve_community_subdirectory(run.community, folder));
  return inspect_community_conflicts(run.community, package_name, run.authorization.contract.conflicts);
}

Result<void> guard_packages(const InstallRun& run, const std::vector<std::string>& package_names) {
  if (!run.is_public) return {};
  return guard_private_channel_installation(run.community, run.request.addon_id, package_names);
}

Result<void> fetch_archive(InstallRun& run) {
  emit_install_progress(run.reporter, {.stage = "cache", .progress = 10, .message = "Preparation du cache"});
  const auto& operation_id = run.reporter.operation_id();
  const auto signed_size = run.authorization.package_byte_size;
  TRY(const auto account, resolve_download_history_account());
  TRY(auto recorder,
      derive_download_identity(account, operation_id, run.request.addon_id, run.authorization, run.sha256));
  TRY(auto fetched, fetch_package_through_cache({.package_name = run.request.package_name,
                                                 .source = *run.request.download_url,
                                                 .expected_sha256 = run.sha256,
                                                 .expected_size = signed_size,
                                                 .community = run.community,
                                                 .min_unpacked_size = min_unpacked_size(run),
                                                 .history = recorder ? &*recorder : nullptr},
                                                run.reporter));
  const auto& archive = run.archive.emplace(std::move(fetched));
  if (signed_size && *signed_size != archive.size_bytes)
    return fail("Signed package size mismatch. Expected {}, got {}.", *signed_size, archive.size_bytes);
  return record_download_receipt(account, operation_id, run.request.addon_id, run.authorization, archive.sha256,
                                 archive.size_bytes, archive.cache_hit);
}

Result<OpenedPackage> open_archive(const InstallRun& run) {
  const auto& request = run.request;
  return open_package(run.archive->path, {request.package_name, request.addon_id, request.version}, run.authorization);
}

Result<void> flush_and_confirm(InstallRun& run) {
  const auto flush = [&] { return flush_volume(run.community).or_say("Unable to flush staged package files: "); };
  if (!run.is_public) return flush();
  const auto preflight_or_flush = [&](std::size_t step) {
    return step == 0
               ? run_install_preflight(run.request, run.logical_target, run.authorization, run.reporter.stop_token())
               : flush();
  };
  TRY(unless_cancelled(run.reporter, on_all_cores(2, preflight_or_flush)));
  return require_simulator_ready(run.request.target_simulator_id);  // it may have been started meanwhile
}

}  // namespace hub
