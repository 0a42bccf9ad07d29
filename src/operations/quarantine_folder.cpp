#include "operations/quarantine_folder.hpp"

#include <cerrno>

#include "operations/community_hold.hpp"
#include "operations/managed_folder.hpp"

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
  // Without its dot a backup shows in a file manager.
  auto place = free_stamped_path(root, name.starts_with(".talvena-") ? name.substr(1) : name);
  if (!place) return fail("Unable to allocate a quarantine folder.");
  TRY(create_folders(root).or_say("Unable to create quarantine folder: "));
  auto moved = move_no_replace(folder, *place).or_say("Unable to move folder to quarantine: ");
  if (!moved) ignore(remove_empty_folder(root), "it stays when it holds something");
  TRY(std::move(moved));
  return *std::move(place);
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

bool dispose_of_backups(const fs::path& community_folder, const std::vector<fs::path>& backups) {
  auto present = backups;
  std::erase_if(present, [](const fs::path& backup) { return !path_exists(backup).value_or(true); });
  const bool flushed = present.empty() || flush_volume(community_folder);
  bool gone = !present.empty();
  for (const auto& backup : present)
    if (!flushed || !remove_community_subdirectory(community_folder, backup, ""))
      gone &= move_folder_to_quarantine(community_folder, backup).has_value();
  return gone;
}

}  // namespace hub
