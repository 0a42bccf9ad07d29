#include "packages/documentation_install.hpp"

#include <unistd.h>

#include <algorithm>

#include "base/path_rules.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_lock.hpp"
#include "packages/documentation_rules.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

Result<void> check_documentation_archive_limits(const ZipArchive& archive) {
  PayloadTotals totals;
  for (const auto& entry : archive.entries()) {
    if (entry.unreadable_reason) return fail("Unable to inspect ZIP entry: {}", entry.unreadable_reason);
    if (entry.is_folder()) continue;
    TRY(check_entry_limits(entry.name, entry.size, entry.packed_size, ContentPolicyMode::simulator));
    TRY(add_entry_sizes(totals, entry.size, entry.packed_size));
  }
  return check_total_payload_limits(totals);
}

struct DocumentationInstall {
  const ZipArchive& archive;
  const CanonicalDocumentationBinding& files;
  const InstalledDocumentationManifest& manifest;
  fs::path transaction_folder;  // empty at first
  fs::path root, folder;        // the store, and the destination in it
};

struct CopiedDocument {
  std::string head, tail;  // its first and last bytes
  std::uint64_t size = 0;
  std::string sha256;
};

Result<CopiedDocument> copy_content(ZipReader& reader, FileWriter& target, std::uint64_t max_size) {
  CopiedDocument copied;
  Sha256 sum;
  for (;;) {
    TRY(const auto piece, reader.next().or_say("Unable to read Creator documentation: "));
    if (piece.empty()) break;
    copied.size += piece.size();
    if (copied.size > max_size) return fail("Creator documentation exceeds its canonical size.");
    copied.head += piece.substr(0, png_head_bytes - copied.head.size());
    copied.tail += piece.substr(piece.size() - std::min(piece.size(), png_tail_bytes));
    copied.tail.erase(0, copied.tail.size() - std::min(copied.tail.size(), png_tail_bytes));
    sum.add(piece);
    TRY(target.write(piece).or_say("Unable to write Creator documentation: "));
  }
  copied.sha256 = lower_hex(sum.finish());
  return copied;
}

bool is_as_signed(const CopiedDocument& copied, const CanonicalDocumentationFile& file) {
  const bool is_picture = documentation_extension_check(file.path, ".png");
  return !has_forbidden_signature(copied.head) && (!is_picture || is_png_frame(copied.head, copied.tail)) &&
         copied.size == file.byte_size && copied.sha256 == file.sha256;
}

Result<void> copy_document(const DocumentationInstall& install, const CanonicalDocumentationFile& file,
                           ZipReader& reader) {
  const auto* entry = install.archive.find(file.source);
  if (!entry || !reader.open(*entry))
    return fail("Creator documentation source is absent from the package: {}.", file.source);
  if (entry->link || entry->size != file.byte_size)
    return fail("Creator documentation source is unsafe or differs from its canonical binding: {}.", file.source);
  TRY(check_entry_content_policy(file.path, entry->size, entry->packed_size, ContentPolicyMode::simulator));

  const auto place = join_relative_slash_path(install.transaction_folder, file.path);
  TRY(create_managed_directory(install.transaction_folder, place.parent_path()));
  TRY(auto target,
      FileWriter::open(place, Opening::create_new).or_say("Unable to create Creator documentation file: "));
  TRY(const auto copied, copy_content(reader, target, file.byte_size));
  if (!is_as_signed(copied, file))
    return fail("Creator documentation content differs from its signed canonical binding: {}.", file.source);
  TRY(target.flush().or_say("Unable to flush Creator documentation: "));
  TRY(target.close().or_say("Unable to flush Creator documentation: "));
  return mark_documentation_file(install.transaction_folder, place);
}

Result<void> write_manifest(const DocumentationInstall& install) {
  TRY(auto target, FileWriter::open(install.transaction_folder / documentation_manifest_name, Opening::create_new)
                       .or_say("Unable to create Creator documentation manifest: "));
  TRY(target.write(serialize_installed_documentation_manifest(install.manifest))
          .or_say("Unable to write Creator documentation manifest: "));
  TRY(target.flush().or_say("Unable to flush Creator documentation manifest: "));
  return target.close().or_say("Unable to flush Creator documentation manifest: ");
}

