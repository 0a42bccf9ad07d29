#include "library/installed_addons.hpp"

#include <algorithm>
#include <unordered_set>

#include "bundles/bundle_recovery.hpp"
#include "candidates/candidate_store.hpp"
#include "catalog/private_candidate.hpp"
#include "registry/registry_updates.hpp"

namespace hub {
namespace {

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

bool is_detected(const std::string& folder, const std::vector<CommunityTarget>& targets) {
  return std::ranges::find(targets, folder, &CommunityTarget::path) != targets.end();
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

/// Installations that the user has copied to another Community folder, where they keep their id.
std::unordered_set<std::string> find_copied(const std::vector<NativeRegistryEntry>& entries) {
  std::unordered_set<std::string> ids, copied;
  for (const auto& entry : entries)
    if (!ids.insert(entry.installation_id).second) copied.insert(entry.installation_id);
  return copied;
}

/// In a folder that its simulator no longer uses, such as the backup of one that has moved.
bool is_left_behind(const NativeRegistryEntry& entry, const std::vector<CommunityTarget>& targets) {
  return !is_detected(entry.target_path, targets) && std::ranges::any_of(targets, [&](const CommunityTarget& target) {
    return target.exists && target.simulator_id == entry.simulator_id;
  });
}

/// A version under test stays as it was recorded when its folder is missing or another version's, unless it has moved:
/// only its record leads to the end of the test, which keeps the add-on locked.
void keep_tested_packages(const std::vector<NativeRegistryEntry>& recorded, PackageFolders& folders) {
  const auto has_moved = [&](const NativeRegistryEntry& entry) {
    return std::ranges::any_of(folders, [&](const auto& found) {
      const PackageFolder& folder = found.second;
      return folder.kind == PackageFolder::managed && folder.entry.installation_id == entry.installation_id &&
             folder.entry.catalog_id == entry.catalog_id;  // not a copy of the version that the test has replaced
    });
  };
  for (const auto& entry : recorded) {
    auto& folder = folders[place_of(entry)];
    const auto& id = entry.catalog_id;
    const bool stands =
        folder.kind == PackageFolder::managed ? folder.entry.catalog_id == id : folder.kind > PackageFolder::away;
    if (stands || !id || !id->starts_with(private_catalog_prefix) || has_moved(entry)) continue;
    const auto test = reviewer_state_file_path(id->substr(private_catalog_prefix.size()));  // fails unless it is a UUID
    if (test && path_exists(*test).value_or(true)) folder.kind = PackageFolder::unreadable;
  }
}

}  // namespace

Result<std::vector<NativeRegistryEntry>> get_installed_addons() {
  TRY(const auto targets, detect_community_targets());
  TRY(const auto unfinished, recover_interrupted_bundle_operations(targets));
  std::optional<std::vector<NativeRegistryEntry>> entries;
  const auto reconcile = [&](NativeRegistry& registry) -> Result<bool> {
    auto& stored = registry.document.entries;
    bool changed = follow_moved_folders(stored, targets) || registry.needs_rewrite;
    auto folders = look_at_package_folders(stored, targets, unfinished);
    keep_tested_packages(stored, folders);
    changed |= reconcile_installed_addons(stored, folders, targets);
    if (changed) entries = stored;
    else entries = std::move(stored);
    std::erase_if(*entries, [&](const NativeRegistryEntry& entry) {
      return folders[place_of(entry)].kind == PackageFolder::away || is_left_behind(entry, targets);
    });
    return changed;
  };
  auto saved = change_native_registry(reconcile, /*rebuilds=*/true);
  // Listed even when the registry is full or cannot be written, so that something can be uninstalled.
  if (!entries) return std::unexpected(std::move(saved).error());
  return *std::move(entries);
}

bool reconcile_installed_addons(std::vector<NativeRegistryEntry>& entries, PackageFolders& folders,
                                const std::vector<CommunityTarget>& targets) {
  // A package has one record.
  std::set<PackagePlace> recorded;
  const auto is_repeated = [&](const auto& entry) { return !recorded.insert(place_of(entry)).second; };
  bool changed = std::erase_if(entries, is_repeated) > 0;

  // A package that stands in its folder is what the folder says.
  const auto copied = find_copied(entries);
  std::unordered_set<std::string> standing;
  for (auto& entry : entries) {
    auto& folder = folders[place_of(entry)];
    if (folder.kind == PackageFolder::managed) changed |= refresh(entry, std::move(folder.entry), targets);
    if (folder.kind == PackageFolder::untrusted) changed |= std::exchange(entry.integrity_state, "repair") != "repair";
    if (folder.kind > PackageFolder::away) standing.insert(entry.installation_id);
  }

  // One without a record gets one.
  for (auto& [place, folder] : folders) {
    if (folder.kind != PackageFolder::managed || recorded.contains(place)) continue;
    standing.insert(folder.entry.installation_id);
    entries.push_back(std::move(folder.entry));
    changed = true;
  }

  // The record of one that may return stays, since its manual depends on it, unless the user has moved the add-on
  // meanwhile. One that was copied before has not moved.
  const auto is_stale = [&](const NativeRegistryEntry& entry) {
    const auto kind = folders[place_of(entry)].kind;
    const bool has_moved = standing.contains(entry.installation_id) && !copied.contains(entry.installation_id);
    return kind == PackageFolder::gone || (kind == PackageFolder::away && has_moved);
  };
  return std::erase_if(entries, is_stale) > 0 || changed;
}

}  // namespace hub
