#include "reviewer/uninstall.hpp"

#include <algorithm>

#include "base/limits.hpp"
#include "base/one_of.hpp"
#include "base/path_rules.hpp"
#include "candidates/candidate_store.hpp"
#include "install/bundle_uninstall.hpp"
#include "install/package_uninstall.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "packages/documentation.hpp"
#include "registry/registry_updates.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/restore.hpp"
#include "reviewer/resume.hpp"
#include "reviewer/simulator_evidence.hpp"

namespace hub {
namespace {

Result<bool> candidate_managed_files_absent(const ReviewerCandidateTestState& state) {
  for (const auto& file : state.managed_file_inventory) {
    const auto status = inspect_if_present(join_relative_slash_path(state.target_path, file.path));
    if (!status) return protected_state_mismatch();
    if (*status) return false;
  }
  return true;
}

Result<bool> is_installed_as_bundle(const ReviewerCandidateTestState& state) {
  TRY(const auto manifest,
      read_bounded_json_file(fs::path(state.target_path) / state.package_name / install_manifest_name,
                             limits::install_manifest, "Private installation ownership marker"));
  const auto* const names = manifest.find<Json::Array>("bundlePackageNames");
  return names && !names->empty() && std::ranges::all_of(*names, [](const Json& name) { return name.if_text(); });
}

Result<void> remove_managed_files(ReviewerCandidateTestState& state) {
  TRY(check_managed_inventory_form(state));
  TRY(const bool absent, candidate_managed_files_absent(state));
  if (absent) return {};
  TRY(const auto records, read_candidate_records(state));
  TRY(check_candidate_matches_local_state(state, records));
  TRY(const bool is_bundle, is_installed_as_bundle(state));
  TRY(record_reviewer_checkpoint(state, "manual-uninstall-intent"));
  TRY(require_simulator_closed(state.target_simulator_id));
  const auto uninstall = is_bundle ? uninstall_bundle_package : uninstall_package;
  TRY(uninstall(state.target_path, state.package_name, state.installation_id));
  TRY(const bool removed, candidate_managed_files_absent(state));
  if (!removed) return fail("The private add-on still has managed files after uninstall.");
  return {};
}

/// Those that no uninstaller removed: it was interrupted, or the files had been deleted by hand.
Result<void> remove_remaining_records(const ReviewerCandidateTestState& state) {
  const auto ids = candidate_installation_ids(state);
  TRY(const auto records, read_candidate_records(state));
  for (const auto& entry : records)
    if (entry.addon_id != state.addon_id || !is_one_of(entry.installation_id, ids)) return protected_state_mismatch();
  if (records.empty()) return {};
  TRY(replace_registry_records(state.target_path, {}, candidate_package_names(state)));
  ignore(remove_unreferenced_documentation(), "what stays is removed another time");
  return {};
}

}  // namespace

Result<ReviewerTestResult> uninstall_reviewer_candidate(const TestReviewerCandidateRequest& request) {
  TRY(const auto lock, lock_reviewer_candidate(request.candidate_id));
  TRY(auto state, read_compatible_reviewer_state(request.candidate_id));
  TRY(const auto target, resolve_selected_community_folder(request.target_token, request.target_simulator_id));
  if (!is_installed_in(state, target, request.target_token)) return protected_state_mismatch();
  TRY(run_manual_reviewer_uninstall(state));
  return ReviewerTestResult{state.candidate_id,
                            "uninstalled",
                            "L’add-on a été désinstallé. Vos fichiers ajoutés personnellement ont été conservés.",
                            {"uninstall"}};
}

Result<void> run_manual_reviewer_uninstall(ReviewerCandidateTestState& state) {
  const bool resumes = classify_reviewer_checkpoint(state.checkpoint) == ReviewerRecoveryClass::manual_uninstall;
  if (!state.pending_receipt.is_null() || !(resumes || is_candidate_registered(state)))
    return fail("A pending validation or recovery must be completed before uninstalling this candidate.");
  TRY(require_simulator_closed(state.target_simulator_id));
  TRY(require_sound_reviewer_state(state));
  TRY(require_community_mounted(state));
  TRY(require_nothing_mounted_in_packages(state));
  if (!is_present(state.target_path)) return protected_state_mismatch();
  TRY(require_real_directory(state.target_path, "Community target"));
  TRY(const auto hold, hold_community(state.target_path));
  if (resumes) TRY(settle_installers(state, "reviewer-uninstall-recovery"));
  TRY(remove_managed_files(state));
  TRY(remove_remaining_records(state));
  TRY(record_reviewer_checkpoint(state, "manual-uninstalled"));
  return purge_reviewer_cache_and_recovery_files(state);
}

}  // namespace hub
