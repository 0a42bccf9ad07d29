#include "reviewer/phase.hpp"

#include <algorithm>

#include "install/bundle_install.hpp"
#include "install/package_install.hpp"
#include "install/preflight.hpp"
#include "registry/registry_updates.hpp"
#include "reviewer/private_package.hpp"
#include "reviewer/simulator_evidence.hpp"
#include "reviewer/snapshots.hpp"

namespace hub {
namespace {

Result<std::vector<NativeRegistryEntry>> run_installer(const ReviewerPhase& phase,
                                                       const PrivateCandidateContract& contract) {
  const auto& ticket = phase.ticket;
  const InstallAddonRequest request{
      .operation_id = phase.reporter.operation_id(),
      .addon_id = ticket.addon.id,
      .name = ticket.addon.title,
      .version = ticket.addon.version,
      .author = contract.author,
      .package_name = contract.root_folder,
      .checksum = fmt::format("{}{}", checksum_prefix, ticket.sha256),
      .download_url = fmt::format("reviewer-candidate://{}/{}", ticket.candidate_id, ticket.artifact_id),
      .sha256 = ticket.sha256,
      .format_version = ticket.profile,
      .target_simulator_id = phase.target.simulator_id,
      .target_token = phase.request.target_token,
      .target_path = phase.target.folder};
  if (!is_bundle_profile(ticket.profile)) {
    TRY(auto installed, install_single_package(request, phase.reporter, contract.authorization));
    return std::vector{std::move(installed.entry)};
  }
  TRY(auto installed,
      install_bundle_packages(request, phase.target.logical_target, phase.reporter, contract.authorization));
  std::vector<NativeRegistryEntry> entries;
  for (auto& package : installed) entries.push_back(std::move(package.entry));
  return entries;
}

}  // namespace

Result<void> select_target(ReviewerPhase& phase) {
  TRY(phase.target, resolve_selected_community_folder(phase.request.target_token, phase.request.target_simulator_id));
  return {};
}

Result<void> select_installed_target(ReviewerPhase& phase, const ReviewerCandidateTestState& state) {
  TRY(select_target(phase));
  if (utf8_text(phase.target.folder) != state.target_path || phase.target.simulator_id != state.target_simulator_id)
    return fail("The selected Community target changed since installation.");
  return {};
}

Result<void> check_reviewer_ticket_matches_candidate(const ReviewerCandidateTestState& state,
                                                     const ReviewerPhase& phase) {
  const auto& ticket = phase.ticket;
  const bool same_predecessor = ticket.predecessor ? state.update_from_version_id == ticket.predecessor->version_id &&
                                                         state.update_from_sha256 == ticket.predecessor->sha256
                                                   : !state.update_from_version_id && !state.update_from_sha256;
  if (same_predecessor && ticket.candidate_id == state.candidate_id && ticket.native_run_id == state.native_run_id &&
      ticket.artifact_id == state.artifact_id && ticket.sha256 == state.package_sha256 &&
      ticket.manifest_sha256 == state.manifest_sha256 && ticket.addon.id == state.addon_id &&
      ticket.addon.version_id == state.addon_version_id && ticket.addon.version == state.version &&
      phase.request.target_simulator_id == state.target_simulator_id &&
      phase.request.target_token == state.target_token)
    return {};
  return fail("The reviewer ticket does not match the installed test candidate.");
}

Result<InstalledCandidate> install_reviewer_candidate_package(const ReviewerPhase& phase,
                                                              const PrivateCandidatePackage& candidate,
                                                              std::string_view without_primary) {
  InstalledCandidate installed;
  TRY(installed.entries, run_installer(phase, candidate.contract));
  const auto primary =
      std::ranges::find(installed.entries, candidate.contract.root_folder, &NativeRegistryEntry::package_name);
  if (primary == installed.entries.end()) return fail("{}", without_primary);
  installed.primary_installation_id = primary->installation_id;
  TRY(installed.inventory, build_reviewer_bundle_inventory(phase.target.folder, installed.entries));
  return installed;
}

void note_installation(ReviewerCandidateTestState& state, const InstalledCandidate& installed) {
  state.installation_id = installed.primary_installation_id;
  state.installation_ids.clear();
  for (const auto& entry : installed.entries) state.installation_ids.push_back(entry.installation_id);
  state.managed_file_inventory = installed.inventory;
}

Result<void> register_candidate(ReviewerCandidateTestState& state, std::vector<NativeRegistryEntry> entries,
                                std::string_view observation_checkpoint) {
  TRY(require_simulator_closed(state.target_simulator_id));
  TRY(replace_registry_records(state.target_path, std::move(entries)));
  state.started_at = now_rfc3339();
  TRY(record_reviewer_checkpoint(state, observation_checkpoint));
  TRY(reset_simulator_process_evidence(state));
  state.repair_recovery.reset();
  return record_reviewer_checkpoint(state, "candidate-registered");
}

}  // namespace hub
