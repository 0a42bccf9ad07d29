#include "reviewer/finalize.hpp"

#include <algorithm>

#include "base/path_rules.hpp"
#include "downloads/package_cache.hpp"
#include "install/bundle_uninstall.hpp"
#include "install/package_uninstall.hpp"
#include "install/preflight.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "packages/extraction.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/private_package.hpp"
#include "reviewer/receipts.hpp"
#include "reviewer/restore.hpp"
#include "reviewer/resume.hpp"
#include "reviewer/snapshots.hpp"
#include "reviewer/unmanaged_files.hpp"

namespace hub {
namespace {

class FinalizationProofs {
 public:
  FinalizationProofs(const ReviewerPhase& phase, const PrivateCandidatePackage& candidate,
                     ReviewerCandidateTestState& state)
      : phase_(phase),
        candidate_(candidate),
        state_(state),
        community_(phase.target.folder),
        names_(candidate_package_names(state)) {}

  Result<void> run(const ReviewerSimulatorProcessObservation& flight) {
    TRY(const auto repaired, prove_repair());
    TRY(const auto unmanaged, prove_uninstall());
    if (state_.update_from_version_id) TRY(prove_fresh_install(unmanaged));

    TRY(announce("baseline-restore-intent"));
    TRY(restore_reviewer_baseline(state_));
    TRY(reach("baseline-restored"));
    TRY(state_.pending_receipt, build_native_reviewer_receipt(phase_.ticket, state_, flight, repaired));
    return reach("receipt-pending");
  }

 private:
  Result<void> reach(std::string_view checkpoint) { return record_reviewer_checkpoint(state_, checkpoint); }

  /// Before each change to the Community folder.
  Result<void> announce(std::string_view checkpoint) {
    TRY(reach(checkpoint));
    return require_simulator_closed(state_.target_simulator_id);
  }

  Result<ReviewerInventory> install(std::string_view without_primary) {
    TRY(auto installed, install_reviewer_candidate_package(phase_, candidate_, without_primary));
    installation_id_ = std::move(installed.primary_installation_id);
    return std::move(installed.inventory);
  }

  Result<void> uninstall_reviewer_candidate_package() const {
    const auto uninstall = is_bundle_profile(phase_.ticket.profile) ? uninstall_bundle_package : uninstall_package;
    return uninstall(community_, state_.package_name, installation_id_);
  }

  /// Answers the file that it deleted and got back.
  Result<ManagedFileInventoryEntry> prove_repair() {
    const auto chosen = std::ranges::find_if(
        state_.managed_file_inventory, [](const auto& file) { return !file.path.ends_with(install_manifest_name); });
    if (chosen == state_.managed_file_inventory.end())
      return fail("Reviewer install produced no repairable managed file.");
    const auto file = join_relative_slash_path(community_, chosen->path);
    TRY(announce("repair-damage-intent"));
    TRY(resolve_community_subdirectory(community_, file.parent_path()));
    TRY(check_managed_files_before_finalization(community_, {*chosen}));  // reading all the others took long
    TRY(remove_file(file).or_say("Unable to stage the native repair check: "));
    TRY(reach("repair-damaged"));

    TRY(announce("repair-install-intent"));
    TRY(const auto inventory, install("Reviewer bundle repair omitted its primary package."));
    const auto repaired = std::ranges::find(inventory, chosen->path, &ManagedFileInventoryEntry::path);
    if (repaired == inventory.end()) return fail("Native repair did not restore its managed inventory.");
    TRY(const auto found, hash_file_with_size(file));
    if (!is_as_recorded(found, *repaired)) return fail("Native repair restored different bytes.");
    TRY(reach("repair-complete"));
    return *repaired;
  }

  /// Answers what the uninstall left.
  Result<InventoryDigest> prove_uninstall() {
    TRY(announce("unmanaged-marker-intent"));
    TRY(stage_unmanaged_marker(community_ / state_.package_name));
    TRY(announce("candidate-uninstall-intent"));
    TRY(uninstall_reviewer_candidate_package());
    TRY(take_back_unmanaged_marker(community_ / state_.package_name));
    TRY(const auto unmanaged, inventory_unmanaged_bundle_files(community_, names_));
    state_.unmanaged_inventory_sha256 = unmanaged.sha256;
    state_.unmanaged_file_count = unmanaged.file_count;
    TRY(reach("candidate-uninstalled"));
    return unmanaged;
  }

