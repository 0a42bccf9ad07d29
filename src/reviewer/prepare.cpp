#include "reviewer/prepare.hpp"

#include <algorithm>

#include "base/one_of.hpp"
#include "candidates/candidate_guard.hpp"
#include "candidates/private_cache.hpp"
#include "install/package_uninstall.hpp"
#include "install/preflight.hpp"
#include "registry/registry_updates.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/private_package.hpp"
#include "reviewer/restore.hpp"
#include "reviewer/resume.hpp"
#include "reviewer/simulator_evidence.hpp"
#include "reviewer/snapshots.hpp"
#include "simulators/simulator_process.hpp"

namespace hub {
namespace {

Result<void> require_free_place(const ReviewerPhase& phase, const std::string& name, const NativeRegistryEntry* entry) {
  if (is_present(phase.target.folder / name))
    return fail(
        "Le dossier « {} » existe déjà dans le dossier MSFS sélectionné. Aucun fichier personnel n’a été écrasé. "
        "Déplacez ou renommez ce dossier avant de réinstaller l’add-on.",
        name);
  if (entry) return fail("Fresh-install proof requires the Hub registry entry to be absent before testing.");
  return {};
}

/// The records are all that the add-on has here. The update may have other packages than its predecessor.
Result<void> require_intact_predecessor(const ReviewerPhase& phase, const std::vector<NativeRegistryEntry>& records) {
  const auto& predecessor = *phase.ticket.predecessor;
  if (records.empty())
    return fail("Install the exact published predecessor with Talvena Hub before testing this update.");
  for (const auto& entry : records) {
    if (entry.addon_id != phase.ticket.addon.id || entry.creator_addon_version_id != predecessor.version_id ||
        entry.version != predecessor.version ||
        entry.source_checksum != fmt::format("{}{}", checksum_prefix, predecessor.sha256) ||
        entry.target_token != phase.request.target_token || entry.simulator_id != phase.target.simulator_id ||
        entry.integrity_state != "current")
      return fail("The installed predecessor does not match the exact published version required by this update.");
    TRY(check_managed_files_before_finalization(phase.target.folder, entry.managed_file_inventory));
  }
  return {};
}

/// Removes the packages that the baselines hold and the candidate no longer has. The bundle installer retires them
/// itself.
Result<void> remove_other_packages(const ReviewerPhase& phase, const PrivateCandidatePackage& candidate,
                                   const ReviewerBaselines& baselines) {
  if (is_bundle_profile(phase.ticket.profile)) return {};
  for (const auto& baseline : baselines)
    if (!is_one_of(baseline.package_name, candidate.package_names))
      TRY(uninstall_package(phase.target.folder, baseline.package_name, {}));
  return {};
}

/// The candidate's packages, and the add-on's others, which the candidate replaces.
std::vector<std::string> packages_at_stake(const PrivateCandidatePackage& candidate,
                                           const std::vector<NativeRegistryEntry>& records) {
  auto names = candidate.package_names;
  for (const auto& record : records) names.push_back(record.package_name);
  return sorted_package_names(std::move(names));
}

/// Takes the installers' locks, and settles what they left half done.
Result<BundleOperation> lock_packages(const ReviewerPhase& phase, const PrivateCandidatePackage& candidate) {
  const auto& addon_id = phase.ticket.addon.id;
  const auto& community = phase.target.folder;
  TRY(auto operation, BundleOperation::begin(community, addon_id, phase.request.operation_id, journal_kind::install));
  TRY(const auto records, find_registry_entries_for_addon_target(addon_id, community, candidate.package_names));
  TRY(const auto names, operation.lock_packages(packages_at_stake(candidate, records)));
  TRY(guard_private_channel_installation(community, addon_id, names, phase.ticket.candidate_id));
  TRY(operation.recover());
  return operation;
}

Result<ReviewerBaselines> describe_baselines(const ReviewerPhase& phase, const PrivateCandidatePackage& candidate) {
  const auto& ticket = phase.ticket;
  const auto& community = phase.target.folder;
  TRY(const auto records, find_registry_entries_for_addon_target(ticket.addon.id, community, candidate.package_names));
  if (ticket.predecessor) TRY(require_intact_predecessor(phase, records));
  for (const auto& name : candidate.package_names) {
    const auto* const entry = find_registry_entry_for_package(records, name);
    if (!entry || !ticket.predecessor) TRY(require_free_place(phase, name, entry));
  }

  TRY(const auto recovery_files, reviewer_recovery_files_folder(ticket.candidate_id));
  ReviewerBaselines baselines;
  for (const auto& name : packages_at_stake(candidate, records)) {
    TRY(auto baseline, describe_reviewer_baseline(community, name, recovery_files / "baseline",
                                                  find_registry_entry_for_package(records, name)));
    baselines.push_back(std::move(baseline));
  }
  return baselines;
}

Result<ReviewerCandidateTestState> describe_new_run(const ReviewerPhase& phase,
                                                    const PrivateCandidatePackage& candidate) {
  const auto& ticket = phase.ticket;
  const auto& predecessor = ticket.predecessor;
  TRY(const auto archive, private_archive_path(ticket.candidate_id, ticket.sha256));
  TRY(const auto baselines, describe_baselines(phase, candidate));
  const auto primary =
      std::ranges::find(baselines, candidate.contract.root_folder, &ReviewerPackageBaseline::package_name);
  if (primary == baselines.end()) return fail("Reviewer primary package is absent from its bundle.");
  return ReviewerCandidateTestState{
      .native_run_id = ticket.native_run_id,
      .candidate_id = ticket.candidate_id,
      .artifact_id = ticket.artifact_id,
      .package_sha256 = ticket.sha256,
      .manifest_sha256 = ticket.manifest_sha256,
      .addon_id = ticket.addon.id,
      .addon_version_id = ticket.addon.version_id,
      .version = ticket.addon.version,
      .package_name = primary->package_name,
      .package_names = candidate.package_names,
      .target_simulator_id = phase.target.simulator_id,
      .target_token = phase.request.target_token,
      .target_path = utf8_text(phase.target.folder),
      .started_at = now_rfc3339(),
      .update_from_version_id = predecessor ? std::optional(predecessor->version_id) : std::nullopt,
      .update_from_sha256 = predecessor ? std::optional(predecessor->sha256) : std::nullopt,
      .baseline_package_present = primary->present,
      .baseline_snapshot_path = primary->snapshot_path,
      .baseline_registry_entry = primary->registry_entry,
      .baseline_packages = baselines,
      .baseline_inventory_sha256 = primary->inventory_sha256,
      .baseline_file_count = primary->file_count,
      .private_cache_path = utf8_text(archive)};
}

/// Writes the state, which keeps ordinary operations away from the packages. Until then, only their locks prevent an
/// update that the end of the test would undo.
Result<ReviewerCandidateTestState> begin_new_run(const ReviewerPhase& phase, const PrivateCandidatePackage& candidate) {
  TRY(const auto installers, lock_packages(phase, candidate));
  TRY(auto state, describe_new_run(phase, candidate));
  // After the download and all that took long: without a state, a refusal costs no archive.
  TRY(require_simulator_closed(state.target_simulator_id));
  TRY(record_reviewer_checkpoint(state, "baseline-capture-intent"));
  return state;
}

Result<ReviewerTestResult> capture_baseline_and_install_candidate(ReviewerPhase& phase) {
  prune_private_cache(std::chrono::hours(48));
  TRY(const auto candidate, fetch_private_candidate_package(phase));
  TRY(phase.hold, hold_community(phase.target.folder));
  TRY(auto state, begin_new_run(phase, candidate));
  TRY(note_community_mount_point(state));
  TRY(capture_reviewer_baselines(state, state.baseline_packages));
  TRY(record_reviewer_checkpoint(state, "baseline-captured"));

  TRY(require_simulator_closed(state.target_simulator_id));
  TRY(record_reviewer_checkpoint(state, "candidate-install-intent"));
  TRY(auto installed,
      install_reviewer_candidate_package(phase, candidate, "Reviewer bundle did not install its primary package."));
  TRY(remove_other_packages(phase, candidate, state.baseline_packages));
  note_installation(state, installed);
  TRY(record_reviewer_checkpoint(state, "candidate-installed"));
  TRY(record_reviewer_checkpoint(state, "candidate-register-intent"));
  TRY(register_candidate(state, std::move(installed.entries), "process-observation-intent"));
  return ReviewerTestResult{state.candidate_id,
                            installed_for_test,
                            "Le candidat exact est installe dans le dossier Community choisi. Lancez le simulateur "
                            "avant de finaliser le test.",
                            {installation_check_of(state)}};
}

Result<ReviewerTestResult> check_reviewer_repair_needed(const ReviewerPhase& phase,
                                                        const ReviewerCandidateTestState& state) {
  TRY(const auto resumed, compute_reviewer_resume_state(state, phase.target, phase.request.target_token));
  if (resumed.repair_needed)
    return fail(
        "Cette installation doit être réparée. Ouvrez le canal privé et choisissez « Réparer ». Aucun fichier n’a été "
        "modifié.");
  return ReviewerTestResult{resumed.candidate_id, resumed.status, resumed.message, resumed.lifecycle_checks};
}

}  // namespace

Result<ReviewerTestResult> prepare_reviewer_candidate(ReviewerPhase& phase) {
  TRY(select_target(phase));
  TRY(const auto running, find_running_simulator_process(phase.target.simulator_id));
  if (running) return fail("Close Microsoft Flight Simulator before preparing this reviewer candidate.");
  TRY(auto earlier, find_reviewer_state(phase.ticket.candidate_id));
  if (earlier) {
    TRY(check_reviewer_ticket_matches_candidate(*earlier, phase));
    if (is_candidate_registered(*earlier)) return check_reviewer_repair_needed(phase, *earlier);
    TRY(undo_reviewer_run(*earlier));
  }
  auto prepared = capture_baseline_and_install_candidate(phase);
  if (!prepared) return undo_failed_reviewer_run(phase.ticket.candidate_id, std::move(prepared).error());
  return prepared;
}

}  // namespace hub
