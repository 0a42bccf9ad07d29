#include "reviewer/resume.hpp"

#include <algorithm>
#include <atomic>
#include <set>

#include "base/digest.hpp"
#include "base/one_of.hpp"
#include "base/path_rules.hpp"
#include "base/uuid.hpp"
#include "candidates/candidate_store.hpp"
#include "install/preflight.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "platform/jobs.hpp"
#include "registry/registry_updates.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/moved_community.hpp"
#include "reviewer/simulator_evidence.hpp"
#include "reviewer/snapshots.hpp"

namespace hub {
namespace {

using State = ReviewerCandidateTestState;

bool is_requested(const State& state, const GetReviewerCandidateResumeStateRequest& request) {
  return state.artifact_id == request.artifact_id && state.package_sha256 == request.package_sha256 &&
         state.manifest_sha256 == request.manifest_sha256 && state.addon_id == request.addon_id &&
         state.addon_version_id == request.addon_version_id && state.version == request.version &&
         state.update_from_version_id == request.predecessor_version_id &&
         state.update_from_sha256 == request.predecessor_sha256;
}

bool is_well_formed(const State& state) {
  const auto names = candidate_package_names(state), ids = candidate_installation_ids(state);
  const auto is_uuid = [](const std::string& text) { return parse_uuid(text).has_value(); };
  const auto &from_id = state.update_from_version_id, &from_sha256 = state.update_from_sha256;
  return is_consistent_reviewer_state(state) && is_uuid(state.artifact_id) &&
         normalize_sha256_value(state.package_sha256) && normalize_sha256_value(state.manifest_sha256) &&
         parse_rfc3339(state.started_at) &&
         (from_id ? from_sha256 && is_uuid(*from_id) && normalize_sha256_value(*from_sha256) : !from_sha256) &&
         validate_bundle_registry_package_names(names) && ids.size() == names.size() &&
         is_one_of(state.installation_id, ids) && std::ranges::all_of(ids, is_uuid);
}

Result<void> check_install_manifest(const State& state, const std::string& package_name) {
  const fs::path community = state.target_path;
  TRY(resolve_community_subdirectory(community, community / package_name));
  const auto path = fmt::format("{}/{}", package_name, install_manifest_name);
  const auto recorded = std::ranges::find(state.managed_file_inventory, path, &ManagedFileInventoryEntry::path);
  const auto status = inspect(community / path);
  if (!status || status->kind != EntryKind::file || recorded == state.managed_file_inventory.end())
    return protected_state_mismatch();
  TRY(const auto found, hash_file_with_size(community / path));
  if (!is_as_recorded(found, *recorded)) return protected_state_mismatch();
  return {};
}

bool is_record_of(const State& state, const NativeRegistryEntry& entry) {
  return entry.addon_id == state.addon_id && entry.version == state.version &&
         entry.source_checksum == fmt::format("{}{}", checksum_prefix, state.package_sha256) &&
         entry.target_token == state.target_token && entry.creator_addon_version_id == state.addon_version_id &&
         is_one_of(entry.installation_id, candidate_installation_ids(state));
}

Result<bool> do_records_need_repair(const State& state, const std::vector<NativeRegistryEntry>& records) {
  std::set<std::string> seen;
  bool needed = false;
  for (const auto& entry : records) {
    const bool damaged = is_one_of(entry.integrity_state, {"repair", "incomplete", "unavailable"});
    if (!seen.insert(entry.installation_id).second || entry.simulator_id != state.target_simulator_id ||
        entry.managed_file_inventory.empty() || !(damaged || is_one_of(entry.integrity_state, {"current", "unknown"})))
      return protected_state_mismatch();
    needed |= damaged;
  }
  return needed;
}

Result<bool> scan_reviewer_managed_files_for_repair(const State& state) {
  const fs::path community = state.target_path;
  std::atomic<bool> needed = false;
  const auto scan = [&](std::size_t i) -> Result<void> {
    const auto& recorded = state.managed_file_inventory[i];
    const auto file = join_relative_slash_path(community, recorded.path);
    const auto status = inspect_if_present(file);
    if (!status || (*status && (*status)->kind != EntryKind::file)) return protected_state_mismatch();
    if (*status) {
      TRY(resolve_community_subdirectory(community, file.parent_path()));
      const auto found = hash_file_with_size(file);
      if (!found) return protected_state_mismatch();
      if (is_as_recorded(*found, recorded)) return {};
    }
    needed = true;
    return {};
  };
  TRY(on_all_cores(state.managed_file_inventory.size(), scan));
  return needed.load();
}

Result<void> require_recoverable(const State& state) {
  TRY(require_simulator_closed(state.target_simulator_id));
  return require_community_mounted(state);
}

/// Of a test that has ended but for its receipt, or was interrupted. The message names what prevents its recovery.
ReviewerResumeState describe_wait(const State& state) {
  const bool has_receipt = !state.pending_receipt.is_null();
  ReviewerResumeState waiting{.candidate_id = state.candidate_id,
                              .target_simulator_id = state.target_simulator_id,
                              .status = has_receipt ? receipt_waits : recovery_waits};
  if (has_receipt) return waiting;
  if (const auto possible = require_recoverable(state); !possible) waiting.message = possible.error().message;
  return waiting;
}

}  // namespace

std::unexpected<Failure> protected_state_mismatch() {
  return fail(
      "The installed reviewer candidate no longer matches its protected local state. Community was not changed. Use "
      "the explicit abandon/recovery action before continuing.");
}

std::string installation_check_of(const State& state) { return state.update_from_version_id ? "update" : "install"; }

bool is_installed_in(const State& state, const SelectedCommunityFolder& target, std::string_view target_token) {
  return utf8_text(target.folder) == state.target_path && target.simulator_id == state.target_simulator_id &&
         target_token == state.target_token;
}

Result<void> check_managed_inventory_form(const State& state) {
  const auto names = candidate_package_names(state);
  std::set<std::string> seen;
  const auto is_sound = [&](const ManagedFileInventoryEntry& file) {
    const auto slash = file.path.find('/');
    return slash != std::string::npos && is_normalized_path(file.path) &&
           is_one_of(file.path.substr(0, slash), names) && seen.insert(to_lower(file.path)).second &&
           normalize_sha256_value(file.sha256);
  };
  if (state.managed_file_inventory.empty() || !std::ranges::all_of(state.managed_file_inventory, is_sound))
    return protected_state_mismatch();
  return {};
}

Result<std::vector<NativeRegistryEntry>> read_candidate_records(const State& state) {
  return capture_bundle_registry_baseline(candidate_package_names(state), state.target_path);
}

Result<void> check_candidate_matches_local_state(const State& state, const std::vector<NativeRegistryEntry>& records) {
  for (const auto& name : candidate_package_names(state)) {
    TRY(check_install_manifest(state, name));
    const auto* const entry = find_registry_entry_for_package(records, name);
    if (!entry || !is_record_of(state, *entry)) return protected_state_mismatch();
  }
  return {};
}

Result<ReviewerResumeState> compute_reviewer_resume_state(const State& state, const SelectedCommunityFolder& target,
                                                          std::string_view target_token) {
  if (!is_candidate_registered(state) || !is_installed_in(state, target, target_token) || !is_well_formed(state))
    return protected_state_mismatch();
  TRY(check_managed_inventory_form(state));
  TRY(const auto records, read_candidate_records(state));
  if (!check_candidate_matches_local_state(state, records)) return protected_state_mismatch();
  TRY(const bool marked, do_records_need_repair(state, records));
  TRY(const bool damaged, scan_reviewer_managed_files_for_repair(state));
  const bool repair_needed = marked || damaged;
  return ReviewerResumeState{.candidate_id = state.candidate_id,
                             .target_simulator_id = state.target_simulator_id,
                             .message = repair_needed
                                            ? "L’installation a été retrouvée. Certains fichiers doivent être réparés."
                                            : "L’installation a été retrouvée dans le dossier MSFS sélectionné.",
                             .lifecycle_checks = {installation_check_of(state)},
                             .repair_needed = repair_needed};
}

Result<std::optional<ReviewerResumeState>> get_reviewer_candidate_resume_state(
    const GetReviewerCandidateResumeStateRequest& request) {
  TRY(follow_moved_community(request.candidate_id));
  TRY(const auto state, find_reviewer_state(request.candidate_id));
  if (!state) return std::nullopt;
  if (!is_candidate_registered(*state)) return describe_wait(*state);
  if (is_consistent_reviewer_state(*state) && state->target_token != request.target_token) return std::nullopt;
  TRY(require_community_mounted(*state));
  TRY(const auto target, resolve_selected_community_folder(request.target_token, request.target_simulator_id));
  if (!is_requested(*state, request)) return protected_state_mismatch();
  TRY(auto resumed, compute_reviewer_resume_state(*state, target, request.target_token));
  return resumed;
}

}  // namespace hub
