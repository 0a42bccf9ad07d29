#include "registry/install_manifest.hpp"

#include <algorithm>
#include <unordered_set>

#include "base/digest.hpp"
#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "base/settings.hpp"

namespace hub {
namespace {

constexpr std::string_view manifest_label = "Talvena install manifest";
constexpr std::string_view inventory_label = "Talvena install manifest inventory entry";

/// The older spelling counts only where the newer one is absent, whatever that holds.
std::optional<std::string> text_of(const Json& manifest, std::string_view key, std::string_view older) {
  return manifest.text(manifest.find(key) ? key : older);
}

Result<std::vector<std::string>> read_managed_files(const Json& manifest) {
  const auto* elements = manifest.find<Json::Array>("managedFiles");
  if (!elements) return fail("Talvena install manifest managedFiles must be an array.");
  std::vector<std::string> files;
  files.reserve(elements->size());
  for (const auto& element : *elements) {
    const auto* text = element.if_text();
    if (!text) return fail("Talvena install manifest managedFiles entry must be a string.");
    auto path = normalize_managed_relative_path(*text);
    if (!path) return fail("Talvena install manifest contains an unsafe managed file.");
    files.push_back(*std::move(path));
  }
  return files;
}

Result<std::vector<ManagedFileInventoryEntry>> read_managed_file_inventory(const Json& manifest,
                                                                           std::string_view package_name) {
  const auto* elements = manifest.find<Json::Array>("managedFileInventory");
  std::vector<ManagedFileInventoryEntry> inventory;
  if (!elements) return inventory;
  inventory.reserve(elements->size());
  const auto prefix = std::string(package_name) + '/';
  std::unordered_set<std::string> seen;
  for (const auto& element : *elements) {
    if (!element.if_object()) return fail("Talvena install manifest inventory entry must be an object.");
    TRY(const auto text, require_manifest_string(element, "path", inventory_label));
    auto path = normalize_managed_relative_path(text);
    if (!path) return fail("Talvena install manifest inventory contains an unsafe path.");
    if (!path->starts_with(prefix)) return fail("Talvena install manifest inventory path is outside the package.");
    if (!seen.insert(collision_key(*path)).second)
      return fail("Talvena install manifest inventory contains duplicate paths.");
    TRY(const auto digest, require_manifest_string(element, "sha256", inventory_label));
    TRY(auto sha256, normalize_sha256_value(digest));
    const auto* size = element.find<std::uint64_t>("sizeBytes");
    if (!size) return fail("Talvena install manifest inventory sizeBytes must be an integer.");
    inventory.push_back({*std::move(path), std::move(sha256), *size});
  }
  return inventory;
}

}  // namespace

Result<std::vector<std::string>> read_managed_file_manifest(const fs::path& package_folder,
                                                            std::string_view package_name) {
  constexpr std::string_view unreadable = "Unable to read managed-file manifest: ";
  TRY(const auto bytes, read_file(package_folder / install_manifest_name, limits::install_manifest).or_say(unreadable));
  if (!is_valid_utf8(bytes)) return fail("{}stream did not contain valid UTF-8", unreadable);
  TRY(const auto manifest, parse_json(bytes).or_say("Unable to parse managed-file manifest: "));
  const auto* elements = manifest.find<Json::Array>("managedFiles");
  if (!elements) return fail("Safe update or uninstall requires a managedFiles inventory.");

  const auto prefix = std::string(package_name) + '/';
  std::vector<std::string> files;
  std::unordered_set<std::string> seen;
  for (const auto& element : *elements) {
    const auto* text = element.if_text();
    if (!text) return fail("Managed-file inventory contains a non-string path.");
    if (!text->starts_with(prefix)) return fail("Managed-file path belongs to another package: {}.", *text);
    auto path = normalize_managed_relative_path(std::string_view(*text).substr(prefix.size()));
    if (!path) return fail("Unsafe managed-file path: {}.", *text);
    if (seen.insert(to_lower(*path)).second) files.push_back(*std::move(path));
  }
  if (std::ranges::find(files, install_manifest_name) == files.end())
    return fail("Managed-file inventory does not include its install manifest.");
  return files;
}

std::optional<std::string> read_manifest_installation_id(const Json* manifest) {
  return manifest ? manifest->text("installationId") : std::nullopt;
}

Result<NativeRegistryEntry> registry_entry_from_install_manifest(const InstallationPlace& place,
                                                                 std::string_view package_name, const Json& manifest) {
  if (!manifest.if_object()) return fail("Talvena install manifest root must be an object.");
  NativeRegistryEntry entry;
  TRY(entry.addon_id, require_manifest_string(manifest, "id", manifest_label));
  TRY(entry.version, require_manifest_string(manifest, "version", manifest_label));
  TRY(entry.package_name, require_manifest_string(manifest, "packageName", manifest_label));
  if (entry.package_name != package_name) return fail("Talvena install manifest package name does not match folder.");
  TRY(entry.managed_files, read_managed_files(manifest));
  TRY(entry.managed_file_inventory, read_managed_file_inventory(manifest, package_name));

  entry.installed_at = text_of(manifest, "installedAt", "adoptedAt").value_or("unknown");
  entry.checked_at = now_rfc3339();
  entry.target_name = place.target_name;
  entry.mode = settings::native_mode;
  entry.source_checksum = manifest.text("checksum").value_or("unknown");
  entry.cache_path = manifest.text("cachePath");
  const auto* hit = manifest.find<bool>("cacheHit");
  entry.cache_hit = hit && *hit;
  entry.target_path = utf8_text(place.community);
  entry.target_token = place.target_token;
  entry.simulator_id = place.simulator_id;

  entry.installation_id = read_manifest_installation_id(&manifest).value_or("");
  if (trim_white_space(entry.installation_id).empty())
    entry.installation_id = derive_installation_id(entry.addon_id, entry.target_path, package_name);
  entry.creator_publication_id = text_of(manifest, "creatorPublicationId", "publicationId");
  entry.creator_addon_id = manifest.text("creatorAddonId");
  if (!entry.creator_addon_id && entry.creator_publication_id) entry.creator_addon_id = entry.addon_id;
  entry.creator_addon_version_id = text_of(manifest, "creatorAddonVersionId", "addonVersionId");
  entry.catalog_id = manifest.text("catalogId");
  if (const auto* sequence = manifest.find<std::uint64_t>("catalogSequence")) entry.catalog_sequence = *sequence;
  entry.package_profile = text_of(manifest, "packageProfile", "formatVersion");
  return entry;
}

}  // namespace hub
