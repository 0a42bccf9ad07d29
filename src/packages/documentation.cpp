#include "packages/documentation.hpp"

#include <algorithm>

#include "base/digest.hpp"
#include "base/path_rules.hpp"
#include "base/uuid.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_lock.hpp"
#include "packages/documentation_rules.hpp"
#include "platform/external_open.hpp"
#include "platform/user_folders.hpp"
#include "registry/registry_updates.hpp"

namespace hub {
namespace {

constexpr std::string_view no_documentation = "This installation has no Creator documentation.";

bool is_documentation_of(const NativeRegistryEntry& entry, std::string_view addon_id, std::string_view version) {
  return ascii_case_insensitive_equals(entry.creator_addon_id.value_or(entry.addon_id), addon_id) &&
         ascii_case_insensitive_equals(entry.version, version);
}

// ---- for one installation ------------------------------------------------------------------------------------------

Result<NativeRegistryEntry> find_installation(const InstallationReference& wanted) {
  const auto id = parse_uuid(trim_white_space(wanted.installation_id));
  if (!id) return fail("Invalid installation identity.");
  TRY(auto found, list_registry_entries_without_files());
  std::erase_if(found, [&, key = format_uuid(*id)](const auto& entry) {
    return entry.installation_id != key || (wanted.target_token && entry.target_token != wanted.target_token);
  });
  if (found.empty()) return fail("Installation is no longer registered.");
  if (found.size() > 1) return fail("Installation identity is ambiguous.");
  return std::move(found.front());
}

struct InstalledDocumentation {
  fs::path folder;
  InstalledDocumentationManifest manifest;
};

/// Nothing when there is no folder; refuses one that is not this installation's.
Result<std::optional<InstalledDocumentation>> inspect_addon_documentation(const InstallationReference& wanted) {
  TRY(const auto entry, find_installation(wanted));
  TRY(auto folder, addon_documentation_folder(entry.creator_addon_id.value_or(entry.addon_id), entry.version));
  auto found = inspect(folder);
  if (!found && is_not_found(found.error())) return std::nullopt;
  TRY(const auto status, std::move(found).or_say("Unable to inspect Creator documentation folder: "));
  if (status.kind != EntryKind::folder) return fail("Creator documentation folder is unsafe.");
  TRY(const auto root, documentation_root_folder());
  TRY(resolve_community_subdirectory(root, folder));
  TRY(auto manifest, read_installed_documentation_manifest(folder));
  TRY(const auto checksum, normalize_sha256_value(entry.source_checksum));
  if (!is_documentation_of(entry, manifest.addon_id, manifest.version) || manifest.source_checksum != checksum)
    return fail("Creator documentation does not match this installation.");
  return InstalledDocumentation{std::move(folder), std::move(manifest)};
}

Result<void> check_unchanged(const fs::path& folder, const fs::path& file, const InstalledDocumentationFile& listed) {
  TRY(const auto status, inspect(file).or_say("Unable to inspect Creator documentation: "));
  if (status.kind != EntryKind::file || status.size != listed.size_bytes)
    return fail("Creator documentation file is unavailable or modified.");
  TRY(resolve_community_subdirectory(folder, file.parent_path()));
  TRY(const auto hashed, hash_file_with_size(file));
  if (hashed.sha256 != listed.sha256 || hashed.size != status.size)
    return fail("Creator documentation file has been modified.");
  return {};
}

// ---- unreferenced documentation ------------------------------------------------------------------------------------

struct DocumentationFolder {
  std::string addon_id, version;
};

/// One read for all folders: the registry may be large, and the first command waits for this.
Result<std::vector<DocumentationFolder>> without_referenced(std::vector<DocumentationFolder> folders) {
  if (folders.empty()) return folders;
  TRY(const auto entries, list_registry_entries_without_files(/*only_whole=*/true));
  std::erase_if(folders, [&](const DocumentationFolder& folder) {
    return std::ranges::any_of(
        entries, [&](const auto& entry) { return is_documentation_of(entry, folder.addon_id, folder.version); });
  });
  return folders;
}

bool documentation_folder_matches_manifest(const fs::path& folder, const InstalledDocumentationManifest& manifest) {
  const auto inventory = inventory_managed_package_folder(folder);
  if (!inventory || inventory->size() != manifest.files.size() + 1) return false;
  const auto text = serialize_installed_documentation_manifest(manifest);
  if (read_file(folder / documentation_manifest_name, text.size()).value_or("") != text) return false;
  return std::ranges::all_of(manifest.files, [&](const InstalledDocumentationFile& listed) {
    const auto found = std::ranges::find(*inventory, listed.path, &PackageFile::path);
    if (found == inventory->end() || found->on_disk != listed.path) return false;
    const auto hashed = hash_file_with_size(join_relative_slash_path(folder, listed.path));
    return hashed && hashed->sha256 == listed.sha256 && hashed->size == listed.size_bytes;
  });
}

/// The folders that may be documentation, by name; whatever can't be read or isn't named so is skipped.
std::vector<std::string> folders_named(const fs::path& parent, std::string_view label) {
  std::vector<std::string> names;
  const auto entries = list_folder(parent);
  if (!entries) return names;
  for (const auto& entry : *entries)
    if (entry.kind == EntryKind::folder && !entry.name.starts_with('.') && validate_folder_name(entry.name, label))
      names.push_back(entry.name);
  return names;
}

/// Renames the folder away first, so that an interruption never leaves half of it in place, where no later install
/// could replace it. The next start empties the staging folder.
Result<void> remove_folder(const fs::path& staging, const fs::path& folder, const std::string& name) {
  const auto aside = staging / ("removed-" + name);
  TRY(create_folders(staging));
  TRY(remove_tree(aside));
  TRY(move_no_replace(folder, aside));
  return remove_tree(aside);
}

Result<void> remove_if_unchanged(const fs::path& root, const DocumentationFolder& unreferenced) {
  const auto& [addon_id, version] = unreferenced;
  TRY(const auto state, documentation_lock_path(addon_id, version));
  TRY(const auto lock, acquire_operation_lock(state, fmt::format("documentation-prune-{}-{}", addon_id, version)));
  const auto folder = root / addon_id / version;
  const auto manifest = read_installed_documentation_manifest(folder);
  if (!manifest || !ascii_case_insensitive_equals(manifest->addon_id, addon_id) ||
      !ascii_case_insensitive_equals(manifest->version, version) ||
      !documentation_folder_matches_manifest(folder, *manifest))
    return {};
  TRY(const auto still_unreferenced, without_referenced({unreferenced}));
  if (still_unreferenced.empty()) return {};
  return remove_folder(root / documentation_staging_name, folder, state.filename())
      .or_say("Unable to remove unreferenced Creator documentation: ");
}

}  // namespace

Result<std::optional<DocumentationListing>> list_addon_documentation(const InstallationReference& installation) {
  TRY(auto found, inspect_addon_documentation(installation));
  if (!found) return std::nullopt;
  auto& manifest = found->manifest;
  return DocumentationListing{std::move(manifest.addon_id), std::move(manifest.version), std::move(manifest.files)};
}

Result<void> open_addon_documentation(const InstallationReference& installation, std::string_view document_id) {
  if (!is_documentation_id(document_id)) return fail("Invalid documentation identity.");
  TRY(const auto found, inspect_addon_documentation(installation));
  if (!found) return fail("{}", no_documentation);
  const auto& files = found->manifest.files;
  const auto listed = std::ranges::find(files, document_id, &InstalledDocumentationFile::id);
  if (listed == files.end()) return fail("Documentation entry is unavailable.");
  const auto file = join_relative_slash_path(found->folder, listed->path);
  TRY(check_unchanged(found->folder, file, *listed));
  TRY(mark_documentation_file(found->folder, file));
  return open_in_explorer(file, "file");
}

Result<void> reveal_addon_documentation(const InstallationReference& installation) {
  TRY(const auto found, inspect_addon_documentation(installation));
  if (!found) return fail("{}", no_documentation);
  TRY(protect_documentation_files(found->folder, found->manifest.files));
  return open_in_explorer(found->folder);
}

Result<void> remove_unreferenced_documentation() {
  TRY(const auto root, documentation_root_folder());
  const auto status = inspect(root);
  if (!status && is_not_found(status.error())) return {};
  if (!status) return fail("Unable to inspect Creator documentation folder: {}", status.error().message);
  if (status->kind != EntryKind::folder) return fail("Creator documentation root must be a real directory.");
  TRY(list_folder(root).or_say("Unable to enumerate Creator documentation: "));
  std::vector<DocumentationFolder> folders;
  for (const auto& addon_id : folders_named(root, "add-on id"))
    for (auto& version : folders_named(root / addon_id, "version")) folders.push_back({addon_id, std::move(version)});
  TRY(const auto unreferenced, without_referenced(std::move(folders)));
  for (const auto& folder : unreferenced) TRY(remove_if_unchanged(root, folder));
  return {};
}

}  // namespace hub
