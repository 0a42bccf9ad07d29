#include "operations/quarantine_folder.hpp"

#include <cerrno>

#include "operations/community_hold.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_journal.hpp"

namespace hub {
namespace {

/// EXDEV: a bind mount has its parent's device number, but no rename leaves it. ELOOP, ENOTDIR, EEXIST: the quarantine
/// is a link or a file.
bool is_unusable_place(const Failure& failure) {
  const int code = failure.system_code;
  return code == EACCES || code == EPERM || code == EROFS || code == EXDEV || code == ELOOP || code == ENOTDIR ||
         code == EEXIST;
}

Result<fs::path> move_to_quarantine_in(const fs::path& parent, const fs::path& folder) {
  const auto root = parent / quarantine_name;
  const auto name = folder.filename().string();
  const auto work_folder = parse_work_folder_name(name);
  auto place = free_stamped_path(root, work_folder ? work_folder->package_name : name);
  if (!place) return fail("Unable to allocate a quarantine folder.");
  TRY(create_folders(root).or_say("Unable to create quarantine folder: "));
  auto moved = move_no_replace(folder, *place).or_say("Unable to move folder to quarantine: ");
  if (!moved) ignore(remove_empty_folder(root), "it stays when it holds something");
  TRY(std::move(moved));
  return *std::move(place);
}

std::optional<std::string> version_of(const fs::path& package) {
  const auto manifest = read_package_manifest(package);
  return manifest ? manifest->text("package_version") : std::nullopt;
}

/// Nothing of it is the Hub's, but for a manifest that tells of its adoption.
bool is_own_copy_of_another_version(const ReplaceableFiles& files, const Leftover& leftover) {
  if (files.has_inventory()) return false;
  const auto version = version_of(leftover.folder);
  return version && version != version_of(leftover.successor);
}

/// Whether nothing is left.
bool remove_replaceable_files(const Leftover& leftover) {
  const ReplaceableFiles files(leftover);
  if (is_own_copy_of_another_version(files, leftover)) return false;
  const auto is_manifest = [](const std::string& file) { return file == install_manifest_name; };
  // It goes last: after an interruption, the rest is judged by it.
  return remove_from_tree(leftover.folder,
                          [&](const auto& file) { return !is_manifest(file) && files.contains(file); }) ||
         remove_from_tree(leftover.folder, is_manifest);
}

}  // namespace

Result<fs::path> try_quarantine_parents(const fs::path& community_folder,
                                        const std::function<Result<fs::path>(const fs::path&)>& move_below) {
  if (!is_mount_point(community_folder)) {
    auto place = move_below(community_folder.parent_path());
    if (place || !is_unusable_place(place.error())) return place;
  }
  return move_below(community_folder);
}

Result<fs::path> move_folder_to_quarantine(const fs::path& community_folder, const fs::path& folder) {
  TRY(auto place, try_quarantine_parents(community_folder, [&](const fs::path& parent) {
        return move_to_quarantine_in(parent, community_folder / folder);
      }));
  quarantine_paths().push_back(utf8_text(place));
  return place;
}

Result<void> quarantine_if_present(const fs::path& package_folder) {
  TRY(const auto found, inspect_if_present(package_folder));
  if (found) TRY(move_folder_to_quarantine(package_folder.parent_path(), package_folder));
  return {};
}

Result<void> discard_leftover(const fs::path& community_folder, const Leftover& leftover) {
  TRY(const auto status, inspect_if_present(leftover.folder));
  if (!status) return {};
  if (status->kind == EntryKind::folder) {
    if (remove_replaceable_files(leftover)) return {};
    // Whoever copies the rest back would mislead the Hub with it.
    ignore(remove_file_if_present(leftover.folder / install_manifest_name), "in a read-only folder it comes along");
  }
  TRY(move_folder_to_quarantine(community_folder, leftover.folder));
  return {};
}

bool discard_backups(const fs::path& community_folder, std::vector<Leftover> backups) {
  std::erase_if(backups, [](const Leftover& backup) { return !path_exists(backup.folder).value_or(true); });
  const bool flushed = backups.empty() || flush_volume(community_folder);
  bool all = !backups.empty();
  for (const auto& backup : backups)
    all &= (flushed ? discard_leftover(community_folder, backup) : quarantine_if_present(backup.folder)).has_value();
  return all;
}

std::vector<std::string>& quarantine_paths() {
  thread_local std::vector<std::string> paths;
  return paths;
}

}  // namespace hub
