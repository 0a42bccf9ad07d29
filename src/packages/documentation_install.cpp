#include "packages/documentation_install.hpp"

#include <algorithm>

#include "base/path_rules.hpp"
#include "operations/managed_folder.hpp"
#include "packages/documentation_rules.hpp"

namespace hub {
namespace {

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
  TRY(check_entry_content_policy(file.path, entry->size, entry->packed_size, install.mode));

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

}  // namespace

Result<void> install_creator_documentation(const DocumentationInstall& install) {
  ZipReader reader(install.archive);
  for (const auto& file : install.files) TRY(copy_document(install, file, reader));
  TRY(write_manifest(install));
  const auto addon_folder = install.folder.parent_path();
  TRY(create_folders(addon_folder).or_say("Unable to create add-on documentation folder: "));
  TRY(resolve_community_subdirectory(install.root, addon_folder));
  return move_no_replace(install.transaction_folder, install.folder)
      .or_say("Unable to publish Creator documentation: ");
}

}  // namespace hub
