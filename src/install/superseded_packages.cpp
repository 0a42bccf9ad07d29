#include "install/superseded_packages.hpp"

#include <set>

#include "base/path_rules.hpp"
#include "candidates/candidate_guard.hpp"
#include "install/package_uninstall.hpp"
#include "operations/managed_files.hpp"
#include "registry/registry_updates.hpp"
#include "simulators/target_selection.hpp"

namespace hub {
namespace {

/// The installation's own folder and the one beside it, unless another simulator uses that one too. No add-on is signed
/// for both.
std::set<std::string> folders_to_clear(const NativeRegistryEntry& installed) {
  std::set<std::string> folders;
  const auto targets = detect_community_targets().value_or(std::vector<CommunityTarget>());
  const auto packages = fs::path(installed.target_path).parent_path();
  for (const auto& target : targets)
    if (fs::path(target.path).parent_path() == packages) folders.insert(target.path);
  for (const auto& target : targets)
    if (target.simulator_id != installed.simulator_id) folders.erase(target.path);
  folders.insert(installed.target_path);
  return folders;
}

/// A bind mount shows one Community folder under two paths.
bool is_same_package(const NativeRegistryEntry& a, const NativeRegistryEntry& b) {
  std::error_code unavailable;
  return to_lower(a.package_name) == to_lower(b.package_name) &&
         (a.target_path == b.target_path || fs::equivalent(a.target_path, b.target_path, unavailable));
}

Result<void> uninstall(const NativeRegistryEntry& entry) {
  TRY(guard_private_channel_installation(entry.target_path, std::nullopt, {entry.package_name}));
  return uninstall_package(entry.target_path, entry.package_name, entry.installation_id);
}

}  // namespace

std::vector<std::string> remove_superseded_packages(const NativeRegistryEntry& installed) {
  auto entries = list_registry_entries_without_files().value_or(std::vector<NativeRegistryEntry>());
  std::erase_if(entries, [&](const NativeRegistryEntry& entry) {
    return !ascii_case_insensitive_equals(entry.addon_id, installed.addon_id) ||
           entry.simulator_id != installed.simulator_id || is_same_package(entry, installed);
  });
  if (entries.empty()) return {};
  const auto folders = folders_to_clear(installed);
  std::vector<std::string> left;
  for (const auto& entry : entries) {
    const auto folder = fs::path(entry.target_path) / entry.package_name;
    // The listing drops the records of packages that are gone.
    if (!folders.contains(entry.target_path) || !is_present(folder / install_manifest_name)) continue;
    // An adopted package is the user's own copy, of which only the install manifest goes.
    if (!uninstall(entry) || is_present(folder / "manifest.json"))
      left.push_back(fmt::format("{}/{}", community_folder_name(entry.target_path), entry.package_name));
  }
  return left;
}

}  // namespace hub
