#include "library/installed_addons.hpp"

#include <algorithm>
#include <cerrno>
#include <functional>
#include <set>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "bundles/bundle_recovery.hpp"
#include "operations/community_hold.hpp"
#include "platform/file_lock.hpp"
#include "platform/jobs.hpp"
#include "platform/state_file.hpp"
#include "registry/install_manifest.hpp"
#include "registry/registry_updates.hpp"

namespace hub {
namespace {

/// What all packages of a bundle have in common.
using Release = std::tuple<std::string, std::string, std::string, std::optional<std::string>,
                           std::optional<std::string>, std::optional<std::string>, std::optional<std::string>>;

Release release_of(const NativeRegistryEntry& entry) {
  return {entry.addon_id,
          entry.version,
          entry.source_checksum,
          entry.creator_addon_version_id,
          entry.creator_publication_id,
          entry.catalog_id,
          entry.package_profile};
}

/// A folder that may be a package, as the disk shows it.
struct PackageFolder {
  enum {
    unmanaged,
    untrusted,
    unreadable,  // the disk or its permissions keep it from being looked at, so what is known of it stays
    managed
  } kind = unmanaged;
  std::string name;
  NativeRegistryEntry entry;  // of a managed one
  Release release;
  std::vector<std::string> bundle;  // all packages that belong together, in lower case; empty without a sound list
};

bool mark(NativeRegistryEntry& entry, std::string_view state) {
  return std::exchange(entry.integrity_state, std::string(state)) != state;
}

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
  if (!validate_package_name(package.name)) return package;
  const auto file = fs::path(target.path) / item.name / install_manifest_name;
  if (item.kind == EntryKind::folder && !may_be_file(file)) return package;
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
  package.release = release_of(package.entry);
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

bool is_detected(const std::string& folder, const std::vector<CommunityTarget>& targets) {
  return std::ranges::find(targets, folder, &CommunityTarget::path) != targets.end();
}

/// A folder that two simulators share keeps the one for which the add-on was installed.
void keep_simulator(NativeRegistryEntry& entry, const NativeRegistryEntry& old,
                    const std::vector<CommunityTarget>& targets) {
  const auto kept = std::ranges::find_if(targets, [&](const CommunityTarget& target) {
    return target.path == entry.target_path && target.simulator_id == old.simulator_id;
  });
  if (kept == targets.end()) return;
  entry.target_name = kept->label;
  entry.target_token = kept->target_token;
  entry.simulator_id = kept->simulator_id;
}

/// After a Community folder has moved and left a link in its place, the recorded path is another name of a detected
/// one.
bool follow_moved_folders(std::vector<NativeRegistryEntry>& entries, const std::vector<CommunityTarget>& targets) {
  bool changed = false;
  for (auto& entry : entries) {
    if (is_detected(entry.target_path, targets)) continue;
    const auto same = std::ranges::find_if(targets, [&](const CommunityTarget& target) {
      std::error_code unavailable;
      return target.exists && fs::equivalent(target.path, entry.target_path, unavailable);
    });
    if (same == targets.end()) continue;
    entry.target_path = same->path;
    keep_simulator(entry, entry, targets);
    changed = true;
  }
  return changed;
}

/// In a folder that its simulator no longer uses, such as the backup of one that has moved.
bool is_left_behind(const NativeRegistryEntry& entry, const std::vector<CommunityTarget>& targets) {
  return !is_detected(entry.target_path, targets) && std::ranges::any_of(targets, [&](const CommunityTarget& target) {
    return target.exists && target.simulator_id == entry.simulator_id;
  });
}

bool refresh(NativeRegistryEntry& old, NativeRegistryEntry entry, const std::vector<CommunityTarget>& targets) {
  entry.checked_at = old.checked_at;
  // An install mends damage, also when the registry could not be written after it.
  const bool is_mended = old.integrity_state == "unavailable" ||
                         (old.integrity_state != "current" && entry.installed_at != old.installed_at);
  if (entry.integrity_state == "unknown" && !is_mended) entry.integrity_state = old.integrity_state;
  keep_simulator(entry, old, targets);
  if (entry == old) return false;
  old = std::move(entry);
  return true;
}

bool is_in_place(const NativeRegistryEntry& entry) {
  return may_be_file(fs::path(entry.target_path) / entry.package_name / install_manifest_name);
}

/// Without its disk, a Community folder is missing, or is an empty mount point.
bool is_absent(const fs::path& community) {
  auto reader = FolderReader::open(community);
  return !reader || !reader->next().value_or(std::nullopt);
}

/// Looks again while no other Hub is at work in the folder, which may have moved the package aside for a moment.
bool is_gone(const NativeRegistryEntry& entry) {
  const auto hold = hold_community(entry.target_path);
  return (hold || !is_locked_elsewhere(hold.error())) && !is_in_place(entry);
}

/// Installations that the user has copied to another Community folder, where they keep their id.
std::unordered_set<std::string> find_copied(const std::vector<NativeRegistryEntry>& entries) {
  std::unordered_set<std::string> ids, copied;
  for (const auto& entry : entries)
    if (!ids.insert(entry.installation_id).second) copied.insert(entry.installation_id);
  return copied;
}

/// Records whose folder is out of reach stay, since the add-ons' manuals depend on them, unless the user has moved the
/// add-on meanwhile. One that was `copied` before has not moved.
bool drop_stale_entries(std::vector<NativeRegistryEntry>& entries, const std::set<fs::path>& unfinished,
                        const std::unordered_set<std::string>& copied) {
  const auto missing = std::ranges::stable_partition(entries, is_in_place);
  std::unordered_set<std::string> found;
  for (auto entry = entries.begin(); entry != missing.begin(); ++entry) found.insert(entry->installation_id);
  const auto stale = std::ranges::remove_if(missing, [&](const NativeRegistryEntry& entry) {
    return (found.contains(entry.installation_id) && !copied.contains(entry.installation_id)) ||
           (!unfinished.contains(entry.target_path) && !is_absent(entry.target_path) && is_gone(entry));
  });
  const bool changed = !stale.empty();
  entries.erase(stale.begin(), stale.end());
  return changed;
}

using EntriesByName = std::unordered_map<std::string, std::vector<std::size_t>>;

EntriesByName find_entries_of(const std::vector<NativeRegistryEntry>& entries, std::string_view target_key) {
  EntriesByName found;
  for (std::size_t i = 0; i < entries.size(); ++i)
    if (to_lower(entries[i].target_path) == target_key) found[to_lower(entries[i].package_name)].push_back(i);
  return found;
}

/// All packages of a bundle must be there, and from one release.
bool mark_incomplete_bundles(std::vector<NativeRegistryEntry>& entries, std::string_view target_key,
                             const std::vector<PackageFolder>& packages) {
  std::unordered_map<std::string, const PackageFolder*> by_name;
  for (const auto& package : packages)
    if (package.kind == PackageFolder::managed || package.kind == PackageFolder::unreadable)
      by_name.emplace(to_lower(package.name), &package);
  bool changed = false;
  for (auto& entry : entries) {
    if (to_lower(entry.target_path) != target_key) continue;
    const auto own = by_name.find(to_lower(entry.package_name));
    if (own == by_name.end()) continue;
    const auto is_whole = [&](const std::string& name) {
      const auto member = by_name.find(name);
      return member != by_name.end() &&
             (member->second->kind == PackageFolder::unreadable || member->second->release == own->second->release);
    };
    if (!std::ranges::all_of(own->second->bundle, is_whole)) changed |= mark(entry, "incomplete");
  }
  return changed;
}

bool reconcile_folder(std::vector<NativeRegistryEntry>& entries, const CommunityTarget& target,
                      const std::vector<CommunityTarget>& targets) {
  auto packages = read_package_folders(target);
  const auto target_key = to_lower(target.path);
  auto known = find_entries_of(entries, target_key);
  std::unordered_set<std::string> seen;
  std::set<std::size_t, std::greater<>> duplicates;
  bool changed = false;
  for (auto& package : packages) {
    if (package.kind == PackageFolder::unmanaged) continue;
    auto& places = known[to_lower(package.name)];
    if (!places.empty()) duplicates.insert(places.begin() + 1, places.end());
    if (package.kind == PackageFolder::unreadable) continue;
    if (package.kind == PackageFolder::untrusted) {
      for (const auto place : places) changed |= mark(entries[place], "repair");
    } else if (!seen.insert(to_lower(package.name)).second) {
      continue;  // Foo and foo are one package for the registry
    } else if (places.empty()) {
      places.push_back(entries.size());
      entries.push_back(std::move(package.entry));
      changed = true;
    } else {
      changed |= refresh(entries[places.front()], std::move(package.entry), targets);
    }
  }
  for (const auto place : duplicates) entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(place));
  changed |= !duplicates.empty();
  changed |= mark_incomplete_bundles(entries, target_key, packages);
  return changed;
}

}  // namespace

