#include "packages/simulator_layout.hpp"

#include <algorithm>
#include <unordered_set>

#include "base/path_rules.hpp"
#include "platform/state_file.hpp"

namespace hub {
namespace {

constexpr std::size_t max_manifest_bytes = 4194304, max_layout_bytes = 67108864;

Result<void> check_manifest(const Json& manifest, const std::optional<std::string>& version) {
  if (!manifest.if_object()) return fail("MSFS manifest.json root must be an object.");
  const auto* format = manifest.find("manifest_version");
  if (format && !format->if_unsigned()) return fail("MSFS manifest.json manifest_version must be an integer.");
  for (const auto* key : {"package_version", "title", "creator", "content_type", "minimum_game_version"})
    TRY(require_manifest_string(manifest, key, "MSFS manifest.json"));
  if (version && *manifest.find<std::string>("package_version") != *version)
    return fail("MSFS manifest.json package_version does not match the signed publication version.");
  return {};
}

bool is_simulator_file(std::string_view path) {
  return ascii_case_insensitive_equals(path, "manifest.json") || ascii_case_insensitive_equals(path, "layout.json");
}

/// The simulator ignores letter case, so the package may spell the name otherwise.
fs::path find_simulator_file(const fs::path& package_folder, std::string_view name,
                             const ManagedFileInventory& inventory) {
  for (const auto& file : inventory) {
    const auto path = std::string_view(file.path).substr(file.path.find('/') + 1);
    if (ascii_case_insensitive_equals(path, name)) return package_folder / path;
  }
  return package_folder / name;
}

struct UnpackedFile {
  std::string path;
  std::uint64_t size = 0;
};
/// By their collision keys, without the simulator's two files.
using UnpackedFiles = std::unordered_map<std::string, UnpackedFile>;

Result<UnpackedFiles> index_inventory(const ManagedFileInventory& inventory) {
  UnpackedFiles files;
  files.reserve(inventory.size());
  std::unordered_set<std::string> own;
  for (const auto& file : inventory) {
    const auto slash = file.path.find('/');
    if (slash == file.path.npos) return fail("Managed inventory path has no package root.");
    auto path = normalize_managed_relative_path(std::string_view(file.path).substr(slash + 1));
    if (!path) return fail("Managed inventory contains an unsafe path.");
    auto key = collision_key(*path);
    const bool is_new = is_simulator_file(*path)
                            ? own.insert(std::move(key)).second
                            : files.emplace(std::move(key), UnpackedFile{*std::move(path), file.size_bytes}).second;
    if (!is_new) return fail("Managed inventory contains duplicate or case/Unicode-colliding paths.");
  }
  return files;
}

std::optional<std::string> normalize_layout_path(std::string path) {
  std::ranges::replace(path, '\\', '/');
  return normalize_managed_relative_path(path);
}

/// `listed` holds the collision keys of the entries so far.
Result<void> check_layout_entry(const Json& entry, const UnpackedFiles& files, bool strict,
                                std::unordered_set<std::string>& listed) {
  constexpr auto label = "MSFS layout.json content entry";
  if (!entry.if_object()) return fail("{} must be an object.", label);
  TRY(const auto written, require_manifest_string(entry, "path", label));
  const auto path = normalize_layout_path(written);
  if (!path) return fail("MSFS layout.json contains unsafe path: {}.", written);
  if (is_simulator_file(*path)) return fail("MSFS layout.json must not inventory manifest.json or layout.json.");
  const auto [key, is_new] = listed.insert(collision_key(*path));
  if (!is_new) return fail("MSFS layout.json contains duplicate or case/Unicode-colliding path: {}.", *path);
  const auto* size = entry.find<std::uint64_t>("size");
  if (!size) return fail("MSFS layout.json size must be a non-negative integer: {}.", *path);
  const auto found = files.find(*key);
  if (found == files.end() || (strict && found->second.path != *path))
    return fail("MSFS layout.json inventories a file absent from the package: {}.", *path);
  if (found->second.size != *size)
    return fail("MSFS layout.json size mismatch for {}: declared {}, actual {}.", *path, *size, found->second.size);
  return {};
}

Result<void> check_layout(const Json& layout, const UnpackedFiles& files, bool strict) {
  const auto* content = layout.find<Json::Array>("content");
  if (!content) return fail("MSFS layout.json content must be an array.");
  if (content->size() > max_package_entries) return fail("MSFS layout.json contains too many entries.");
  std::unordered_set<std::string> listed;
  listed.reserve(content->size());
  for (const auto& entry : *content) TRY(check_layout_entry(entry, files, strict, listed));
  if (!strict || listed.size() == files.size()) return {};
  const auto left_out = std::ranges::find_if(files, [&](const auto& file) { return !listed.contains(file.first); });
  return fail("MSFS layout.json does not inventory package file: {}.", left_out->second.path);
}

}  // namespace

Result<void> validate_msfs_package_layout(const fs::path& package_folder, const std::optional<std::string>& version,
                                          const ManagedFileInventory& inventory) {
  const auto read = [&](std::string_view name, std::size_t max_size) {
    return read_bounded_json_file(find_simulator_file(package_folder, name, inventory), max_size,
                                  fmt::format("MSFS {}", name));
  };
  TRY(const auto manifest, read("manifest.json", max_manifest_bytes));
  TRY(check_manifest(manifest, version));
  TRY(const auto layout, read("layout.json", max_layout_bytes));
  TRY(const auto files, index_inventory(inventory));
  return check_layout(layout, files, version.has_value());
}

}  // namespace hub