  Result<void> prove_fresh_install(const InventoryDigest& unmanaged) {
    TRY(announce("unmanaged-quarantine-intent"));
    TRY(const auto moved, quarantine_bundle_package_folders(state_, names_));
    if (bundle_package_folder_present(community_, names_))
      return fail("Fresh-install proof still has a bundle package folder in Community.");

    TRY(announce("fresh-install-intent"));
    TRY(const auto inventory, install("Reviewer fresh bundle omitted its primary package."));
    TRY(check_managed_files_before_finalization(community_, inventory));
    TRY(reach("fresh-installed"));

    TRY(announce("fresh-uninstall-intent"));
    TRY(uninstall_reviewer_candidate_package());
    for (const auto& name : names_) TRY(clear_empty_reviewer_package_folder(community_ / name));
    if (bundle_package_folder_present(community_, names_))
      return fail("Fresh uninstall left files in a Community bundle package folder.");

    TRY(announce("unmanaged-restore-intent"));
    TRY(return_quarantined_bundle_package_folders(community_, moved));
    TRY(const auto returned, inventory_unmanaged_bundle_files(community_, names_));
    if (returned != unmanaged) return fail("Reviewer unmanaged bundle inventory was not restored exactly.");
    return {};
  }

  const ReviewerPhase& phase_;
  const PrivateCandidatePackage& candidate_;
  ReviewerCandidateTestState& state_;
  const fs::path& community_;
  const std::vector<std::string> names_;
  std::string installation_id_;  // of the primary package, from the last install
};

std::uint64_t size_of(const ManagedFileInventory& files) {
  std::uint64_t size = 0;
  for (const auto& file : files) size += file.size_bytes;
  return size;
}

/// For the candidate's second copy while it is repaired, and for the former version, which comes back in its place.
Result<void> require_room(const ReviewerCandidateTestState& state) {
  const auto candidate = size_of(state.managed_file_inventory);
  std::uint64_t former = 0;
  for (const auto& baseline : candidate_baselines(state))
    if (baseline.registry_entry) former += size_of(baseline.registry_entry->managed_file_inventory);
  const auto required = std::max(candidate, former - std::min(former, candidate)) + disk_space_margin;
  make_room_from_cache(required, state.target_path);
  return require_disk_space(required, state.target_path);
}

/// What can be foreseen is checked before the first proof: a failure from there on ends the test.
Result<void> require_provable(const ReviewerCandidateTestState& state, const PrivateCandidateContract& contract) {
  const fs::path community = state.target_path;
  TRY(require_sound_reviewer_state(state));
  TRY(check_managed_inventory_form(state));
  if (contract.root_folder != state.package_name) return fail("Reviewer package root changed after installation.");
  for (const auto& name : candidate_package_names(state)) {
    TRY(const bool present, has_community_subdirectory(community, community / name));
    if (present) TRY(check_reviewer_package_names(community / name));
    TRY(inspect_community_conflicts(community, name, contract.authorization.contract.conflicts));
  }
  TRY(require_room(state));
  TRY(check_managed_files_before_finalization(community, state.managed_file_inventory)
          .or_say("Unable to finalize the test: "));
  TRY(plan_reviewer_restore(community, candidate_baselines(state)));
  return {};
}

}  // namespace

Result<void> finalize_reviewer_candidate(ReviewerPhase& phase, ReviewerCandidateTestState& state) {
  TRY(check_reviewer_ticket_matches_candidate(state, phase));
  if (!is_candidate_registered(state)) return protected_state_mismatch();
  TRY(select_installed_target(phase, state));
  TRY(const auto flight, require_completed_simulator_run(state));
  TRY(const auto candidate, fetch_private_candidate_package(phase));
  TRY(require_simulator_closed(state.target_simulator_id));
  TRY(require_nothing_mounted_in_packages(state));
  TRY(phase.hold, hold_community(phase.target.folder));
  TRY(require_provable(state, candidate.contract));
  TRY(stop_if_operation_cancelled(phase.reporter));  // the checks read every file
  auto proved = FinalizationProofs(phase, candidate, state).run(flight);
  if (!proved) return undo_failed_reviewer_run(state.candidate_id, std::move(proved).error());
  return {};
}

}  // namespace hub
