#include "reviewer/baseline.hpp"

#include <algorithm>
#include <set>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "candidates/candidate_store.hpp"
#include "operations/managed_folder.hpp"
#include "operations/package_recovery.hpp"
#include "packages/documentation.hpp"
#include "platform/state_file.hpp"
#include "platform/user_folders.hpp"
#include "registry/install_manifest.hpp"
#include "registry/registry_updates.hpp"
#include "reviewer/snapshots.hpp"
#include "reviewer/unmanaged_files.hpp"

namespace hub {
namespace {

std::vector<std::string> names_of(const ReviewerBaselines& baselines) {
  std::vector<std::string> names;
  for (const auto& baseline : baselines) names.push_back(baseline.package_name);
  return names;
}

Result<fs::path> mount_point_file(const ReviewerCandidateTestState& state) {
  TRY(const auto recovery_files, reviewer_recovery_files_folder(state.candidate_id));
  return recovery_files / "mount-point";
}

// ---- manuals: the installers delete those of the version that the candidate replaces -------------------------------

struct KeptDocumentation {
  std::string version;
  fs::path folder, snapshot;
};

Result<std::vector<KeptDocumentation>> documentation_of(const ReviewerCandidateTestState& state,
                                                        const ReviewerBaselines& baselines) {
  TRY(const auto recovery_files, reviewer_recovery_files_folder(state.candidate_id));
  std::set<std::string> versions;
  for (const auto& baseline : baselines)
    if (baseline.registry_entry) versions.insert(baseline.registry_entry->version);
  std::vector<KeptDocumentation> kept;
  for (const auto& version : versions)
    if (const auto folder = addon_documentation_folder(state.addon_id, version))  // else it can have none
      kept.push_back({version, *folder, recovery_files / "documentation" / folder->filename()});
  return kept;
}

Result<void> restore_documentation(const std::string& addon_id, const KeptDocumentation& kept) {
  if (!is_folder(kept.snapshot) || is_present(kept.folder)) return {};
  TRY(const auto root, documentation_root_folder());
  TRY(const auto lock_folder, documentation_lock_path(addon_id, kept.version));
  TRY(const auto lock, acquire_operation_lock(lock_folder, "reviewer-restore"));
  const auto aside = root / documentation_staging_name / ("restored-" + lock_folder.filename().native());
  TRY(remove_tree(aside));
  TRY(copy_package_to_reviewer_baseline(kept.snapshot, aside));
  TRY(create_folders(kept.folder.parent_path()));
  TRY(flush_volume(root));
  return move_no_replace(aside, kept.folder);
}

// ---- packages and records ------------------------------------------------------------------------------------------

/// The user's own files are copied, since he, or a program that has one open, may write to them during the test.
Result<void> capture_package(const fs::path& folder, const ReviewerPackageBaseline& baseline) {
  const auto managed = read_managed_file_manifest(folder, baseline.package_name).value_or(std::vector<std::string>());
  TRY(const auto user_files, inventory_managed_folder_except(folder, managed));
  TRY(create_reviewer_baseline_snapshot(folder, baseline.snapshot_path, user_files));
  return check_reviewer_baseline_snapshot(baseline.snapshot_path, baseline);
}

/// Whether the managed files are still the very ones of which the snapshot has links.
bool is_linked_to_snapshot(const fs::path& folder, const ReviewerPackageBaseline& baseline) {
  const auto managed = read_managed_file_manifest(baseline.snapshot_path, baseline.package_name);
  return managed && std::ranges::all_of(*managed, [&](const std::string& path) {
           std::error_code not_linked;
           return fs::equivalent(folder / path, baseline.snapshot_path / fs::path(path), not_linked);
         });
}

/// The baseline then describes what its snapshot holds by now. A managed file that was saved in place before the
/// candidate replaced it has changed there, too, and that is the user's latest state.
Result<bool> needs_restore(const fs::path& folder, ReviewerPackageBaseline& baseline) {
  if (!baseline.present) return true;
  // An intact folder stays: on a full disk, the likeliest cause of a failed install, a copy would fail too.
  const auto live = encode_reviewer_inventory(folder);
  if (live && *live == InventoryDigest{baseline.inventory_sha256, baseline.file_count}) return false;
  if (is_linked_to_snapshot(folder, baseline)) return false;  // never replaced: only the user has changed something
  TRY(auto kept, encode_reviewer_inventory(baseline.snapshot_path));
  if (kept.file_count != baseline.file_count)
    return fail("Reviewer baseline bytes no longer match their durable snapshot.");
  baseline.inventory_sha256 = std::move(kept.sha256);
  return true;
}

Result<void> restore_package(const ReviewerCandidateTestState& state, const ReviewerPackageBaseline& baseline) {
  const auto folder = fs::path(state.target_path) / baseline.package_name;
  // Aside, no program saves a file under a path where one is being deleted.
  ignore(quarantine_bundle_package_folders(state, {baseline.package_name}), "a full disk has no room for that");
  TRY(clear_reviewer_quarantine(state, {&baseline, 1}));
  auto discarded = discard_tested_folder(state, folder, baseline.snapshot_path);
  if (!baseline.present) return std::move(discarded).or_say("Unable to restore an empty reviewer baseline: ");
  TRY(std::move(discarded).or_say("Unable to clear reviewer package for recovery: "));
  TRY(copy_package_to_reviewer_baseline(baseline.snapshot_path, folder));
  return check_reviewer_baseline_snapshot(folder, baseline);
}

Result<void> restore_records(const fs::path& community, const ReviewerBaselines& baselines) {
  std::vector<NativeRegistryEntry> records;
  for (const auto& baseline : baselines)
    if (baseline.registry_entry) records.push_back(*baseline.registry_entry);
  return replace_registry_records(community, std::move(records), names_of(baselines));
}

}  // namespace

const NativeRegistryEntry* find_registry_entry_for_package(const std::vector<NativeRegistryEntry>& entries,
                                                           std::string_view package_name) {
  const auto found = std::ranges::find(entries, to_lower(package_name),
                                       [](const auto& entry) { return to_lower(entry.package_name); });
  return found == entries.end() ? nullptr : &*found;
}

Result<void> capture_reviewer_baselines(const ReviewerCandidateTestState& state, const ReviewerBaselines& baselines) {
  for (const auto& baseline : baselines)
    if (baseline.present) TRY(capture_package(fs::path(state.target_path) / baseline.package_name, baseline));
  TRY(const auto documentation, documentation_of(state, baselines));
  for (const auto& kept : documentation)
    if (is_folder(kept.folder)) TRY(create_reviewer_baseline_snapshot(kept.folder, kept.snapshot));
  TRY(const auto states, reviewer_state_folder());
  return flush_volume(states).or_say("Unable to flush reviewer snapshots: ");
}

Result<void> note_community_mount_point(const ReviewerCandidateTestState& state) {
  fs::path mount_point = state.target_path;
  while (mount_point.has_relative_path() && !is_mount_point(mount_point)) mount_point = mount_point.parent_path();
  TRY(const auto file, mount_point_file(state));
  if (!mount_point.has_relative_path()) return remove_file_if_present(file);
  TRY(create_folders(file.parent_path()).or_say("Unable to create reviewer snapshot folder: "));
  return publish_file(file, {mount_point.native()});
}

Result<void> require_community_mounted(const ReviewerCandidateTestState& state) {
  TRY(const auto file, mount_point_file(state));
  const auto mount_point = read_file(file, 4 * limits::kib);
  if (!mount_point || is_mount_point(*mount_point)) return {};
  return fail("Unable to recover Community target: its disk is not mounted. Connect the disk, then try again.");
}

Result<void> require_sound_reviewer_state(const ReviewerCandidateTestState& state) {
  auto names = held_package_names(state);
  if (state.repair_recovery)
    for (const auto& package : state.repair_recovery->packages) names.push_back(package.package_name);
  const auto is_valid = [](const std::string& name) { return validate_package_name(name).has_value(); };
  if (is_consistent_reviewer_state(state) && std::ranges::all_of(names, is_valid)) return {};
  return fail("{}", unusable_candidate_state);
}

Result<void> require_nothing_mounted_in_packages(const ReviewerCandidateTestState& state) {
  for (const auto& name : held_package_names(state))
    TRY(require_nothing_mounted_in(fs::path(state.target_path) / name));
  return {};
}

Result<BundleOperation> settle_installers(const ReviewerCandidateTestState& state, const std::string& operation_id) {
  TRY(require_sound_reviewer_state(state));
  TRY(require_community_mounted(state));
  TRY(create_folders(state.target_path).or_say("Unable to recover Community target: "));
  TRY(require_real_directory(state.target_path, "Community target"));
  TRY(auto operation, BundleOperation::begin(state.target_path, state.addon_id, operation_id, journal_kind::install));
  TRY(operation.lock_packages(held_package_names(state)));
  TRY(operation.recover());
  return operation;
}

Result<ReviewerBaselines> plan_reviewer_restore(const fs::path& community, const ReviewerBaselines& baselines) {
  ReviewerBaselines planned;
  for (auto baseline : baselines) {
    TRY(const bool needed, needs_restore(community / baseline.package_name, baseline));
    if (needed) planned.push_back(std::move(baseline));
  }
  return planned;
}

Result<void> recover_reviewer_community_target(const ReviewerCandidateTestState& state,
                                               const ReviewerBaselines& baselines, const ReviewerBaselines& planned) {
  const fs::path community = state.target_path;
  TRY(clear_reviewer_quarantine(state, baselines).or_say("Unable to clear reviewer quarantine after recovery: "));
  for (const auto& baseline : planned) TRY(restore_package(state, baseline));
  TRY(flush_volume(community).or_say("Unable to flush the restored Community folder: "));
  TRY(restore_records(community, baselines));
  ignore(remove_unreferenced_documentation(), "the next start removes the candidate's manuals");
  TRY(const auto documentation, documentation_of(state, baselines));
  for (const auto& kept : documentation)
    TRY(restore_documentation(state.addon_id, kept).or_say("Unable to restore Creator documentation: "));
  return {};
}

}  // namespace hub
