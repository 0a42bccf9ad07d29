#include "candidates/candidate_state.hpp"

#include <set>

#include "base/one_of.hpp"
#include "base/text.hpp"
#include "base/uuid.hpp"
#include "simulators/community_targets.hpp"

namespace hub {

std::vector<std::string> candidate_package_names(const ReviewerCandidateTestState& state) {
  return state.package_names.empty() ? std::vector{state.package_name} : state.package_names;
}

std::vector<std::string> candidate_installation_ids(const ReviewerCandidateTestState& state) {
  return state.installation_ids.empty() ? std::vector{state.installation_id} : state.installation_ids;
}

std::vector<ReviewerPackageBaseline> candidate_baselines(const ReviewerCandidateTestState& state) {
  if (!state.baseline_packages.empty()) return state.baseline_packages;
  return {{state.package_name, state.baseline_package_present, state.baseline_snapshot_path,
           state.baseline_inventory_sha256, state.baseline_file_count, state.baseline_registry_entry}};
}

std::vector<std::string> held_package_names(const ReviewerCandidateTestState& state) {
  const auto own = candidate_package_names(state);
  std::set<std::string> names(own.begin(), own.end());
  names.insert(state.package_name);
  for (const auto& baseline : state.baseline_packages) names.insert(baseline.package_name);
  return {names.begin(), names.end()};
}

bool is_consistent_reviewer_state(const ReviewerCandidateTestState& state) {
  return fs::path(state.target_path).is_absolute() && parse_uuid(state.native_run_id) && parse_uuid(state.addon_id) &&
         parse_uuid(state.addon_version_id) &&
         state.target_token == compute_community_target_token(state.target_simulator_id, state.target_path);
}

bool is_candidate_registered(const ReviewerCandidateTestState& state) {
  return classify_reviewer_checkpoint(state.checkpoint) == ReviewerRecoveryClass::watch &&
         state.pending_receipt.is_null();
}

ReviewerRecoveryClass classify_reviewer_checkpoint(std::string_view checkpoint) {
  using enum ReviewerRecoveryClass;
  if (checkpoint == "candidate-registered") return watch;
  if (checkpoint == "receipt-pending") return receipt_pending;
  if (is_one_of(checkpoint, {"manual-uninstall-intent", "manual-uninstalled"})) return manual_uninstall;
  if (is_one_of(checkpoint, {"manual-repair-snapshot-intent", "manual-repair-install-intent",
                             "manual-repair-register-intent", "manual-repair-observation-intent"}))
    return manual_repair;
  return restore;
}

}  // namespace hub
