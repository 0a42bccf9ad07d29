#include "reviewer/restore.hpp"

#include <algorithm>

#include "base/one_of.hpp"
#include "candidates/candidate_store.hpp"
#include "candidates/private_cache.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/simulator_evidence.hpp"

namespace hub {
namespace {

/// At these checkpoints nothing was installed yet, or all is back, and the snapshots may be incomplete.
bool is_community_as_before(std::string_view checkpoint) {
  return is_one_of(checkpoint, {"baseline-capture-intent", "baseline-captured", "baseline-restored"});
}

Result<void> leave_community_as_before(ReviewerCandidateTestState& state) {
  if (!state.pending_receipt.is_null())
    return fail("Une validation terminée attend encore son envoi ; relancez « Finaliser » avant de l’abandonner.");
  if (is_community_as_before(state.checkpoint)) return {};
  TRY(restore_reviewer_baseline(state));
  ignore(record_reviewer_checkpoint(state, "baseline-restored"), "on a full disk only the purge makes room");
  return {};
}

}  // namespace

Result<void> restore_reviewer_baseline(ReviewerCandidateTestState& state) {
  TRY(require_simulator_closed(state.target_simulator_id));
  TRY(const auto installers, settle_installers(state, "reviewer-restore"));
  const auto baselines = candidate_baselines(state);
  TRY(const auto planned, plan_reviewer_restore(state.target_path, baselines));
  // Any checkpoint of this class makes the next start finish the restore.
  if (classify_reviewer_checkpoint(state.checkpoint) != ReviewerRecoveryClass::restore) {
    state.repair_recovery.reset();
    TRY(record_reviewer_checkpoint(state, "baseline-restore-intent"));
  }
  return recover_reviewer_community_target(state, baselines, planned);
}

Result<void> undo_reviewer_run(ReviewerCandidateTestState& state) {
  TRY(leave_community_as_before(state));
  return purge_reviewer_cache_and_recovery_files(state);
}

std::unexpected<Failure> undo_failed_reviewer_run(const std::string& candidate_id, Failure failure) {
  auto state = read_compatible_reviewer_state(candidate_id);
  if (!state || is_candidate_registered(*state)) return std::unexpected(std::move(failure));
  if (const auto restored = leave_community_as_before(*state); !restored)
    return fail("{} Reviewer baseline recovery also failed: {}", failure.message, restored.error().message);
  ignore(purge_reviewer_cache_and_recovery_files(*state), "the next start tries again");
  failure.code = reviewer_test_ended;
  return std::unexpected(std::move(failure));
}

Result<void> recover_interrupted_manual_repair(ReviewerCandidateTestState& state) {
  const auto is_primary = [&](const auto& package) { return package.package_name == state.package_name; };
  if (!state.repair_recovery || std::ranges::none_of(state.repair_recovery->packages, is_primary))
    return fail("{}", unusable_candidate_state);
  TRY(require_simulator_closed(state.target_simulator_id));
  if (state.checkpoint != "manual-repair-snapshot-intent") {
    const auto& packages = state.repair_recovery->packages;
    TRY(const auto installers, settle_installers(state, "reviewer-repair-recovery"));
    TRY(const auto planned, plan_reviewer_restore(state.target_path, packages));
    TRY(recover_reviewer_community_target(state, packages, planned));
  }
  auto before = *std::exchange(state.repair_recovery, std::nullopt);
  state.managed_file_inventory = std::move(before.managed_file_inventory);
  state.installation_id = std::move(before.installation_id);
  state.installation_ids = std::move(before.installation_ids);
  state.started_at = std::move(before.started_at);
  TRY(reset_simulator_process_evidence(state));  // if the repair had already replaced it
  return record_reviewer_checkpoint(state, "candidate-registered");
}

Result<void> remove_archive_and_recovery_files(const ReviewerCandidateTestState& state) {
  constexpr std::string_view unable = "Unable to clear reviewer recovery files: ";
  TRY(remove_private_downloads(state.candidate_id));
  TRY(const auto recovery_files, reviewer_recovery_files_folder(state.candidate_id));
  TRY(remove_simulator_process_evidence(state.candidate_id).or_say(unable));
  return remove_tree(recovery_files).or_say(unable);
}

Result<void> purge_reviewer_cache_and_recovery_files(const ReviewerCandidateTestState& state) {
  TRY(remove_archive_and_recovery_files(state));
  return clear_reviewer_state(state.candidate_id);
}

}  // namespace hub
