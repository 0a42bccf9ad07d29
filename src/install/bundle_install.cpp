#include "install/bundle_install.hpp"

#include <algorithm>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "install/bundle_deploy.hpp"
#include "registry/install_manifest.hpp"
#include "registry/registry_updates.hpp"

namespace hub {
namespace {

using Names = std::vector<std::string>;

bool contains_name(const Names& names, std::string_view name) {
  return std::ranges::find(names, to_lower(name), to_lower) != names.end();
}

Result<void> check_bundle_profile(const std::optional<std::string>& profile) {
  if (!profile) return fail("Multi-package installation requires an explicit package profile.");
  if (!is_bundle_profile(*profile)) return fail("The bundle installer only accepts package profiles v2.");
  return {};
}

/// The packages that were signed for this target, by lower-cased name.
Result<Names> select_destinations(const InstallRun& run) {
  auto destinations = package_names_for(run.authorization.contract, run.logical_target);
  if (destinations.empty()) return fail("Signed profile v2 has no package for the selected target.");
  std::ranges::stable_sort(destinations, {}, to_lower);
  return destinations;
}

/// Locks every package that the install may touch, and recovers them. Answers what the registry then says of the add-on
/// and of the destinations.
Result<std::vector<NativeRegistryEntry>> lock_and_recover(BundleOperation& operation, const InstallRun& run,
                                                          const Names& destinations) {
  const auto read_records = [&] {
    return find_registry_entries_for_addon_target(run.request.addon_id, run.community, destinations);
  };
  const auto revision = native_registry_revision();
  TRY(auto records, read_records());
  auto affected = destinations;
  for (const auto& record : records) affected.push_back(record.package_name);
  TRY(const auto names, operation.lock_packages(std::move(affected)));
  TRY(guard_packages(run, names));
  TRY(operation.recover());

  if (revision && revision == native_registry_revision()) return records;  // a large registry is slow to read
  TRY(records, read_records());
  if (!std::ranges::all_of(records, [&](const auto& record) { return contains_name(names, record.package_name); }))
    return fail("The installed bundle topology changed while its update locks were acquired; retry the operation.");
  return records;
}

/// The folder is the very installation that the registry knows, and its user files can be kept. One with a malformed
/// manifest is set aside as a whole.
Result<void> check_retired_folder(const InstallRun& run, const NativeRegistryEntry& record) {
  const auto folder = run.community / record.package_name;
  auto document = read_bounded_json_file(folder / install_manifest_name, limits::install_manifest,
                                         "Retired bundle install manifest");
  if (!document && has_malformed_manifest(folder)) return {};
  TRY(const auto manifest, std::move(document));
  if (manifest.text("id") != run.request.addon_id ||
      !ascii_case_insensitive_equals(manifest.text("packageName").value_or(""), record.package_name) ||
      read_manifest_installation_id(&manifest) != record.installation_id)
    return fail("Refusing to retire bundle package with a different local identity: {}.", record.package_name);
  TRY(const auto managed, read_managed_file_manifest(folder, record.package_name));
  TRY(inventory_managed_folder_except(folder, managed));
  return {};
}

/// The journal entries of the installed packages that the new version no longer has.
Result<std::vector<BundleOperationEntry>> plan_retirement(const InstallRun& run, const Names& destinations,
                                                          const std::vector<NativeRegistryEntry>& records) {
  std::vector<BundleOperationEntry> entries;
  for (const auto& record : records) {
    if (contains_name(destinations, record.package_name)) continue;
    BundleOperationEntry entry{.retired = true};
    TRY(entry.package_name, validate_package_name(record.package_name));
    TRY(entry.backup_name, reserve_backup_name(run.community, entry.package_name));
    if (entry.backup_name) TRY(check_retired_folder(run, record));
    TRY(entry.staging_name, reserve_folder_name(run.community, installing_prefix, entry.package_name));
    entries.push_back(std::move(entry));
  }
  return entries;
}

/// An adoption marks one folder only, but stands for all folders of the add-on.
bool is_adopted(const InstallRun& run, Names names, const std::vector<BundleOperationEntry>& retired) {
  for (const auto& entry : retired) names.push_back(entry.package_name);
  return std::ranges::any_of(
      names, [&](const auto& name) { return read_adopted_addon_id(run.community / name) == run.request.addon_id; });
}

Result<std::vector<PreparedBundlePackage>> prepare_packages(InstallRun& run, OpenedPackage& archive,
                                                            const Names& destinations, bool adopted) {
  std::vector<PreparedBundlePackage> prepared;
  for (const auto& name : destinations) {
    TRY(stop_if_operation_cancelled(run.reporter));
    TRY(auto package, prepare_bundle_package(run, archive, name, destinations, adopted));
    prepared.push_back(std::move(package));
  }
  return prepared;
}

std::vector<BundleOperationEntry> journal_entries(const std::vector<PreparedBundlePackage>& prepared,
                                                  const std::vector<BundleOperationEntry>& retired) {
  std::vector<BundleOperationEntry> entries;
  for (const auto& package : prepared)
    entries.push_back({package.entry.package_name, package.staging.path().filename(), package.backup_name});
  entries.insert(entries.end(), retired.begin(), retired.end());
  return entries;
}

}  // namespace

Result<std::vector<AnsweredRegistryEntry>> install_bundle_packages(
    InstallAddonRequest request, std::string_view logical_target, InstallProgressReporter& reporter,
    std::optional<SignedInstallAuthorization> authorization) {
  InstallRun run(std::move(request), reporter, std::move(authorization));
  run.logical_target = logical_target;
  TRY(authorize_install(run));
  TRY(begin_stage(run, {.stage = "prepare", .progress = 3, .message = "Preparation du lot"}));
  TRY(check_bundle_profile(run.request.format_version));
  TRY(check_request(run));
  TRY(const auto destinations, select_destinations(run));
  TRY(validate_bundle_registry_package_names(destinations));

  TRY(run.community, resolve_community_folder(run.request.target_path));
  for (const auto& name : destinations) TRY(check_destination(run, name));
  TRY(auto operation,
      BundleOperation::begin(run.community, run.request.addon_id, reporter.operation_id(), journal_kind::install));
  TRY(operation.journal.registry_baseline, lock_and_recover(operation, run, destinations));
  operation.hold.reset();

  TRY(fetch_archive(run));
  const bool cache_hit = run.archive->cache_hit;
  run.installed_at = now_rfc3339();
  TRY(const auto commit_slot, acquire_public_install_commit_slot(run.is_public, reporter));
  // Another user's Hub may have been at work here during the download.
  TRY(operation.hold, hold_community(run.community));
  TRY(operation.recover());
  for (const auto& name : destinations) TRY(check_destination(run, name));
  TRY(const auto retired, plan_retirement(run, destinations, *operation.journal.registry_baseline));
  TRY(auto archive, open_archive(run));
  TRY(auto prepared, prepare_packages(run, archive, destinations, is_adopted(run, destinations, retired)));

  TRY(begin_stage(run, {.stage = "deploy", .progress = 92, .message = "Deploiement du lot", .cache_hit = cache_hit}));
  TRY(flush_and_confirm(run));
  operation.journal.entries = journal_entries(prepared, retired);
  TRY(operation.commit([&] { return deploy_bundle_packages(operation, run, archive, prepared); }));
  emit_install_progress(reporter, {.stage = "done", .progress = 99, .message = "Lot installe", .cache_hit = cache_hit});

  std::vector<AnsweredRegistryEntry> answer;
  for (auto& package : prepared) answer.push_back({std::move(package.entry)});
  return answer;
}

}  // namespace hub
