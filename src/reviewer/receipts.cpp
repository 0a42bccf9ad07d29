#include "reviewer/receipts.hpp"

#include "base/settings.hpp"
#include "candidates/candidate_store.hpp"
#include "operations/managed_files.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/restore.hpp"
#include "reviewer/snapshots.hpp"
#include "reviewer_channel/receipts.hpp"

namespace hub {
namespace {

/// Of the managed files without the install manifests, which differ from one install to the next.
Result<std::string> digest_payload(const ReviewerCandidateTestState& state) {
  auto payload = state.managed_file_inventory;
  std::size_t manifests = 0;
  for (const auto& name : candidate_package_names(state))
    manifests += std::erase_if(payload, [path = fmt::format("{}/{}", name, install_manifest_name)](const auto& file) {
      return file.path == path;
    });
  if (manifests != candidate_package_names(state).size())
    return fail("Reviewer install marker is absent from the managed inventory.");
  TRY(const auto digest, digest_reviewer_inventory_entries(payload));
  return digest.sha256;
}

/// Ends the test when the receipt is acknowledged, and when it never will be.
Result<ReviewerTestResult> submit_and_conclude(const ReviewerCandidateTestState& state, std::string_view passed) {
  const auto acknowledged = submit_native_reviewer_receipt(state.candidate_id, state.pending_receipt);
  if (!acknowledged && acknowledged.error().code != reviewer_receipt_expired)
    return ReviewerTestResult{
        .candidate_id = state.candidate_id,
        .status = receipt_waits,
        .message = fmt::format("{} La validation de ce test attend encore son envoi.", acknowledged.error().message)};
  TRY(purge_reviewer_cache_and_recovery_files(state));
  if (!acknowledged)
    return fail(
        "The previous reviewer authorization expired after Community was safely restored. Start Prepare again to run a "
        "new simulator test.");
  ReviewerTestResult result{state.candidate_id, "passed", std::string(passed), {}, acknowledged->receipt_sha256};
  if (!acknowledged->approval_eligible) {
    result.status = "recorded-superseded";
    result.message = "La validation est scellée, mais un test plus récent doit être terminé avant approbation.";
  }
  if (const auto* checks = state.pending_receipt.find<Json::Array>("lifecycleChecks"))
    for (const auto& check : *checks)
      if (check.if_text()) result.lifecycle_checks.push_back(*check.if_text());
  return result;
}

}  // namespace

Result<Json> build_native_reviewer_receipt(const HubReviewerDownloadTicket& ticket,
                                           const ReviewerCandidateTestState& state,
                                           const ReviewerSimulatorProcessObservation& flight,
                                           const ManagedFileInventoryEntry& repaired) {
  TRY(const auto payload_sha256, digest_payload(state));
  const bool is_update = state.update_from_version_id.has_value();
  Json::Array checks{"install", "repair", "uninstall"};
  if (is_update) checks.insert(checks.begin() + 1, "update");
  const Json::Object process{{"processName", or_null(flight.process_name)},
                             {"startedAt", or_null(flight.started_at)},
                             {"stoppedAt", or_null(flight.stopped_at)},
                             {"observedAfterPrepare", true}};
  const Json::Object evidence{{"installManagedFileCount", std::uint64_t{state.managed_file_inventory.size()}},
                              {"installedPayloadInventorySha256", payload_sha256},
                              {"repairRestoredPath", repaired.path},
                              {"repairRestoredSha256", repaired.sha256},
                              {"uninstallMode", "remove-managed-files-only"},
                              {"unmanagedFilePreserved", true},
                              {"packageHttpRequests", std::uint64_t{1}},
                              {"updateFromVersionId", or_null(state.update_from_version_id)},
                              {"updateFromSha256", or_null(state.update_from_sha256)},
                              {"freshInstallAfterUpdate", is_update},
                              {"unmanagedInventorySha256", or_null(state.unmanaged_inventory_sha256)},
                              {"unmanagedFileCount", or_null(state.unmanaged_file_count)},
                              {"baselineRestored", true}};
  return sorted_by_key(Json::Object{{"schemaVersion", "hub-reviewer-native-receipt-2"},
                                    {"reviewTicketId", ticket.review_ticket_id},
                                    {"receiptNonce", ticket.receipt_nonce},
                                    {"nativeRunId", state.native_run_id},
                                    {"candidateId", ticket.candidate_id},
                                    {"submissionId", ticket.submission_id},
                                    {"revisionId", ticket.revision_id},
                                    {"addonId", ticket.addon.id},
                                    {"addonVersionId", ticket.addon.version_id},
                                    {"version", ticket.addon.version},
                                    {"artifactId", ticket.artifact_id},
                                    {"sha256", ticket.sha256},
                                    {"byteSize", ticket.byte_size},
                                    {"manifestArtifactId", ticket.manifest_artifact_id},
                                    {"manifestSha256", ticket.manifest_sha256},
                                    {"manifestByteSize", ticket.manifest_byte_size},
                                    {"profile", ticket.profile},
                                    {"hubVersion", settings::version},
                                    {"startedAt", state.started_at},
                                    {"completedAt", now_rfc3339()},
                                    {"simulatorId", state.target_simulator_id},
                                    {"targetToken", state.target_token},
                                    {"humanSimulatorTestConfirmed", true},
                                    {"simulatorProcessEvidence", process},
                                    {"lifecycleChecks", checks},
                                    {"evidence", evidence}});
}

Result<ReviewerTestResult> send_pending_receipt(const ReviewerCandidateTestState& state) {
  auto concluded =
      submit_and_conclude(state,
                          "Cette version exacte a été testée dans Community ; les preuves de réparation et de "
                          "désinstallation sont scellées dans Talvena.");
  // Sending again needs only the state, and may never happen: the candidate can leave the service's list first.
  if (!concluded || concluded->status == receipt_waits)
    ignore(remove_archive_and_recovery_files(state), "the purge tries again");
  return concluded;
}

Result<ReviewerTestResult> run_reviewer_lifecycle_checks(const std::string& candidate_id) {
  TRY(const auto lock, lock_reviewer_candidate(candidate_id));
  TRY(const auto state, read_compatible_reviewer_state(candidate_id));
  if (state.pending_receipt.is_null()) return fail("Pending reviewer receipt is unavailable.");
  return submit_and_conclude(state, "La validation terminée a été scellée dans Talvena.");
}

}  // namespace hub
