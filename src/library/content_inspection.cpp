#include "library/content_inspection.hpp"

#include <algorithm>
#include <chrono>
#include <set>
#include <unordered_set>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "operations/managed_files.hpp"
#include "platform/letter_case.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

using enum OfficialContentStatus;
using Clock = std::chrono::steady_clock;

/// Why a dependency is not counted as present.
struct Problem {
  OfficialContentStatus status;
  std::string detail;
};
template <class T>
using Inspected = std::expected<T, Problem>;

template <class... Args>
std::unexpected<Problem> problem(OfficialContentStatus status, fmt::format_string<Args...> text, Args&&... args) {
  return std::unexpected(Problem{status, fmt::vformat(text, fmt::make_format_args(args...))});
}

class InspectionBudget {
 public:
  Inspected<void> consume() {
    if (reads_ == 0 || Clock::now() >= end_)
      return problem(unverifiable, "Prerequisite inspection reached its bounded read limit.");
    --reads_;
    return {};
  }

 private:
  int reads_ = 50'000;
  Clock::time_point end_ = Clock::now() + std::chrono::seconds(4);
};

constexpr std::size_t max_dependencies = 64, max_listed = 8192, max_layout_entries = 100'000;

// ---- single entries ------------------------------------------------------------------------------------------------

Inspected<void> require_local_content(const fs::path& path) {
  const auto status = inspect(path);
  if (status) return {};
  if (is_not_found(status.error()))
    return problem(incomplete, "Required local content is missing: {}", utf8_text(path));
  return problem(unverifiable, "{}", status.error().message);
}

Inspected<void> check_official_content_directory(const fs::path& folder) {
  const auto status = inspect(folder);
  if (!status) return problem(unverifiable, "Unable to inspect official content directory: {}", status.error().message);
  if (status->kind != EntryKind::folder)
    return problem(unverifiable, "Official content directory must not be a link or reparse point.");
  return {};
}

/// Its size.
Inspected<std::uint64_t> check_official_content_file(const fs::path& file) {
  const auto status = inspect(file);
  if (!status)
    return problem(unverifiable, "Required official content file is unavailable: {}", status.error().message);
  if (status->kind != EntryKind::file)
    return problem(unverifiable, "Official content file must be regular, not a link or reparse point.");
  return status->size;
}

Inspected<Json> read_official_package_metadata(const fs::path& file, std::size_t max_size) {
  constexpr std::string_view too_large = "Official metadata exceeds the native inspection limit.";
  TRY(require_local_content(file));
  TRY(const auto size, check_official_content_file(file));
  if (size > max_size) return problem(unverifiable, "{}", too_large);
  const auto bytes = read_file(file, max_size);
  if (!bytes) return problem(unverifiable, "Unable to read official metadata: {}", bytes.error().message);
  if (!is_valid_utf8(*bytes)) return problem(incomplete, "Official metadata is not UTF-8 JSON.");
  auto json = parse_bounded_json(*bytes, max_size, "official package metadata");
  if (!json) return problem(incomplete, "{}", json.error().message);
  return *std::move(json);
}

// ---- other add-ons -------------------------------------------------------------------------------------------------

/// The add-ons whose install manifests stand in the Community folder.
struct AddonMarkerInventory {
  std::unordered_set<std::string> addon_ids;
  enum { complete, partial, failed } state = complete;
};

void add_marker(AddonMarkerInventory& inventory, const fs::path& package_folder) {
  const auto file = package_folder / install_manifest_name;
  if (const auto status = inspect(file); !status && is_not_found(status.error())) return;
  const auto manifest = read_official_package_metadata(file, limits::install_manifest);
  if (const auto* id = manifest ? manifest->find<std::string>("id") : nullptr) inventory.addon_ids.insert(*id);
  else inventory.state = AddonMarkerInventory::partial;
}

AddonMarkerInventory list_addon_markers(const fs::path& community, InspectionBudget& budget) {
  AddonMarkerInventory inventory;
  auto reader = FolderReader::open(community);
  if (!check_official_content_directory(community) || !reader) return {{}, AddonMarkerInventory::failed};
  for (std::size_t listed = 0;; ++listed) {
    const auto entry = reader->next();
    if (entry && !*entry) return inventory;
    if (!entry || !budget.consume() || listed == max_listed) return {{}, AddonMarkerInventory::failed};
    if ((*entry)->kind == EntryKind::other) inventory.state = AddonMarkerInventory::partial;
    if ((*entry)->kind == EntryKind::folder) add_marker(inventory, community / (*entry)->name);
  }
}

Inspected<void> check_addon(const SignedDependency& dependency, const AddonMarkerInventory& inventory) {
  const bool found = dependency.addon_id && inventory.addon_ids.contains(*dependency.addon_id);
  if (found) return {};
  if (!dependency.addon_id || inventory.state != AddonMarkerInventory::complete)
    return problem(unverifiable, "The selected Community does not provide a complete detectable add-on inventory.");
  return problem(missing, "No matching add-on marker in the selected Community.");
}

