#include "reviewer/repair.hpp"

#include <algorithm>

#include "base/uuid.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/private_package.hpp"
#include "reviewer/restore.hpp"
#include "reviewer/resume.hpp"
#include "reviewer/simulator_evidence.hpp"
#include "reviewer/snapshots.hpp"

namespace hub {
namespace {

Result<ReviewerRepairRecovery> describe_installation(const ReviewerCandidateTestState& state,
                                                     const std::vector<NativeRegistryEntry>& records) {
  TRY(const auto recovery_files, reviewer_recovery_files_folder(state.candidate_id));
  const auto snapshots = recovery_files / ("repair-" + format_uuid(random_uuid()));
  ReviewerRepairRecovery recovery{.managed_file_inventory = state.managed_file_inventory,
                                  .installation_id = state.installation_id,
                                  .installation_ids = state.installation_ids,
                                  .started_at = state.started_at};
  for (const auto& name : candidate_package_names(state)) {
    TRY(auto baseline,
        describe_reviewer_baseline(state.target_path, name, snapshots, find_registry_entry_for_package(records, name)));
    recovery.packages.push_back(std::move(baseline));
  }
  return recovery;
}

Result<void> run_manual_reviewer_repair(ReviewerPhase& phase, ReviewerCandidateTestState& state) {
  TRY(const auto records, read_candidate_records(state));
  TRY(check_candidate_matches_local_state(state, records));
  TRY(const auto candidate, fetch_private_candidate_package(phase));
  if (candidate.contract.root_folder != state.package_name ||
      !std::ranges::is_permutation(candidate.package_names, candidate_package_names(state)))
    return fail("Reviewer package roots changed after installation.");
  TRY(require_simulator_closed(state.target_simulator_id));
  TRY(require_nothing_mounted_in_packages(state));
  TRY(phase.hold, hold_community(phase.target.folder));

  TRY(state.repair_recovery, describe_installation(state, records));
  TRY(record_reviewer_checkpoint(state, "manual-repair-snapshot-intent"));
  TRY(capture_reviewer_baselines(state, state.repair_recovery->packages));
  TRY(record_reviewer_checkpoint(state, "manual-repair-install-intent"));
  TRY(auto installed,
      install_reviewer_candidate_package(phase, candidate, "Reviewer repair omitted its primary package."));
  TRY(check_managed_files_before_finalization(state.target_path, installed.inventory));
  note_installation(state, installed);
  TRY(record_reviewer_checkpoint(state, "manual-repair-register-intent"));
  return register_candidate(state, std::move(installed.entries), "manual-repair-observation-intent");
}

/// Goes by the state's file, which the failure may have left one checkpoint behind.
std::unexpected<Failure> roll_back(const std::string& candidate_id, const Failure& failure) {
  auto state = read_compatible_reviewer_state(candidate_id);
  if (!state || !state->repair_recovery) return std::unexpected(failure);
  if (auto closed = require_simulator_closed(state->target_simulator_id); !closed)
    return std::unexpected(std::move(closed).error());
  if (const auto recovered = recover_interrupted_manual_repair(*state); !recovered)
    return fail("{} Repair recovery failed: {}", failure.message, recovered.error().message);
  return fail("{} L’installation et les fichiers personnels présents avant la réparation ont été restaurés.",
              failure.message);
}

}  // namespace

Result<ReviewerTestResult> repair_reviewer_candidate(ReviewerPhase& phase, ReviewerCandidateTestState state) {
  TRY(check_reviewer_ticket_matches_candidate(state, phase));
  if (!is_candidate_registered(state))
    return fail("Install this candidate before repairing it; a pending validation cannot be changed.");
  TRY(select_installed_target(phase, state));
  TRY(require_simulator_closed(state.target_simulator_id));
  if (const auto repaired = run_manual_reviewer_repair(phase, state); !repaired)
    return roll_back(state.candidate_id, repaired.error());
  return ReviewerTestResult{state.candidate_id,
                            installed_for_test,
                            "L’add-on a été réparé dans le dossier MSFS sélectionné.",
                            {installation_check_of(state), "repair"}};
}

}  // namespace hub
