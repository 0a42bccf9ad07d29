#include "simulators/community_targets.hpp"

#include <algorithm>
#include <set>

#include "base/digest.hpp"
#include "base/limits.hpp"
#include "platform/files.hpp"
#include "platform/game_profile.hpp"
#include "platform/letter_case.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

/// One edition of one simulator: the folder that holds its UserCfg.opt and, unless that says otherwise, its packages.
struct Edition {
  std::string_view simulator_id, label;
  const char* variable;
  std::string_view folder, steam_app;
};
constexpr Edition editions[]{
    {"msfs-2020", "MSFS 2020 Microsoft Store", "LOCALAPPDATA",
     "Packages/Microsoft.FlightSimulator_8wekyb3d8bbwe/LocalCache"},
    {"msfs-2020", "MSFS 2020 Steam", "APPDATA", "Microsoft Flight Simulator", "1250410"},
    {"msfs-2024", "MSFS 2024 Microsoft Store", "LOCALAPPDATA", "Packages/Microsoft.Limitless_8wekyb3d8bbwe/LocalCache"},
    {"msfs-2024", "MSFS 2024 Steam", "APPDATA", "Microsoft Flight Simulator 2024", "2537590"},
};

/// An edition whose user profile was found.
struct Location {
  const Edition& edition;
  GameProfile profile;
  fs::path folder;
};

std::vector<Location> find_locations() {
  std::vector<Location> locations;
  for (const auto& edition : editions)
    if (const auto profile = find_game_profile(edition.variable, edition.steam_app))
      locations.push_back({edition, *profile, child_in_any_case(profile->folder, edition.folder)});
  return locations;
}

/// The packages folder that UserCfg.opt names, taken from the first line that fits.
std::optional<fs::path> configured_packages_folder(const Location& location) {
  constexpr std::string_view key = "InstalledPackagesPath";  // other keys begin with the same letters
  const auto file = read_file(child_in_any_case(location.folder, "UserCfg.opt"), limits::simulator_config);
  if (!file || !is_valid_utf8(*file)) return {};
  for (std::string_view config = *file; !config.empty();) {
    const auto end = std::min(config.find('\n'), config.size());
    const auto line = trim_white_space(config.substr(0, end));
    config.remove_prefix(std::min(end + 1, config.size()));
    const auto first = line.find('"'), last = line.rfind('"');
    if (line.starts_with(key) && first != last && std::string_view(" \t").contains(line[key.size()]))
      return path_from_game(location.profile, line.substr(first + 1, last - first - 1));
  }
  return {};
}

constexpr std::string_view known_path = "known-path", user_config = "user-cfg";

struct Candidate {
  fs::path path;
  CommunityTarget target;
};

Candidate candidate(const Edition& edition, const CommunityFolderKind& kind, const fs::path& packages,
                    std::string_view source) {
  const auto path = child_in_any_case(packages, kind.folder_name);
  return {path,
          {.simulator_id = std::string(edition.simulator_id),
           .logical_target = std::string(kind.logical_target),
           .label = fmt::format("{}{} · {}", edition.label, source == user_config ? " UserCfg" : "", kind.label),
           .path = utf8_text(path),
           .source = std::string(source)}};
}

bool is_empty_folder(const fs::path& folder) {
  auto reader = FolderReader::open(folder);
  if (!reader) return false;
  const auto first = reader->next();
  return first && !*first;
}

bool has_name_of(const fs::path& canonical, std::string_view logical_target) {
  return ascii_case_insensitive_equals(canonical.filename().string(),
                                       find_community_folder_kind(logical_target)->folder_name);
}

std::vector<Candidate> default_candidates(const std::vector<Location>& locations) {
  std::vector<Candidate> candidates;
  for (const auto& kind : community_folder_kinds)
    for (const auto& [edition, profile, folder] : locations)
      if (kind.simulator_id == edition.simulator_id)
        candidates.push_back(candidate(edition, kind, child_in_any_case(folder, "Packages"), known_path));
  return candidates;
}

/// The default folder stands empty because the packages lie elsewhere.
void drop_empty_default_target(std::vector<Candidate>& candidates, const Candidate& configured,
                               const fs::path& edition_folder) {
  const auto& target = configured.target;
  const auto canonical = canonical_path(configured.path);
  if (!is_folder(configured.path) || !canonical || !has_name_of(*canonical, target.logical_target)) return;
  std::erase_if(candidates, [&, packages = child_in_any_case(edition_folder, "Packages")](const Candidate& other) {
    return other.target.source == known_path && other.target.logical_target == target.logical_target &&
           other.path.parent_path() == packages && is_empty_folder(other.path);
  });
}

std::vector<Candidate> find_candidates(bool prune_empty_defaults) {
  const auto locations = find_locations();
  auto candidates = default_candidates(locations);
  for (const auto& location : locations) {
    const auto packages = configured_packages_folder(location);
    if (!packages) continue;
    for (const auto& kind : community_folder_kinds) {
      if (kind.simulator_id != location.edition.simulator_id) continue;
      auto found = candidate(location.edition, kind, *packages, user_config);
      if (prune_empty_defaults) drop_empty_default_target(candidates, found, location.folder);
      candidates.push_back(std::move(found));
    }
  }
  return candidates;
}

Result<void> validate(Candidate& candidate) {
  auto& target = candidate.target;
  if (!is_folder(candidate.path)) return {};
  TRY(const auto canonical, canonical_path(candidate.path).or_say("Unable to resolve detected Community folder: "));
  // Paths are passed on as text, so one that is not UTF-8 is unusable.
  if (!has_name_of(canonical, target.logical_target) || !is_valid_utf8(canonical.native())) return {};
  target.exists = true;
  target.path = utf8_text(canonical);
  target.target_token = compute_community_target_token(target.simulator_id, target.path);
  return {};
}

}  // namespace

Result<std::vector<CommunityTarget>> detect_community_targets(bool prune_empty_defaults) {
  auto candidates = find_candidates(prune_empty_defaults);
  for (auto& candidate : candidates) TRY(validate(candidate));

  // A folder that is reached in two ways is shown once, as the simulator's own configuration names it.
  std::ranges::stable_partition(candidates, [](const Candidate& each) { return each.target.source == user_config; });
  std::set<std::pair<std::string, std::string>> seen;
  std::vector<CommunityTarget> targets;
  for (auto& [path, target] : candidates)
    if (seen.emplace(target.logical_target, to_lower(target.path)).second) targets.push_back(std::move(target));
  std::ranges::stable_sort(targets, {}, [](const CommunityTarget& target) {
    return std::pair(!target.exists, std::string_view(target.label));
  });
  return targets;
}

std::string compute_community_target_token(std::string_view simulator_id, std::string_view canonical_path) {
  std::string message = "talvena-community-target-v1";
  for (const auto part : {simulator_id, canonical_path}) (message += '\0') += part;
  return "target-v1-" + sha256_lower_hex(message);
}

}  // namespace hub
