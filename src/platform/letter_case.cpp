#include "platform/letter_case.hpp"

#include "platform/files.hpp"

namespace hub {

fs::path AnyCaseFinder::find(fs::path folder, const fs::path& relative) {
  if (relative.empty()) return folder;
  if (is_present(folder / relative)) return folder / relative;
  for (auto name : relative) {
    if (!is_present(folder / name)) {
      const auto [first, end] = list(folder).equal_range(to_lower(name.native()));
      if (std::distance(first, end) == 1) name = first->second;
    }
    folder /= name;
  }
  return folder;
}

const AnyCaseFinder::Spellings& AnyCaseFinder::list(const fs::path& folder) {
  const auto [listing, is_new] = listings_.try_emplace(folder.native());
  if (is_new)
    for (const auto& entry : list_folder(folder).value_or(std::vector<FolderEntry>()))
      listing->second.emplace(to_lower(entry.name), entry.name);
  return listing->second;
}

}  // namespace hub