Result<std::vector<NativeRegistryEntry>> get_installed_addons() {
  TRY(const auto targets, detect_community_targets());
  TRY(const auto unfinished, recover_interrupted_bundle_operations(targets));
  std::optional<std::vector<NativeRegistryEntry>> entries;
  const auto reconcile = [&](NativeRegistry& registry) -> Result<bool> {
    auto& stored = registry.document.entries;
    const bool changed = reconcile_installed_addons(stored, targets, unfinished) || registry.needs_rewrite;
    if (changed) entries = stored;
    else entries = std::move(stored);
    return changed;
  };
  auto saved = change_native_registry(reconcile, /*rebuilds=*/true);
  // Listed even when the registry is full or cannot be written, so that something can be uninstalled.
  if (!entries) return std::unexpected(std::move(saved).error());
  std::erase_if(*entries, [&](const NativeRegistryEntry& entry) {
    return !is_in_place(entry) || is_left_behind(entry, targets);
  });
  return *std::move(entries);
}

bool reconcile_installed_addons(std::vector<NativeRegistryEntry>& entries, const std::vector<CommunityTarget>& targets,
                                const std::set<fs::path>& unfinished) {
  bool changed = follow_moved_folders(entries, targets);
  const auto copied = find_copied(entries);
  std::unordered_set<std::string> visited;
  for (const auto& target : targets)
    if (target.exists && visited.insert(target.path).second) changed |= reconcile_folder(entries, target, targets);
  changed |= drop_stale_entries(entries, unfinished, copied);
  return changed;
}

}  // namespace hub
