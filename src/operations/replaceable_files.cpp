#include "operations/replaceable_files.hpp"

#include <algorithm>
#include <array>
#include <span>

#include "base/path_rules.hpp"
#include "operations/managed_files.hpp"
#include "platform/letter_case.hpp"
#include "platform/state_file.hpp"

namespace hub {
namespace {

/// As manifests name it, in lower case.
std::string key_of(const std::string& path) { return to_lower(normalize_managed_relative_path(path).value_or(path)); }

Instant time_of(const Json& manifest, std::string_view key) {
  const auto text = manifest.text(key);
  return text ? parse_rfc3339(*text).value_or(Instant()) : Instant();
}

/// As far as a move lets one tell.
bool is_unchanged(const EntryStatus& before, const EntryStatus& after) {
  return before.inode == after.inode && before.size == after.size && before.modified == after.modified;
}

/// The same bytes, as far as the copy goes.
bool is_beginning_of(const fs::path& copy, const fs::path& original) {
  auto shorter = FileReader::open(copy, /*link_refused=*/true), longer = FileReader::open(original, true);
  if (!shorter || !longer) return false;
  std::array<char, 64 * 1024> copied, expected;
  for (;;) {
    const auto size = shorter->read(copied.data(), copied.size());
    if (!size) return false;
    if (*size == 0) return true;
    const auto found = longer->read(expected.data(), *size);
    if (!found || !std::ranges::equal(std::span(copied).first(*size), std::span(expected).first(*found))) return false;
  }
}

}  // namespace

ReplaceableFiles::ReplaceableFiles(const Leftover& leftover) : leftover_(leftover) {
  const auto manifest = read_optional_json_document(leftover.folder / install_manifest_name);
  const auto* const inventory = manifest ? manifest->find<Json::Array>("managedFileInventory") : nullptr;
  if (!inventory) return;
  unpacked_from_ = time_of(*manifest, "unpackedFrom");
  unpacked_until_ = time_of(*manifest, "unpackedUntil");
  installed_.reserve(inventory->size());
  for (const auto& file : *inventory) {
    const auto path = file.text("path"), sha256 = file.text("sha256");
    const auto* const size = file.find<std::uint64_t>("sizeBytes");
    if (path && sha256 && size) installed_[key_of(path->substr(path->find('/') + 1))] = {*sha256, *size};
  }
}

bool ReplaceableFiles::contains(const std::string& file) const {
  const auto path = leftover_.folder / file;
  const auto status = inspect(path);
  if (!status || status->kind != EntryKind::file) return false;
  if (to_lower(file) == "layout.json" && has_inventory()) return true;
  const auto installed = installed_.find(key_of(file));
  const bool is_listed = installed != installed_.end() && installed->second.size == status->size;
  if (is_listed && is_untouched(file, *status)) return true;
  const bool is_installed = is_listed && hash_file_with_size(path).value_or(HashedFile()) == installed->second;
  if (!is_installed && !stands_in_successor(file, *status)) return false;
  // A program may have saved the file while it was read.
  const auto after = inspect(path);
  return after && is_unchanged(*status, *after) && after->changed == status->changed;
}

/// Another change time tells of a change, but also of a copy, a hard link or a file system without change times. The
/// install manifest's own times would not do instead: in a copied folder, they are later than an edit.
bool ReplaceableFiles::is_untouched(const std::string& file, const EntryStatus& status) const {
  const auto before = leftover_.before_move.find(file);
  const bool has_moved = before != leftover_.before_move.end() && is_unchanged(before->second, status);
  const auto changed = has_moved ? before->second.changed : status.changed;
  return unpacked_from_ <= changed && changed < unpacked_until_;
}

bool ReplaceableFiles::stands_in_successor(const std::string& file, const EntryStatus& status) const {
  if (leftover_.successor.empty()) return false;
  // The user's files enter the new version's folders, which may differ from the old ones in letter case.
  const auto other = child_in_any_case(leftover_.successor, file);
  const auto found = inspect(other);
  if (!found || found->kind != EntryKind::file) return false;
  // Without a second link, it is this very file by another path.
  if (found->device == status.device && found->inode == status.inode) return status.hard_links > 1;
  return (found->size == status.size || (leftover_.may_hold_cut_copies && found->size > status.size)) &&
         is_beginning_of(leftover_.folder / file, other);
}

}  // namespace hub