// ---- the simulator's own packages ----------------------------------------------------------------------------------

bool is_official_package_id(std::string_view id) {
  return is_ascii_identifier(id, "._-", 128) && is_ascii_identifier(id.substr(0, 1), "", 1) && !id.contains("..") &&
         !id.ends_with('.') && !is_windows_reserved_name(id);
}

/// Where the editions of a simulator keep their packages, below the folder that also holds the Community folder.
std::vector<fs::path> official_store_candidates(const fs::path& packages_root, std::string_view logical_target) {
  AnyCaseFinder finder;
  const auto find = [&](const fs::path& store) { return finder.find(packages_root, store); };
  if (logical_target == "msfs-2020-community") return {find("Official/OneStore"), find("Official/Steam")};
  std::vector<fs::path> stores;
  for (const fs::path name : {"Official2020", "Official2024"})
    for (const auto& store : {name, name / "OneStore", name / "Steam"}) stores.push_back(find(store));
  return stores;
}

Inspected<void> find_in_store(const fs::path& store, const fs::path& packages_root, std::string_view id,
                              InspectionBudget& budget, std::vector<fs::path>& matches) {
  const auto status = inspect(store);
  if (!status && is_not_found(status.error())) return {};
  if (!status) return problem(unverifiable, "Unable to inspect official content store: {}", status.error().message);
  if (store.parent_path() != packages_root) TRY(check_official_content_directory(store.parent_path()));
  TRY(check_official_content_directory(store));
  auto reader = FolderReader::open(store);
  if (!reader) return problem(unverifiable, "Unable to inspect official packages: {}", reader.error().message);
  for (std::size_t listed = 0;; ++listed) {
    const auto entry = reader->next();
    if (!entry) return problem(unverifiable, "Unable to inspect official package entry: {}", entry.error().message);
    if (!*entry) return {};
    TRY(budget.consume());
    if (listed == max_listed)
      return problem(unverifiable, "Official package listing exceeds the native inspection limit.");
    if (!ascii_case_insensitive_equals((*entry)->name, id)) continue;
    matches.push_back(store / (*entry)->name);
    TRY(check_official_content_directory(matches.back()));
  }
}

Inspected<fs::path> find_official_package(const fs::path& community, std::string_view logical_target,
                                          std::string_view id, InspectionBudget& budget) {
  const auto* const kind = find_community_folder_kind(logical_target);
  if (!kind) return problem(unverifiable, "Official content cannot be verified for this simulator target.");
  if (!is_official_package_id(id))
    return problem(unverifiable, "An exact, safe official package identifier is required.");
  if (!ascii_case_insensitive_equals(community.filename().string(), kind->folder_name))
    return problem(unverifiable, "Official prerequisites require a selected MSFS Community directory.");
  const auto packages_root = community.parent_path();
  TRY(check_official_content_directory(packages_root));
  TRY(check_official_content_directory(community));

  std::vector<fs::path> matches;
  for (const auto& store : official_store_candidates(packages_root, logical_target))
    TRY(find_in_store(store, packages_root, id, budget, matches));
  if (matches.size() == 1) return matches.front();
  if (!matches.empty())
    return problem(unverifiable,
                   "Official package {} has multiple installations in the selected profile; its active content is "
                   "ambiguous.",
                   id);
  if (logical_target == "msfs-2020-community")
    return problem(missing,
                   "Official package {} is not installed in the selected simulator. Install it in the simulator's "
                   "Content Manager first.",
                   id);
  return problem(unverifiable,
                 "Official package {} could not be verified in this MSFS 2024 profile's downloaded content. Check its "
                 "availability in My Library. Streamed content alone cannot be verified locally.",
                 id);
}

Inspected<void> check_official_manifest(const fs::path& file, std::string_view id) {
  TRY(const auto manifest, read_official_package_metadata(file, limits::mib));
  for (const auto key : {"package_version", "content_type", "creator"})
    if (trim_white_space(manifest.text(key).value_or("")).empty())
      return problem(incomplete, "Official package {} has an incomplete manifest.", id);
  if (manifest.find("package_name") && !ascii_case_insensitive_equals(manifest.text("package_name").value_or(""), id))
    return problem(unverifiable, "Official package {} has a conflicting manifest identity.", id);
  return {};
}

/// With "/" whatever the layout uses; nothing when it could lead out of the package.
std::optional<std::string> validate_official_layout_path(std::string path) {
  std::ranges::replace(path, '\\', '/');
  if (path.size() > 1024 || std::ranges::count(path, '/') >= 32 || has_control_character(path)) return {};
  for (std::size_t start = 0; start <= path.size();) {
    const auto end = std::min(path.find('/', start), path.size());
    if (!is_safe_path_component(std::string_view(path).substr(start, end - start))) return {};
    start = end + 1;
  }
  return path;
}

