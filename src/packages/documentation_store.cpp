#include "packages/documentation_store.hpp"

#include <algorithm>
#include <unordered_set>

#include "base/digest.hpp"
#include "base/path_rules.hpp"
#include "operations/managed_folder.hpp"
#include "packages/documentation_rules.hpp"
#include "platform/state_file.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

using namespace std::string_view_literals;

constexpr auto schema = "talvena-installed-documentation-1"sv;
constexpr std::size_t max_manifest_bytes = 1048576, max_zone_bytes = 4096;
constexpr auto zone_attribute = "Zone.Identifier"sv;

Result<std::string> read_manifest_text(const fs::path& file) {
  return read_state_file(file, max_manifest_bytes,
                         {.inspect = "Unable to inspect Creator documentation manifest: ",
                          .not_regular = "Creator documentation manifest must be a regular file.",
                          .too_large = "Creator documentation manifest exceeds the size limit.",
                          .read = "Unable to read Creator documentation manifest: "});
}

Result<void> check_files(const std::vector<InstalledDocumentationFile>& files) {
  std::unordered_set<std::string> ids, paths;
  std::uint64_t total = 0;
  for (const auto& file : files) {
    if (!is_documentation_id(file.id) || !ids.insert(ascii_lower(file.id)).second)
      return fail("Creator documentation manifest contains an invalid id.");
    if (!is_normalized_path(file.path)) return fail("Creator documentation manifest contains an unsafe path.");
    if (!is_passive_documentation_path(file.path) || !paths.insert(collision_key(file.path)).second ||
        file.size_bytes > max_document_bytes || !is_documentation_role(file.role) ||
        !is_documentation_title(file.title))
      return fail("Creator documentation manifest contains an invalid file.");
    TRY(normalize_sha256_value(file.sha256));
    total += file.size_bytes;
  }
  if (total > max_documentation_bytes) return fail("Creator documentation manifest exceeds the total size limit.");
  return {};
}

/// The document's path inside the folder, component by component; empty when it lies elsewhere.
fs::path path_inside(const fs::path& folder, const fs::path& document) {
  const auto [rest, inside] = std::ranges::mismatch(folder, document);
  fs::path path;
  if (rest == folder.end())
    for (auto part = inside; part != document.end(); ++part) path /= *part;
  return path;
}

Result<void> check_markable(const fs::path& folder, const fs::path& document) {
  const auto inside = path_inside(folder, document);
  if (inside.empty()) return fail("Creator documentation path is outside its folder.");
  if (!is_valid_utf8(inside.native())) return fail("Creator documentation path is invalid.");
  const auto path = normalize_managed_relative_path(inside.native());
  if (!path) return fail("Creator documentation path is unsafe.");
  if (!is_passive_documentation_path(*path)) return fail("Creator documentation format is not allowed.");
  TRY(resolve_community_subdirectory(folder, document.parent_path()));
  const auto found = inspect(document);
  if (!found) return fail("Creator documentation file is unavailable.");
  if (found->kind != EntryKind::file) return fail("Creator documentation file must be a regular file.");
  return {};
}

/// Fails on file systems without `user.` extended attributes.
Result<void> write_zone(const fs::path& document) {
  auto present = read_attribute(document, zone_attribute, max_zone_bytes + 1);
  if (!present && present.error().system_code == ERANGE) present = std::string(max_zone_bytes + 1, '?');
  TRY(present);
  return write_attribute(document, zone_attribute,
                         fmt::format("[ZoneTransfer]\r\nZoneId={}\r\n", documentation_zone_id(present->value_or(""))));
}

/// Whether the document is there, with no link on the way to it.
Result<bool> has_document(const fs::path& folder, std::string_view path) {
  auto level = folder;
  for (const auto& part : fs::path(path)) {
    level /= part;
    const auto found = inspect(level);
    if (!found && is_not_found(found.error())) return false;
    if (!found) return fail("Creator documentation path is unavailable.");
    if (found->kind == EntryKind::other) return fail("Creator documentation path must not contain a link.");
  }
  return true;
}

}  // namespace

Result<fs::path> addon_documentation_folder(std::string_view addon_id, std::string_view version) {
  TRY(const auto addon_name, validate_folder_name(addon_id, "add-on id"));
  TRY(const auto version_name, validate_folder_name(version, "version"));
  TRY(const auto root, documentation_root_folder());
  return root / addon_name / version_name;
}

Result<fs::path> documentation_lock_path(std::string_view addon_id, std::string_view version) {
  TRY(const auto root, documentation_root_folder());
  return root / documentation_states_name /
         sha256_lower_hex(fmt::format("talvena-documentation-lock-v1{0}{1}{0}{2}", '\0', addon_id, version));
}

InstalledDocumentationManifest build_installed_documentation_manifest(std::string addon_id, std::string version,
                                                                      std::string source_checksum,
                                                                      const CanonicalDocumentationBinding& files) {
  InstalledDocumentationManifest manifest{
      std::string(schema), std::move(addon_id), std::move(version), std::move(source_checksum), {}};
  for (const auto& file : files)
    manifest.files.push_back({file.id, file.path, file.role, file.title, file.sha256, file.byte_size});
  return manifest;
}

std::string serialize_installed_documentation_manifest(const InstalledDocumentationManifest& manifest) {
  return write_record(manifest, Layout::indented);
}

Result<InstalledDocumentationManifest> read_installed_documentation_manifest(const fs::path& folder) {
  TRY(const auto text, read_manifest_text(folder / documentation_manifest_name));
  TRY(auto manifest,
      parse_record<InstalledDocumentationManifest>(text).or_say("Creator documentation manifest is invalid: "));
  if (manifest.schema_version != schema || manifest.files.empty() || manifest.files.size() > max_documents)
    return fail("Creator documentation manifest is incompatible.");
  TRY(validate_folder_name(manifest.addon_id, "add-on id"));
  TRY(validate_folder_name(manifest.version, "version"));
  TRY(normalize_sha256_value(manifest.source_checksum));
  TRY(check_files(manifest.files));
  return manifest;
}

Result<void> mark_documentation_file(const fs::path& folder, const fs::path& document) {
  TRY(check_markable(folder, document));
  if (!write_zone(document))
    return fail(
        "Impossible de protéger ce document avant son ouverture. Utilisez un dossier Documentation sur un disque NTFS "
        "accessible en écriture.");
  return {};
}

Result<void> protect_documentation_files(const fs::path& folder, const std::vector<InstalledDocumentationFile>& files) {
  TRY(require_real_directory(folder, "Creator documentation root"));
  for (const auto& file : files) {
    if (!is_normalized_path(file.path)) return fail("Creator documentation path is unsafe.");
    TRY(const bool present, has_document(folder, file.path));
    if (present) TRY(mark_documentation_file(folder, join_relative_slash_path(folder, file.path)));
  }
  return {};
}

}  // namespace hub
