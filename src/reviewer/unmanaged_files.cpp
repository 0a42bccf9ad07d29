#include "reviewer/unmanaged_files.hpp"

#include <algorithm>

#include "candidates/candidate_store.hpp"
#include "operations/community_hold.hpp"
#include "operations/quarantine_folder.hpp"

namespace hub {
namespace {

constexpr std::string_view marker_name = "talvena-review-unmanaged.marker";

Result<fs::path> reviewer_quarantine_folder(const fs::path& parent, const std::string& candidate_id) {
  TRY(const auto id, canonical_candidate_id(candidate_id));
  return parent / reviewer_quarantine_name / id;
}

}  // namespace

Result<void> stage_unmanaged_marker(const fs::path& package_folder) {
  constexpr std::string_view unable = "Unable to stage the uninstall preservation check: ";
  TRY(auto marker, FileWriter::open(package_folder / marker_name, Opening::replace).or_say(unable));
  TRY(marker.write("reviewer-unmanaged-preservation-check\n").or_say(unable));
  return marker.close().or_say(unable);
}

Result<void> take_back_unmanaged_marker(const fs::path& package_folder) {
  if (!is_present(package_folder / marker_name)) return fail("Native uninstall removed an unmanaged reviewer file.");
  TRY(remove_file(package_folder / marker_name).or_say("Unable to clear reviewer marker: "));
  return clear_empty_reviewer_package_folder(package_folder);
}

Result<void> clear_empty_reviewer_package_folder(const fs::path& folder) {
  if (!is_present(folder)) return {};
  TRY(const auto entries, list_folder(folder).or_say("Unable to inspect reviewer package folder: "));
  if (!entries.empty()) return {};
  return remove_empty_folder(folder).or_say("Unable to clear empty reviewer package folder: ");
}

bool bundle_package_folder_present(const fs::path& community, const std::vector<std::string>& package_names) {
  return std::ranges::any_of(package_names, [&](const auto& name) { return is_present(community / name); });
}

Result<std::vector<fs::path>> quarantine_bundle_package_folders(const ReviewerCandidateTestState& state,
                                                                const std::vector<std::string>& package_names) {
  const fs::path community = state.target_path;
  TRY(clear_reviewer_quarantine(state, {}).or_say("Unable to clear the previous reviewer quarantine: "));
  std::vector<fs::path> moved;
  for (const auto& name : package_names) {
    if (!is_present(community / name)) continue;
    const auto move_below = [&](const fs::path& parent) -> Result<fs::path> {
      TRY(const auto quarantine, reviewer_quarantine_folder(parent, state.candidate_id));
      TRY(create_folders(quarantine).or_say("Unable to create reviewer quarantine: "));
      TRY(move_no_replace(community / name, quarantine / name)
              .or_say(fmt::format("Unable to quarantine unmanaged reviewer files for {}: ", name)));
      return quarantine / name;
    };
    TRY(auto place, try_quarantine_parents(community, move_below));
    moved.push_back(std::move(place));
  }
  return moved;
}

Result<void> return_quarantined_bundle_package_folders(const fs::path& community, const std::vector<fs::path>& moved) {
  for (const auto& place : moved)
    TRY(move_no_replace(place, community / place.filename())
            .or_say(fmt::format("Unable to restore quarantined unmanaged files for {}: ", place.filename().native())));
  if (moved.empty()) return {};
  return remove_empty_folder(moved.front().parent_path()).or_say("Unable to clear the reviewer quarantine root: ");
}

Result<void> discard_tested_folder(const ReviewerCandidateTestState& state, const fs::path& folder,
                                   const fs::path& snapshot) {
  TRY(const auto found, inspect_if_present(folder));
  if (found && found->kind == EntryKind::folder) TRY(remove_file_if_present(folder / marker_name));
  return discard_leftover(state.target_path, {folder, snapshot, /*may_hold_cut_copies=*/true});
}

Result<void> clear_reviewer_quarantine(const ReviewerCandidateTestState& state,
                                       std::span<const ReviewerPackageBaseline> baselines) {
  const fs::path community = state.target_path;
  for (const auto& parent : {community.parent_path(), community}) {
    TRY(const auto quarantine, reviewer_quarantine_folder(parent, state.candidate_id));
    for (const auto& entry : list_folder(quarantine).value_or(std::vector<FolderEntry>())) {
      const auto baseline = std::ranges::find(baselines, entry.name, &ReviewerPackageBaseline::package_name);
      const auto snapshot = baseline == baselines.end() ? fs::path() : fs::path(baseline->snapshot_path);
      TRY(discard_tested_folder(state, quarantine / entry.name, snapshot));
    }
    TRY(clear_empty_reviewer_package_folder(quarantine));
    TRY(clear_empty_reviewer_package_folder(quarantine.parent_path()));
  }
  return {};
}

}  // namespace hub
