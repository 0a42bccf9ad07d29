#include "operations/quarantine_folder.hpp"

namespace hub {
namespace {

Result<fs::path> allocate_quarantine_folder(const fs::path& root, std::string_view name) {
  const auto stamp = time_stamp_17();
  for (int counter = 0; counter < 100; ++counter) {
    auto candidate = root / fmt::format("{}-{}-{}", name, stamp, counter);
    if (!is_present(candidate)) return candidate;
  }
  return fail("Unable to allocate a quarantine folder.");
}

}  // namespace

Result<fs::path> move_folder_to_quarantine(const fs::path& community_folder, std::string_view name) {
  // The root of a disk is its own parent.
  const auto root = community_folder.parent_path() / "_talvena-quarantine";
  TRY(auto place, allocate_quarantine_folder(root, name));
  TRY(create_folders(root).or_say("Unable to create quarantine folder: "));
  TRY(move_no_replace(community_folder / name, place).or_say("Unable to move folder to quarantine: "));
  return place;
}

}  // namespace hub
