#include "reviewer/unmanaged_files.hpp"

#include <algorithm>

#include "candidates/candidate_store.hpp"
#include "install/package_folders.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_journal.hpp"
#include "operations/quarantine_folder.hpp"
#include "registry/install_manifest.hpp"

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

Result<std::vector<fs::path>> quarantine_bundle_package_folders(ReviewerCandidateTestState& state,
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

Result<void> discard_tested_folder(ReviewerCandidateTestState& state, const fs::path& folder,
                                   const ReviewerPackageBaseline& baseline) {
  const fs::path community = state.target_path;
  TRY(const auto found, inspect_if_present(folder));  // a link that the user has put there is moved, not followed
  if (!found) return {};
  auto managed = read_managed_file_manifest(folder, baseline.package_name).value_or(std::vector<std::string>());
  managed.emplace_back(marker_name);
  if (!holds_only_own_work(folder, managed, baseline.snapshot_path)) {
    TRY(const auto place, move_folder_to_quarantine(community, folder));
    if (!state.quarantine_paths) state.quarantine_paths.emplace();
    state.quarantine_paths->push_back(utf8_text(place));
    return {};
  }
  // Renamed to a staging folder first: half deleted, its files could no longer be told from the user's.
  TRY(const auto aside, reserve_folder_name(community, installing_prefix, baseline.package_name));
  TRY(move_no_replace(folder, community / aside));
  return remove_tree(community / aside);
}

Result<void> clear_reviewer_quarantine(ReviewerCandidateTestState& state,
                                       std::span<const ReviewerPackageBaseline> baselines) {
  const fs::path community = state.target_path;
  for (const auto& parent : {community.parent_path(), community}) {
    TRY(const auto quarantine, reviewer_quarantine_folder(parent, state.candidate_id));
    for (const auto& baseline : baselines)
      TRY(discard_tested_folder(state, quarantine / baseline.package_name, baseline));
    TRY(remove_tree(quarantine));
    TRY(clear_empty_reviewer_package_folder(quarantine.parent_path()));
  }
  return {};
}

}  // namespace hub
