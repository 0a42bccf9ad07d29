#include "reviewer/test_run.hpp"

#include "base/one_of.hpp"
#include "base/uuid.hpp"
#include "operations/activity_gate.hpp"
#include "platform/jobs.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/finalize.hpp"
#include "reviewer/moved_community.hpp"
#include "reviewer/prepare.hpp"
#include "reviewer/receipts.hpp"
#include "reviewer/repair.hpp"
#include "reviewer/restore.hpp"
#include "reviewer/simulator_evidence.hpp"
#include "reviewer/uninstall.hpp"
#include "reviewer_channel/tickets.hpp"

namespace hub {
namespace {

using State = ReviewerCandidateTestState;
using enum ReviewerRecoveryClass;

constexpr std::string_view abandoned = "Le test local a été abandonné et Community a été restauré.";

bool is_at(const std::optional<State>& state, ReviewerRecoveryClass recovery_class) {
  return state && classify_reviewer_checkpoint(state->checkpoint) == recovery_class;
}

Result<void> check_request(TestReviewerCandidateRequest& request) {
  if (!is_one_of(request.phase, {"prepare", "repair", "uninstall", "finalize"}))
    return fail("Reviewer candidate phase must be prepare, repair, uninstall or finalize.");
  if (!is_ascii_identifier(request.operation_id, "_-", 128)) return fail("Reviewer operation identity is invalid.");
  TRY(request.candidate_id, canonical_candidate_id(request.candidate_id));
  return {};
}

Result<std::string> resolve_reviewer_native_run_id(std::string_view phase, const std::optional<State>& state) {
  if (!state && phase != "prepare") return fail("Install this candidate in Community before running its checks.");
  const auto id = state ? parse_uuid(state->native_run_id) : random_uuid();
  if (!id) return fail("{}", unusable_candidate_state);
  return format_uuid(*id);
}

/// When the authorisation is gone for good, a run that was cut short is undone; an installed candidate stays.
Result<ReviewerTestResult> answer_ticket_failure(const Failure& failure, const std::optional<State>& state) {
  if (failure.code.empty() || !state) return std::unexpected(failure);
  if (is_at(state, restore)) {
    TRY(recover_reviewer_test(state->candidate_id));
    return ReviewerTestResult{
        state->candidate_id, "abandoned",
        fmt::format("Le test local a été abandonné et Community a été restauré : {}", failure.message)};
  }
  if (failure.code == "REVIEW_TICKET_EXPIRED")
    return fail(
        "Cette session de test a expiré. L’installation est inchangée. Abandonnez et restaurez l’état précédent, puis "
        "relancez l’installation.");
  return fail(
      "L’autorisation privée n’est plus disponible. L’installation n’a pas été modifiée. Vous pouvez la désinstaller, "
      "puis la réinstaller lorsqu’elle sera de nouveau disponible.");
}

Result<ReviewerTestResult> run_phase(const TestReviewerCandidateRequest& request,
                                     const HubReviewerDownloadTicket& ticket, const Application& application) {
  TRY(const auto lock, lock_reviewer_candidate(request.candidate_id));
  std::optional<State> state;
  if (request.phase != "prepare") {
    TRY(state, read_compatible_reviewer_state(request.candidate_id));
  }
  InstallProgressReporter reporter(&application, request.operation_id, ticket.addon.id,
                                   request.phase == "repair" ? state->package_name : "private-review-candidate");
  ReviewerPhase phase{request, ticket, reporter};
  if (request.phase == "prepare") return prepare_reviewer_candidate(phase);
  if (request.phase == "repair") return repair_reviewer_candidate(phase, *std::move(state));
  const auto finalized = finalize_reviewer_candidate(phase, *state);
  if (finalized) return send_pending_receipt(*state);
  if (finalized.error().code != reviewer_test_ended) return std::unexpected(finalized.error());
  ReviewerTestResult ended{request.candidate_id, "abandoned", std::string(abandoned)};
  if (!reporter.stop_token().stop_requested()) ended.failure = finalized.error().message;
  return ended;
}

Result<ReviewerTestResult> drive_test(const TestReviewerCandidateRequest& request, const Application& application) {
  const auto& id = request.candidate_id;
  TRY(follow_moved_community(id));
  if (request.phase == "uninstall") return uninstall_reviewer_candidate(request);
  TRY(auto state, find_reviewer_state(id));
  if (is_at(state, manual_repair)) {
    TRY(recover_reviewer_test(id));
    TRY(state, find_reviewer_state(id));
  }
  if (is_at(state, restore) && request.phase != "prepare") {
    TRY(recover_reviewer_test(id));
    return fail("The previous reviewer run was recovered. Prepare the candidate again before finalizing.");
  }
  if (is_at(state, manual_uninstall)) return uninstall_reviewer_candidate(request);
  if (state && !state->pending_receipt.is_null()) {
    if (request.phase == "finalize") return run_reviewer_lifecycle_checks(id);
    return fail("La validation précédente attend sa confirmation. Finalisez-la avant de modifier cette installation.");
  }
  TRY(const auto run_id, resolve_reviewer_native_run_id(request.phase, state));
  if (request.phase == "finalize" && !request.human_simulator_test_confirmed)
    return fail("Confirm the simulator test before finalizing this candidate.");
  const auto ticket = request_reviewer_download_ticket(id, run_id);
  return ticket ? run_phase(request, *ticket, application) : answer_ticket_failure(ticket.error(), state);
}

/// Recovers a test that was interrupted, if need be as soon as its simulator has closed, and watches for the flight of
/// one that goes on.
void resume_test(const std::string& id) {
  const auto state = find_reviewer_state(id).value_or(std::nullopt);
  // The lock only where there is work: it would refuse a command that the reviewer sends at once.
  if (!state || is_at(state, receipt_pending)) return;
  // Asked before the recovery too: the simulator may close just after the recovery was refused because of it.
  const bool was_running = !require_simulator_closed(state->target_simulator_id);
  if (is_at(state, watch) || recover_reviewer_test(id))
    return ignore(start_simulator_process_watcher(id), "the next command starts it");
  if (!was_running && require_simulator_closed(state->target_simulator_id)) return;
  const auto wait_and_resume = [id, simulator_id = state->target_simulator_id] {
    wait_for_simulator_to_close(simulator_id);
    if (const auto activity = OperationActivity::begin()) resume_test(id);
  };
  ignore(start_detached(wait_and_resume), "the next command or start recovers it");
}

}  // namespace

Result<ReviewerTestResult> test_reviewer_candidate(TestReviewerCandidateRequest request,
                                                   const Application& application) {
  TRY(check_request(request));
  auto result = drive_test(request, application);
  forget_cancelled_operation(request.operation_id);
  // After a failure too: a repair that was rolled back waits for a flight again. Without evidence it ends at once.
  const auto watching = start_simulator_process_watcher(request.candidate_id);
  if (result && result->status == installed_for_test) TRY(watching);
  if (!result && !require_simulator_closed(request.target_simulator_id)) resume_test(request.candidate_id);
  return result;
}

Result<ReviewerTestResult> abandon_reviewer_candidate(const AbandonReviewerCandidateRequest& request) {
  TRY(const auto id, canonical_candidate_id(request.candidate_id));
  TRY(follow_moved_community(id));
  TRY(const auto lock, lock_reviewer_candidate(id));
  TRY(auto state, find_reviewer_state(id));
  if (!state) return ReviewerTestResult{id, "not-active", "Aucun test local n’était actif pour cette version."};
  // Community was restored before the receipt was written.
  const bool has_only_records = !state->pending_receipt.is_null() && request.discards_receipt;
  TRY(has_only_records ? purge_reviewer_cache_and_recovery_files(*state) : undo_reviewer_run(*state));
  return ReviewerTestResult{.candidate_id = id,
                            .status = "abandoned",
                            .message = has_only_records
                                           ? "La validation de ce test a été abandonnée. Community n’a pas été modifié."
                                           : std::string(abandoned)};
}

Result<void> recover_reviewer_test(const std::string& candidate_id) {
  TRY(const auto lock, lock_reviewer_candidate(candidate_id));
  TRY(auto state, find_reviewer_state(candidate_id));
  if (is_at(state, manual_uninstall)) return run_manual_reviewer_uninstall(*state);
  if (is_at(state, manual_repair)) return recover_interrupted_manual_repair(*state);
  if (is_at(state, restore)) return undo_reviewer_run(*state);
  return {};
}

void recover_reviewer_state_at_startup() {
  const auto activity = OperationActivity::begin();
  const auto folder = reviewer_state_folder();
  if (!activity || !folder) return;
  for (const auto& entry : list_folder(*folder).value_or(std::vector<FolderEntry>())) {
    const fs::path name = entry.name;
    const auto id = name.stem().string();
    if (name.extension() != ".json" || !is_canonical_uuid_text(id)) continue;
    ignore(follow_moved_community(id), "the next command tries again");
    resume_test(id);
  }
}

}  // namespace hub
