#include "library/package_folders.hpp"

#include <algorithm>
#include <cerrno>
#include <tuple>
#include <unordered_set>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "operations/community_hold.hpp"
#include "platform/file_lock.hpp"
#include "platform/jobs.hpp"
#include "platform/state_file.hpp"
#include "registry/install_manifest.hpp"

namespace hub {
namespace {

/// Nothing when the list is malformed or leaves out its own package.
std::optional<std::vector<std::string>> read_bundle_list(const Json& value, std::string_view own_name) {
  if (!value.if_array()) return {};
  std::vector<std::string> names;
  for (const auto& element : *value.if_array()) {
    const auto* name = element.if_text();
    if (!name || !validate_package_name(*name)) return {};
    names.push_back(to_lower(*name));
  }
  const std::unordered_set<std::string> distinct(names.begin(), names.end());
  if (distinct.size() != names.size() || !distinct.contains(to_lower(own_name))) return {};
  return names;
}

/// True also when the disk cannot tell.
bool may_be_file(const fs::path& file) { return is_file(file) || !path_exists(file).has_value(); }

PackageFolder read_package_folder(const CommunityTarget& target, const FolderEntry& item) {
  PackageFolder package{.name = utf8_text(item.name)};
  const auto file = fs::path(target.path) / item.name / install_manifest_name;
  if (!validate_package_name(package.name) || !may_be_file(file)) return package;
  package.kind = PackageFolder::untrusted;
  if (item.kind != EntryKind::folder) return package;
  const auto manifest = read_bounded_json_file(file, limits::install_manifest, "Talvena install manifest");
  if (!manifest && manifest.error().system_code && manifest.error().system_code != EFBIG)
    package.kind = PackageFolder::unreadable;
  if (!manifest) return package;
  auto entry = registry_entry_from_install_manifest(
      {target.path, target.label, target.target_token, target.simulator_id}, package.name, *manifest);
  if (!entry) return package;
  package.kind = PackageFolder::managed;
  package.entry = *std::move(entry);
  if (const auto* list = manifest->find("bundlePackageNames")) {
    auto bundle = read_bundle_list(*list, package.name);
    if (bundle) package.bundle = *std::move(bundle);
    else package.entry.integrity_state = "incomplete";
  }
  return package;
}

std::vector<PackageFolder> read_package_folders(const CommunityTarget& target) {
  const auto items = list_folder(target.path);
  if (!items) return {};
  std::vector<PackageFolder> packages(items->size());
  ignore(on_all_cores(items->size(),
                      [&](std::size_t i) {
                        packages[i] = read_package_folder(target, (*items)[i]);
                        return Result<void>();
                      }),
         "what can't be read is marked");
  return packages;
}

/// What all packages of a bundle have in common.
auto release_of(const NativeRegistryEntry& entry) {
  return std::tie(entry.addon_id, entry.version, entry.source_checksum, entry.creator_addon_version_id,
                  entry.creator_publication_id, entry.catalog_id, entry.package_profile);
}

/// Without its disk, a Community folder is missing, or is an empty mount point.
bool is_absent(const fs::path& community) {
  auto reader = FolderReader::open(community);
  return !reader || !reader->next().value_or(std::nullopt);
}

/// What has become of a recorded package; nothing while it stands where it was.
std::optional<PackageFolder::Kind> find_missing(const NativeRegistryEntry& entry, bool is_unfinished) {
  const fs::path community = entry.target_path;
  const auto manifest = community / entry.package_name / install_manifest_name;
  if (may_be_file(manifest)) return {};
  if (is_unfinished || is_absent(community)) return PackageFolder::away;
  // The Hub of another user may have moved the package aside for a moment.
  const auto hold = hold_community(community);
  if (!hold && is_locked_elsewhere(hold.error())) return PackageFolder::away;
  if (may_be_file(manifest)) return {};
  return PackageFolder::gone;
}

}  // namespace

PackagePlace place_of(const NativeRegistryEntry& entry) {
  return {to_lower(entry.target_path), to_lower(entry.package_name)};
}

PackageFolders look_at_package_folders(const std::vector<NativeRegistryEntry>& recorded,
                                       const std::vector<CommunityTarget>& targets,
                                       const std::set<fs::path>& unfinished) {
  PackageFolders found;
  std::unordered_set<std::string> visited;
  for (const auto& target : targets) {
    if (!target.exists || !visited.insert(target.path).second) continue;
    for (auto& package : read_package_folders(target)) {
      auto& known = found[{to_lower(target.path), to_lower(package.name)}];
      // Foo and foo are one package for the registry.
      if (package.kind > known.kind) known = std::move(package);
    }
  }
  // All packages of a bundle must be there, and from one release.
  for (auto& [place, package] : found) {
    const auto is_whole = [&](const std::string& name) {
      const auto member = found.find({place.first, name});
      return member != found.end() && (member->second.kind == PackageFolder::unreadable ||
                                       (member->second.kind == PackageFolder::managed &&
                                        release_of(member->second.entry) == release_of(package.entry)));
    };
    if (!std::ranges::all_of(package.bundle, is_whole)) package.entry.integrity_state = "incomplete";
  }
  // Only a sound manifest says that a folder with another spelling is the recorded package.
  for (const auto& entry : recorded) {
    auto& kind = found[place_of(entry)].kind;
    if (kind == PackageFolder::managed) continue;
    const auto missing = find_missing(entry, unfinished.contains(entry.target_path));
    kind = missing.value_or(std::max(kind, PackageFolder::unreadable));
  }
  return found;
}

}  // namespace hub
