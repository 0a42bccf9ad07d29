#include "install/superseded_packages.hpp"

#include <algorithm>
#include <set>

#include "base/path_rules.hpp"
#include "candidates/candidate_guard.hpp"
#include "install/package_uninstall.hpp"
#include "operations/managed_files.hpp"
#include "platform/letter_case.hpp"
#include "platform/state_file.hpp"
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
bool is_same_folder(const fs::path& a, const fs::path& b) {
  std::error_code unavailable;
  return a == b || fs::equivalent(a, b, unavailable);
}

bool is_same_package(const NativeRegistryEntry& a, const NativeRegistryEntry& b) {
  return to_lower(a.package_name) == to_lower(b.package_name) && is_same_folder(a.target_path, b.target_path);
}

bool is_of_another_addon(const fs::path& folder, const std::string& addon_id) {
  const auto manifest = read_optional_json_document(folder / install_manifest_name);
  return manifest && manifest->text("id") != addon_id;
}

std::string name_in_community(const fs::path& community, const std::string& package_name) {
  return fmt::format("{}/{}", community_folder_name(community), package_name);
}

Result<void> uninstall(const NativeRegistryEntry& entry) {
  TRY(guard_private_channel_installation(entry.target_path, std::nullopt, {entry.package_name}));
  return uninstall_package(entry.target_path, entry.package_name, entry.installation_id);
}

}  // namespace

std::vector<std::string> find_copies_beside(const NativeRegistryEntry& installed) {
  std::vector<std::string> copies;
  for (const fs::path community : folders_to_clear(installed)) {
    if (is_same_folder(community, installed.target_path)) continue;
    const auto copy = child_in_any_case(community, installed.package_name);
    if (is_present(child_in_any_case(copy, "manifest.json")) && !is_of_another_addon(copy, installed.addon_id))
      copies.push_back(name_in_community(community, copy.filename().string()));
  }
  return copies;
}

std::vector<std::string> remove_superseded_packages(const NativeRegistryEntry& installed) {
  auto entries = list_registry_entries_without_files().value_or(std::vector<NativeRegistryEntry>());
  std::erase_if(entries, [&](const NativeRegistryEntry& entry) {
    return !ascii_case_insensitive_equals(entry.addon_id, installed.addon_id) ||
           entry.simulator_id != installed.simulator_id || is_same_package(entry, installed);
  });
  std::vector<std::string> left;
  const auto folders = entries.empty() ? std::set<std::string>() : folders_to_clear(installed);
  for (const auto& entry : entries) {
    const auto folder = fs::path(entry.target_path) / entry.package_name;
    // The listing drops the records of packages that are gone.
    if (!folders.contains(entry.target_path) || !is_present(folder / install_manifest_name)) continue;
    // An adopted package is the user's own copy, of which only the install manifest goes.
    if (!uninstall(entry) || is_present(folder / "manifest.json"))
      left.push_back(name_in_community(entry.target_path, entry.package_name));
  }
  for (auto& copy : find_copies_beside(installed))
    if (std::ranges::find(left, copy) == left.end()) left.push_back(std::move(copy));
  return left;
}

}  // namespace hub
