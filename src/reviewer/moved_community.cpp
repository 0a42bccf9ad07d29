#include "reviewer/moved_community.hpp"

#include <algorithm>

#include "candidates/candidate_store.hpp"
#include "library/installed_addons.hpp"
#include "operations/managed_files.hpp"
#include "reviewer/baseline.hpp"
#include "reviewer/snapshots.hpp"
#include "simulators/target_selection.hpp"

namespace hub {
namespace {

using State = ReviewerCandidateTestState;

/// Each install has its own manifest, with its own installation id.
bool holds_candidate(const State& state, const fs::path& community) {
  return std::ranges::any_of(state.managed_file_inventory, [&](const ManagedFileInventoryEntry& file) {
    return file.path.ends_with(install_manifest_name) && check_managed_files_before_finalization(community, {file});
  });
}

/// Nothing while the simulator still has the candidate in the recorded folder. One that is left behind with other files
/// counts as the simulator's too.
std::optional<CommunityTarget> find_new_place(const State& state) {
  const auto kind = logical_target_for_folder(state.target_simulator_id, state.target_path);
  auto targets = detect_community_targets(/*prune_empty_defaults=*/true);
  if (!kind || !targets) return std::nullopt;
  std::erase_if(*targets, [&](const auto& target) { return !target.exists || target.logical_target != *kind; });
  const bool is_known = std::ranges::find(*targets, state.target_path, &CommunityTarget::path) != targets->end();
  if (is_known && holds_candidate(state, state.target_path)) return std::nullopt;
  const auto place =
      std::ranges::find_if(*targets, [&](const auto& target) { return holds_candidate(state, target.path); });
  return place == targets->end() ? std::nullopt : std::optional(*place);
}

void relocate(State& state, const CommunityTarget& target) {
  state.target_path = target.path;
  state.target_token = *target.target_token;
  const auto relocate_record = [&](std::optional<NativeRegistryEntry>& record) {
    if (!record) return;
    record->target_path = target.path;
    record->target_token = target.target_token;
  };
  relocate_record(state.baseline_registry_entry);
  for (auto& baseline : state.baseline_packages) relocate_record(baseline.registry_entry);
  if (state.repair_recovery)
    for (auto& package : state.repair_recovery->packages) relocate_record(package.registry_entry);
}

}  // namespace

Result<void> follow_moved_community(std::string_view candidate_id) {
  TRY(auto state, find_reviewer_state(candidate_id));
  if (!state || !require_sound_reviewer_state(*state)) return {};
  const auto place = find_new_place(*state);
  if (!place) return {};
  TRY(const auto lock, lock_reviewer_candidate(candidate_id));
  TRY(const auto current, find_reviewer_state(candidate_id));
  if (current != state) return {};  // a phase has ended meanwhile
  relocate(*state, *place);
  TRY(get_installed_addons());  // moves the registry's records
  TRY(note_community_mount_point(*state));
  return write_reviewer_state(*state);
}

}  // namespace hub
