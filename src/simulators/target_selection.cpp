#include "simulators/target_selection.hpp"

#include <algorithm>

#include "base/path_rules.hpp"
#include "platform/external_open.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

/// The only one that fits.
template <class T, class Fits>
const T* single(const std::vector<T>& all, const Fits& fits) {
  const auto first = std::ranges::find_if(all, fits);
  if (first == all.end() || std::any_of(first + 1, all.end(), fits)) return nullptr;
  return &*first;
}

std::optional<fs::path> packages_root(const CommunityTarget& target) {
  const auto folder = canonical_path(target.path);
  return folder ? std::optional(folder->parent_path()) : std::nullopt;
}

Result<Destination> resolve_destination(const Destination& destination, const std::vector<std::string>& signed_for,
                                        const std::vector<CommunityTarget>& detected) {
  const auto* logical_target = single(
      signed_for, [&](const std::string& id) { return simulator_of_logical_target(id) == destination.simulator_id; });
  if (!logical_target) return refuse("simulator_mismatch");
  const auto* requested = single(detected, [&](const CommunityTarget& target) {
    return target.exists && target.simulator_id == destination.simulator_id &&
           target.target_token == destination.target_token;
  });
  const auto root = requested ? packages_root(*requested) : std::nullopt;
  if (!root) return refuse("target_unavailable");
  const auto* sibling = single(detected, [&](const CommunityTarget& target) {
    return target.exists && target.simulator_id == destination.simulator_id && target.target_token &&
           target.logical_target == *logical_target && packages_root(target) == root;
  });
  if (!sibling) return refuse("target_unavailable");
  return Destination{destination.simulator_id, *sibling->target_token};
}

}  // namespace

Result<SelectedCommunityFolder> resolve_selected_community_folder(const std::optional<std::string>& target_token,
                                                                  const std::optional<std::string>& simulator_id) {
  if (!target_token || trim_white_space(*target_token).empty())
    return fail("A native Community target token from simulator detection is required.");
  TRY(const auto targets, detect_community_targets());
  const auto target = std::ranges::find_if(targets, [&](const CommunityTarget& each) {
    return each.exists && each.target_token == target_token && (!simulator_id || each.simulator_id == simulator_id);
  });
  if (target == targets.end())
    return fail("The selected Community target is no longer available or does not match the simulator.");
  TRY(auto folder, canonical_path(target->path).or_say("Unable to resolve selected Community folder: "));
  if (!is_folder(folder)) return fail("The selected Community target is not an available folder.");
  return SelectedCommunityFolder{std::move(folder), target->simulator_id, target->logical_target};
}

Result<std::vector<Destination>> resolve_publication_targets(const std::vector<Destination>& destinations,
                                                             const std::vector<std::string>& logical_targets,
                                                             const std::vector<CommunityTarget>& detected) {
  std::vector<Destination> resolved;
  for (const auto& destination : destinations) {
    if (std::ranges::find(logical_targets, destination.simulator_id, simulator_of_logical_target) ==
        logical_targets.end())
      continue;
    TRY(auto found, resolve_destination(destination, logical_targets, detected));
    resolved.push_back(std::move(found));
  }
  if (resolved.empty()) return refuse("simulator_mismatch");
  return resolved;
}

Result<std::string> logical_target_for_folder(const std::optional<std::string>& simulator_id, const fs::path& folder) {
  const auto name = folder.filename().string();
  if (name.empty() || !is_valid_utf8(name)) return fail("The Community target folder name is invalid.");
  for (const auto& kind : community_folder_kinds)
    if (kind.simulator_id == simulator_id && ascii_case_insensitive_equals(name, kind.folder_name))
      return std::string(kind.logical_target);
  return fail("The selected folder does not match its signed logical target.");
}

std::string community_folder_name(const fs::path& folder) {
  const auto name = folder.filename().string();
  return name.empty() || !is_valid_utf8(name) ? "Community" : name;
}

Result<void> reveal_community_folder(std::string_view package_name, const std::optional<std::string>& target_token) {
  TRY(const auto selected, resolve_selected_community_folder(target_token));
  TRY(const auto name, validate_package_name(package_name));
  const auto folder = selected.folder / name;
  if (!is_folder(folder)) return fail("Package folder does not exist.");
  return open_in_explorer(folder);
}

}  // namespace hub