/// Compares one package with its layout. Folders and paths are tested once each.
class LayoutCheck {
 public:
  LayoutCheck(const fs::path& package, std::string_view id, InspectionBudget& budget, AnyCaseFinder& finder)
      : package_(package), id_(id), budget_(budget), finder_(finder) {}

  Inspected<void> check(const Json& entry) {
    TRY(budget_.consume());
    const auto* text = entry.find<std::string>("path");
    if (!text) return problem(unverifiable, "Official layout entry has no path.");
    const auto path = validate_official_layout_path(*text);
    if (!path) return problem(unverifiable, "Official layout contains an unsafe relative path.");
    if (!seen_.insert(ascii_lower(*path)).second)
      return problem(unverifiable, "Official package layout has ambiguous duplicate paths.");
    const auto* size = entry.find<std::uint64_t>("size");
    if (!size) return problem(unverifiable, "Official layout entry has no valid size.");
    const auto file = finder_.find(package_, *path);
    TRY(check_folder(file.parent_path()));
    TRY(require_local_content(file));
    TRY(const auto found, check_official_content_file(file));
    if (found != *size)
      return problem(incomplete,
                     "Official package {} is incomplete or changed: {}. Repair it in the simulator's Content Manager.",
                     id_, *path);
    return {};
  }

 private:
  Inspected<void> check_folder(const fs::path& folder) {
    if (folder == package_ || !folders_.insert(folder).second) return {};
    TRY(check_folder(folder.parent_path()));
    TRY(require_local_content(folder));
    return check_official_content_directory(folder);
  }

  const fs::path& package_;
  std::string_view id_;
  InspectionBudget& budget_;
  AnyCaseFinder& finder_;
  std::unordered_set<std::string> seen_;
  std::set<fs::path> folders_;
};

Inspected<void> check_official_package(const fs::path& community, std::string_view logical_target, std::string_view id,
                                       InspectionBudget& budget) {
  TRY(const auto package, find_official_package(community, logical_target, id, budget));
  AnyCaseFinder finder;
  TRY(check_official_manifest(finder.find(package, "manifest.json"), id));
  TRY(const auto layout, read_official_package_metadata(finder.find(package, "layout.json"), 16 * limits::mib));
  const auto* entries = layout.find<Json::Array>("content");
  if (!entries || entries->empty() || entries->size() > max_layout_entries)
    return problem(incomplete, "Official package layout is empty, invalid or exceeds the native inspection limit.");
  LayoutCheck check(package, id, budget, finder);
  for (const auto& entry : *entries) TRY(check.check(entry));
  return {};
}

// ---- the answer ----------------------------------------------------------------------------------------------------

std::string_view message_for(OfficialContentStatus status, std::string_view kind, std::string_view logical_target) {
  const bool addon = kind == "addon";
  switch (status) {
    case present:
      return addon ? "Add-on repéré dans ce simulateur." : "Présent dans les fichiers locaux de ce simulateur.";
    case missing:
      return addon ? "Cet add-on n’a pas été repéré dans ce simulateur."
                   : "Non trouvé dans les fichiers locaux. Consultez le gestionnaire de contenu du simulateur.";
    case incomplete:
      return "Des fichiers locaux sont manquants ou incomplets. Vérifiez ce contenu dans le simulateur.";
    case unverifiable:
      break;
  }
  if (kind == "sim-content" && logical_target.starts_with("msfs-2024-"))
    return "Présence locale non confirmée. Le contenu disponible en streaming ne peut pas être vérifié ici.";
  return "Le Hub ne peut pas confirmer la présence de cet élément.";
}

}  // namespace

std::vector<PrerequisiteCheckItem> inspect_required_simulator_content(
    const fs::path& community, std::string_view logical_target, const std::vector<SignedDependency>& dependencies) {
  InspectionBudget budget;
  AddonMarkerInventory markers;
  if (std::ranges::find(dependencies, "addon", &SignedDependency::kind) != dependencies.end())
    markers = list_addon_markers(community, budget);

  const auto check = [&](std::size_t place) -> Inspected<void> {
    const auto& dependency = dependencies[place];
    if (place >= max_dependencies) return problem(unverifiable, "Too many prerequisites for one local inspection.");
    TRY(budget.consume());
    if (dependency.kind == "addon") return check_addon(dependency, markers);
    if (dependency.kind == "sim-content")
      return check_official_package(community, logical_target, dependency.id, budget);
    return problem(unverifiable, "This external prerequisite has no supported local detector.");
  };
  std::vector<PrerequisiteCheckItem> items;
  for (std::size_t i = 0; i < dependencies.size(); ++i) {
    const auto& [id, label, kind, required, addon_id] = dependencies[i];
    const auto found = check(i);
    const auto status = found ? present : found.error().status;
    items.push_back({id, label, kind, required, status, std::string(message_for(status, kind, logical_target)),
                     found ? std::nullopt : std::optional(found.error().detail)});
  }
  return items;
}

}  // namespace hub
