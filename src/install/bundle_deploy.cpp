#include "install/bundle_deploy.hpp"

#include "install/manifest_writer.hpp"
#include "packages/documentation_install.hpp"
#include "packages/simulator_layout.hpp"
#include "registry/registry_updates.hpp"

namespace hub {
namespace {

Result<void> move_previous_folders_aside(BundleOperation& operation, std::vector<PreparedBundlePackage>& prepared) {
  for (std::size_t i = 0; i < operation.journal.entries.size(); ++i) {
    const auto& entry = operation.journal.entries[i];
    if (!entry.backup_name) continue;
    const auto package = operation.community / entry.package_name, backup = operation.community / *entry.backup_name;
    TRY(move_no_replace(package, backup).or_say("Unable to create bundle rollback backup: "));
    TRY(entry.retired ? recreate_bundle_folder(backup, package, entry.package_name)
                      : prepared[i].user_files.catch_up(backup));
  }
  return operation.reach(journal_stage::backups_created);
}

Result<void> move_new_folders_in(BundleOperation& operation) {
  for (const auto& entry : operation.journal.entries)
    if (!entry.retired)
      TRY(move_no_replace(operation.community / entry.staging_name, operation.community / entry.package_name)
              .or_say("Unable to deploy bundle package: "));
  return operation.reach(journal_stage::deploying);
}

}  // namespace

Result<PreparedBundlePackage> prepare_bundle_package(InstallRun& run, OpenedPackage& archive, const std::string& name,
                                                     const std::vector<std::string>& destinations, bool is_adopted) {
  TRY(auto staging, StagingFolder::create(run.community, name, "Unable to create bundle staging folder: "));
  const auto& folder = staging.path();
  run.unpacked_from = inspect(folder).value_or(EntryStatus()).changed;
  TRY(auto extracted, extract_validated_package(archive, folder, name, run.authorization, run.logical_target,
                                                run.reporter, make_room_from_cache));
  TRY(validate_msfs_package_layout(folder, std::nullopt, extracted.signed_inventory()));
  TRY(auto entry, record_extracted_package(run, name, folder, std::move(extracted.inventory)));
  TRY(write_bundle_manifest(folder, run, entry, destinations));
  UserFileCarrier user_files(name, folder, entry.managed_files, is_adopted);
  TRY(user_files.carry_over(run.community));
  TRY(auto backup_name, reserve_backup_name(run.community, name));
  return PreparedBundlePackage{std::move(staging), std::move(entry), std::move(user_files), std::move(backup_name)};
}

Result<void> deploy_bundle_packages(BundleOperation& operation, const InstallRun& run, const OpenedPackage& archive,
                                    std::vector<PreparedBundlePackage>& prepared) {
  TRY(move_previous_folders_aside(operation, prepared));
  TRY(move_new_folders_in(operation));
  std::vector<NativeRegistryEntry> records;
  for (const auto& package : prepared) records.push_back(package.entry);
  TRY(replace_registry_records(run.community, std::move(records), package_names(operation.journal.entries)));
  if (!archive.manifest.documentation) return {};
  return ensure_creator_documentation(archive.archive, *archive.manifest.documentation, run.request.addon_id,
                                      run.request.version, run.sha256);
}

}  // namespace hub