/// False when the user has deleted some or all of it.
Result<bool> accept_installed(const fs::path& root, const fs::path& folder,
                              const InstalledDocumentationManifest& expected) {
  TRY(resolve_community_subdirectory(root, folder));
  if (!is_present(folder / documentation_manifest_name)) return false;
  TRY(const auto found, read_installed_documentation_manifest(folder));
  if (serialize_installed_documentation_manifest(found) != serialize_installed_documentation_manifest(expected))
    return fail("Creator documentation for this add-on version already exists with a different signed identity.");
  TRY(protect_documentation_files(folder, found.files));
  return std::ranges::all_of(found.files,
                             [&](const auto& file) { return is_present(join_relative_slash_path(folder, file.path)); });
}

Result<fs::path> create_transaction_folder(const fs::path& root, std::string_view addon_id) {
  TRY(create_folders(root).or_say("Unable to create Creator documentation folder: "));
  TRY(require_real_directory(root, "Creator documentation root"));
  const auto staging = root / documentation_staging_name;
  TRY(create_folders(staging).or_say("Unable to create Creator documentation staging: "));
  TRY(require_real_directory(staging, "Creator documentation staging root"));
  auto folder = staging / fmt::format("{}-{}-{}", addon_id, getpid(), unix_milliseconds());
  TRY(create_folder(folder).or_say("Unable to create Creator documentation transaction: "));
  return folder;
}

/// Puts back what the user has deleted, the manifest last. Everything else stays as it is.
Result<void> fill_folder(const DocumentationInstall& install) {
  std::vector<std::string> paths;
  for (const auto& file : install.files) paths.push_back(file.path);
  paths.emplace_back(documentation_manifest_name);
  for (const auto& path : paths) {
    const auto place = join_relative_slash_path(install.folder, path);
    if (is_present(place)) continue;
    TRY(create_managed_directory(install.folder, place.parent_path()));
    TRY(move_no_replace(join_relative_slash_path(install.transaction_folder, path), place)
            .or_say("Unable to publish Creator documentation: "));
  }
  return {};
}

Result<void> install_creator_documentation(const DocumentationInstall& install) {
  ZipReader reader(install.archive);
  for (const auto& file : install.files) TRY(copy_document(install, file, reader));
  TRY(write_manifest(install));
  const auto addon_folder = install.folder.parent_path();
  TRY(create_folders(addon_folder).or_say("Unable to create add-on documentation folder: "));
  TRY(resolve_community_subdirectory(install.root, addon_folder));
  if (is_present(install.folder)) return fill_folder(install);
  return move_no_replace(install.transaction_folder, install.folder)
      .or_say("Unable to publish Creator documentation: ");
}

}  // namespace

Result<void> ensure_creator_documentation(const ZipArchive& archive, const CanonicalDocumentationBinding& files,
                                          const std::string& addon_id, const std::string& version,
                                          const std::string& archive_sha256) {
  TRY(check_documentation_archive_limits(archive));
  TRY(const auto root, documentation_root_folder());
  TRY(const auto folder, addon_documentation_folder(addon_id, version));
  TRY(const auto state, documentation_lock_path(addon_id, version));
  TRY(const auto lock, acquire_operation_lock(state, fmt::format("documentation-{}-{}", addon_id, version)));
  const auto manifest = build_installed_documentation_manifest(addon_id, version, archive_sha256, files);
  TRY(const bool installed, path_exists(folder).or_say("Unable to inspect Creator documentation folder: "));
  if (installed) {
    TRY(const bool complete, accept_installed(root, folder, manifest));
    if (complete) return {};
  }
  TRY(const auto transaction, create_transaction_folder(root, addon_id));
  auto done = install_creator_documentation({archive, files, manifest, transaction, root, folder});
  ignore(remove_tree(transaction), "the next start removes it");
  return done;
}

Result<void> remove_abandoned_documentation_transactions() {
  TRY(const auto root, documentation_root_folder());
  const auto staging = root / documentation_staging_name, states = root / documentation_states_name;
  TRY(const bool exists, has_community_subdirectory(root, staging));
  TRY(const auto transactions, exists ? list_folder(staging) : std::vector<FolderEntry>());
  if (transactions.empty()) return {};
  // A transaction's name does not tell its lock. Its install has ended once each lock was free after the listing.
  for (const auto& state : list_folder(states).value_or(std::vector<FolderEntry>()))
    TRY(acquire_operation_lock(states / state.name, "documentation-cleanup"));
  for (const auto& transaction : transactions) TRY(remove_tree(staging / transaction.name));
  return {};
}

}  // namespace hub
