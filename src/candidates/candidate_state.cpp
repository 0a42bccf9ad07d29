#include "candidates/candidate_state.hpp"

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

ReviewerRecoveryClass classify_reviewer_checkpoint(std::string_view checkpoint) {
  using enum ReviewerRecoveryClass;
  if (checkpoint == "candidate-registered") return watch;
  if (checkpoint == "receipt-pending") return receipt_pending;
  if (checkpoint == "manual-uninstall-intent" || checkpoint == "manual-uninstalled") return manual_uninstall;
  if (checkpoint == "manual-repair-snapshot-intent" || checkpoint == "manual-repair-install-intent" ||
      checkpoint == "manual-repair-register-intent" || checkpoint == "manual-repair-observation-intent")
    return manual_repair;
  return restore;
}

}  // namespace hub
