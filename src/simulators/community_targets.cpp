#include "simulators/community_targets.hpp"

#include <algorithm>
#include <cstdlib>
#include <initializer_list>
#include <set>

#include "base/digest.hpp"
#include "base/limits.hpp"
#include "platform/files.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

/// One edition of one simulator: the folder that holds its UserCfg.opt and, unless that says otherwise, its packages.
struct Edition {
  std::string_view simulator_id, label;
  const char* variable;
  std::initializer_list<std::string_view> folders;
};
const Edition editions[]{
    {"msfs-2020",
     "MSFS 2020 Microsoft Store",
     "LOCALAPPDATA",
     {"Packages", "Microsoft.FlightSimulator_8wekyb3d8bbwe", "LocalCache"}},
    {"msfs-2020", "MSFS 2020 Steam", "APPDATA", {"Microsoft Flight Simulator"}},
    {"msfs-2024",
     "MSFS 2024 Microsoft Store",
     "LOCALAPPDATA",
     {"Packages", "Microsoft.Limitless_8wekyb3d8bbwe", "LocalCache"}},
    {"msfs-2024", "MSFS 2024 Steam", "APPDATA", {"Microsoft Flight Simulator 2024"}},
};

bool belongs_to(const CommunityFolderKind& kind, const Edition& edition) {
  return simulator_of_logical_target(kind.logical_target) == edition.simulator_id;
}

/// Finds a name in any letter case. The exact name wins; when two others fit, none is taken.
fs::path child_in_any_case(const fs::path& folder, std::string_view name) {
  auto exact = folder / name;
  if (is_present(exact)) return exact;
  const auto entries = list_folder(folder);
  if (!entries) return exact;
  const auto fits = [wanted = to_lower(name)](const FolderEntry& entry) { return to_lower(entry.name) == wanted; };
  if (std::ranges::count_if(*entries, fits) != 1) return exact;
  return folder / std::ranges::find_if(*entries, fits)->name;
}

std::optional<fs::path> folder_of(const Edition& edition) {
  const char* const base = std::getenv(edition.variable);
  if (!base) return {};
  fs::path folder = base;
  for (const auto name : edition.folders) folder = child_in_any_case(folder, name);
  return folder;
}

/// The packages folder that a UserCfg.opt names, taken from the first line that fits.
std::optional<fs::path> read_packages_path(std::string_view config) {
  while (!config.empty()) {
    const auto end = std::min(config.find('\n'), config.size());
    const auto line = trim_white_space(config.substr(0, end));
    config.remove_prefix(std::min(end + 1, config.size()));
    const auto first = line.find('"'), last = line.rfind('"');
    if (!line.starts_with("InstalledPackagesPath") || first == last) continue;
    const fs::path path = line.substr(first + 1, last - first - 1);
    return path.is_absolute() ? std::optional(path) : std::nullopt;
  }
  return {};
}

std::optional<fs::path> configured_packages_folder(const fs::path& edition_folder) {
  const auto config = read_file(child_in_any_case(edition_folder, "UserCfg.opt"), limits::simulator_config);
  if (!config || !is_valid_utf8(*config)) return {};
  return read_packages_path(*config);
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
  const auto* kind = std::ranges::find(community_folder_kinds, logical_target, &CommunityFolderKind::logical_target);
  return ascii_case_insensitive_equals(canonical.filename().string(), kind->folder_name);
}

std::vector<Candidate> default_candidates() {
  std::vector<Candidate> candidates;
  for (const auto& kind : community_folder_kinds)
    for (const auto& edition : editions)
      if (const auto folder = belongs_to(kind, edition) ? folder_of(edition) : std::nullopt)
        candidates.push_back(candidate(edition, kind, child_in_any_case(*folder, "Packages"), known_path));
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

std::vector<Candidate> configured_candidates(std::vector<Candidate> candidates, bool prune_empty_defaults) {
  for (const auto& edition : editions) {
    const auto folder = folder_of(edition);
    const auto packages = folder ? configured_packages_folder(*folder) : std::nullopt;
    if (!packages) continue;
    for (const auto& kind : community_folder_kinds) {
      if (!belongs_to(kind, edition)) continue;
      auto found = candidate(edition, kind, *packages, user_config);
      if (prune_empty_defaults) drop_empty_default_target(candidates, found, *folder);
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
  auto candidates = configured_candidates(default_candidates(), prune_empty_defaults);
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
