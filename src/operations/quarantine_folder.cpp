#include "operations/quarantine_folder.hpp"

#include <cerrno>

#include "operations/community_hold.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_journal.hpp"

namespace hub {
namespace {

/// EXDEV: a bind mount has its parent's device number, but no rename leaves it. ELOOP: the quarantine is a link.
bool is_unusable_place(const Failure& failure) {
  const int code = failure.system_code;
  return code == EACCES || code == EPERM || code == EROFS || code == EXDEV || code == ELOOP;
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

/// False when something is left of it.
bool remove_backup(const fs::path& community_folder, const Backup& backup) {
  if (!backup.is_kept) return remove_community_subdirectory(community_folder, backup.folder, "").has_value();
  const auto version = version_of(backup.folder);
  if (backup.successor.empty() || !version || version != version_of(backup.successor)) return false;
  ignore(remove_files_found_in(backup.successor, backup.folder), "what stays goes to quarantine");
  return !path_exists(backup.folder).value_or(true);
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
  return try_quarantine_parents(community_folder, [&](const fs::path& parent) {
    return move_to_quarantine_in(parent, community_folder / folder);
  });
}

Result<void> quarantine_if_present(const fs::path& package_folder) {
  TRY(const auto found, inspect_if_present(package_folder));
  if (found) TRY(move_folder_to_quarantine(package_folder.parent_path(), package_folder));
  return {};
}

DisposedBackups dispose_of_backups(const fs::path& community_folder, std::vector<Backup> backups) {
  std::erase_if(backups, [](const Backup& backup) { return !path_exists(backup.folder).value_or(true); });
  const bool flushed = backups.empty() || flush_volume(community_folder);
  DisposedBackups disposed{.all = !backups.empty()};
  for (const auto& backup : backups) {
    if (flushed && remove_backup(community_folder, backup)) continue;
    const auto place = move_folder_to_quarantine(community_folder, backup.folder);
    if (place) disposed.quarantine_paths.push_back(utf8_text(*place));
    else disposed.all = false;
  }
  return disposed;
}

}  // namespace hub
