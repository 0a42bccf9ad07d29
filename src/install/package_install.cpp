#include "install/package_install.hpp"

#include <unordered_set>

#include <fmt/ranges.h>

#include "base/path_rules.hpp"
#include "install/manifest_writer.hpp"
#include "install/package_folders.hpp"
#include "install/superseded_packages.hpp"
#include "install/user_files.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_files.hpp"
#include "operations/package_recovery.hpp"
#include "packages/simulator_layout.hpp"
#include "registry/registry_updates.hpp"
#include "simulators/target_selection.hpp"

namespace hub {
namespace {

/// Relative to the package folder.
Result<std::vector<std::string>> required_files(const InstallRun& run) {
  const auto& contract = run.authorization.contract;
  auto files = contract.required_files;
  for (const auto& file : contract.installed_required_files)
    if (file.target == run.logical_target) files.push_back(file.path);
  return check_required_file_paths(files);
}

/// Letter case is ignored, as the simulator ignores it.
Result<void> require_files(const std::vector<std::string>& required, const std::string& package_name,
                           const ManagedFileInventory& inventory) {
  std::unordered_set<std::string> present;
  for (const auto& file : inventory) present.insert(collision_key(file.path));
  auto missing = required;
  std::erase_if(missing, [&](const auto& path) { return present.contains(collision_key(package_name + '/' + path)); });
  if (missing.empty()) return {};
  return fail("Archive is missing required file(s): {}.", fmt::format("{}", fmt::join(missing, ", ")));
}

/// Unpacks and checks the package, and adds its manifest.
Result<NativeRegistryEntry> stage_package(InstallRun& run, const fs::path& staging) {
  const auto& name = run.request.package_name;
  run.installed_at = now_rfc3339();
  run.unpacked_from = inspect(staging).value_or(EntryStatus()).changed;
  TRY(auto package, open_archive(run));
  TRY(auto extracted, extract_validated_package(package, staging, name, run.authorization, run.logical_target,
                                                run.reporter, make_room_from_cache));
  TRY(const auto required, required_files(run));
  TRY(validate_msfs_package_layout(staging, run.request.version, extracted.signed_inventory()));

  TRY(begin_stage(run, {.stage = "verify", .progress = 90, .message = "Verification des fichiers"}));
  TRY(require_files(required, name, extracted.inventory));

  TRY(begin_stage(run, {.stage = "manifest", .progress = 92, .message = "Ecriture du manifeste"}));
  TRY(auto entry, record_extracted_package(run, name, staging, std::move(extracted.inventory)));
  TRY(write_package_manifest(staging, run, entry, required));
  return entry;
}

/// Swaps the staging folder in for the package folder, under the package's journal.
class Deployment {
 public:
  Deployment(const InstallRun& run, const LockedPackage& locked, StagingFolder& staging, UserFileCarrier& user_files)
      : community_(run.community),
        package_(run.community / locked.name),
        staging_(staging),
        user_files_(user_files),
        locked_(locked),
        journal_{.operation_id = run.reporter.operation_id(),
                 .operation_kind = journal_kind::install,
                 .package_name = locked.name,
                 .staging_name = staging.path().filename()} {}

  Result<void> run() {
    if (auto swapped = swap(); !swapped) return undo_failed_operation(community_, locked_, std::move(swapped).error());
    ignore(reach(journal_stage::deployed), "recovery goes by the manifest that is now in place");
    return finish_operation(community_, locked_, journal_);
  }

 private:
  Result<void> reach(std::string_view stage) {
    return advance_operation_journal(locked_.operation_folder, journal_, stage);
  }

  Result<void> swap() {
    TRY(journal_.backup_name, reserve_backup_name(community_, journal_.package_name));
    TRY(reach(journal_stage::prepared));
    const auto staging = staging_.release();  // recovery removes it from now on
    if (journal_.backup_name) {
      const auto backup = community_ / *journal_.backup_name;
      TRY(move_no_replace(package_, backup).or_say("Unable to move previous package to backup: "));
      TRY(reach(journal_stage::backup_created));
      TRY(user_files_.catch_up(backup));
    }
    TRY(reach(journal_stage::deploying));
    return move_no_replace(staging, package_).or_say("Unable to deploy package folder: ");
  }

  const fs::path community_, package_;
  StagingFolder& staging_;
  UserFileCarrier& user_files_;
  const LockedPackage& locked_;
  DurableOperationJournal journal_;
};

}  // namespace

Result<AnsweredRegistryEntry> install_single_package(InstallAddonRequest request, InstallProgressReporter& reporter,
                                                     std::optional<SignedInstallAuthorization> authorization) {
  InstallRun run(std::move(request), reporter, std::move(authorization));
  const auto& name = run.request.package_name;
  TRY(run.logical_target, logical_target_for_folder(run.request.target_simulator_id, run.request.target_path));
  TRY(authorize_install(run));
  TRY(begin_stage(run, {.stage = "prepare", .progress = 3, .message = "Preparation"}));
  TRY(check_request(run));

  TRY(begin_stage(run, {.stage = "prepare", .progress = 6, .message = "Verification du dossier cible"}));
  TRY(run.community, resolve_community_folder(run.request.target_path));
  TRY(check_destination(run, name));
  TRY(std::optional hold, hold_community(run.community));
  TRY(const auto locked, lock_packages_in_order(run.community, {name}, reporter.operation_id()));
  TRY(guard_packages(run, {name}));
  TRY(recover_packages(run.community, locked));
  hold.reset();

  TRY(fetch_archive(run));
  TRY(begin_stage(run, {.stage = "extract",
                        .progress = 64,
                        .message = "Preparation extraction",
                        .total_bytes = run.archive->size_bytes,
                        .cache_hit = run.archive->cache_hit}));
  TRY(const auto commit_slot, acquire_public_install_commit_slot(run.is_public, reporter));
  // Another user's Hub may have been at work here during the download.
  TRY(hold, hold_community(run.community));
  TRY(recover_packages(run.community, locked));
  TRY(check_destination(run, name));
  TRY(auto staging, StagingFolder::create(run.community, name, "Unable to create staging folder: "));
  TRY(auto entry, stage_package(run, staging.path()));
  TRY(require_native_registry_room(entry));
  UserFileCarrier user_files(name, staging.path(), entry.managed_files);
  TRY(user_files.carry_over(run.community));

  TRY(begin_stage(run, {.stage = "deploy", .progress = 94, .message = "Deploiement"}));
  TRY(flush_and_confirm(run));
  TRY(Deployment(run, locked.front(), staging, user_files).run());
  AnsweredRegistryEntry answer{std::move(entry)};
  TRY(record_finished_change(run.community, {answer.entry}));
  if (run.is_public) answer.remaining_folders = remove_superseded_packages(answer.entry);
  emit_install_progress(
      reporter,
      {.stage = "done", .progress = 99, .message = "Installation finalisee", .cache_hit = answer.entry.cache_hit});
  return answer;
}

}  // namespace hub
