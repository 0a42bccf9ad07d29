#include "operations/quarantine_folder.hpp"

#include "operations/managed_folder.hpp"

namespace hub {
namespace {

/// A mount point: rename() to its parent would fail with EXDEV.
bool is_root_of_disk(const fs::path& folder) {
  const auto here = inspect(folder), above = inspect(folder.parent_path());
  return here && above && here->device != above->device;
}

}  // namespace

Result<fs::path> move_folder_to_quarantine(const fs::path& community_folder, std::string_view name) {
  const auto root =
      (is_root_of_disk(community_folder) ? community_folder : community_folder.parent_path()) / "_talvena-quarantine";
  auto place = free_stamped_path(root, name);
  if (!place) return fail("Unable to allocate a quarantine folder.");
  TRY(create_folders(root).or_say("Unable to create quarantine folder: "));
  TRY(move_no_replace(community_folder / name, *place).or_say("Unable to move folder to quarantine: "));
  return *std::move(place);
}

}  // namespace hub
