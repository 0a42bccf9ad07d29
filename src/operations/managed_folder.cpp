#include "operations/managed_folder.hpp"

#include <algorithm>

#include "base/path_rules.hpp"

namespace hub {
namespace {

/// The components without those that mean nothing: "." and doubled separators.
std::vector<fs::path> components(const fs::path& path) {
  std::vector<fs::path> found;
  std::ranges::copy_if(path, std::back_inserter(found),
                       [](const fs::path& part) { return !part.empty() && part != "."; });
  return found;
}

/// The components of `path` after those of `root`; nothing when it begins otherwise.
std::optional<std::vector<fs::path>> below(const fs::path& root, const fs::path& path) {
  const auto start = components(root);
  auto all = components(path);
  if (all.size() < start.size() || !std::equal(start.begin(), start.end(), all.begin())) return std::nullopt;
  all.erase(all.begin(), all.begin() + static_cast<std::ptrdiff_t>(start.size()));
  return all;
}

}  // namespace

Result<void> require_real_directory(const fs::path& folder, std::string_view label) {
  TRY(const auto status, inspect(folder).or_say(fmt::format("Unable to inspect {}: ", label)));
  if (status.kind != EntryKind::folder) return fail("{} must be a real directory, not a link or reparse point.", label);
  return {};
}

bool is_mount_point(const fs::path& folder) {
  const auto here = inspect(folder), above = inspect(folder.parent_path());
  return here && above && here->device != above->device;
}

Result<void> create_managed_directory(const fs::path& root, const fs::path& target) {
  TRY(require_real_directory(root, "managed root"));
  const auto levels = below(root, target);
  if (!levels) return fail("Managed directory escaped its root.");
  auto folder = root;
  for (const auto& level : *levels) {
    if (level == "..") return fail("Unsafe managed directory component.");
    folder /= level;
    if (!is_present(folder)) TRY(create_folder(folder).or_say("Unable to create managed directory: "));
    TRY(require_real_directory(folder, "managed directory"));
  }
  return {};
}

Result<void> resolve_community_subdirectory(const fs::path& root, const fs::path& folder) {
  TRY(require_real_directory(root, "Community target"));
  const auto levels = below(root, folder);
  if (!levels) return fail("Directory escaped the Community target.");
  auto level_path = root;
  for (const auto& level : *levels) {
    if (level == "..") return fail("Unsafe directory component under Community.");
    level_path /= level;
    TRY(require_real_directory(level_path, "Community subdirectory"));
  }
  return {};
}

Result<bool> has_community_subdirectory(const fs::path& root, const fs::path& folder) {
  TRY(const bool exists, path_exists(folder).or_say("Unable to inspect Community subdirectory: "));
  if (exists) TRY(resolve_community_subdirectory(root, folder));
  return exists;
}

Result<void> remove_community_subdirectory(const fs::path& root, const fs::path& folder, std::string_view what) {
  TRY(const bool exists, has_community_subdirectory(root, folder));
  return exists ? remove_tree(folder).or_say(what) : Result<void>();
}

Result<ResolvedPackageFolder> resolve_existing_package_folder(const fs::path& community_folder,
                                                              std::string_view package_name) {
  TRY(auto name, validate_package_name(package_name));
  const auto package_folder = community_folder / name;
  if (!is_present(community_folder)) return fail("Community folder does not exist.");
  if (!is_folder(community_folder)) return fail("Community target is not a folder.");
  if (!is_present(package_folder)) return fail("Package folder does not exist.");
  if (!is_folder(package_folder)) return fail("Package target is not a folder.");
  TRY(resolve_community_subdirectory(community_folder, package_folder));
  TRY(auto real_community, canonical_path(community_folder).or_say("Unable to resolve target folder: "));
  TRY(auto real_package, canonical_path(package_folder).or_say("Unable to resolve package folder: "));
  if (!below(real_community, real_package)) return fail("Refusing to use a folder outside the Community target.");
  return ResolvedPackageFolder{std::move(real_community), std::move(real_package), std::move(name)};
}

std::optional<fs::path> free_stamped_path(const fs::path& folder, std::string_view start) {
  const auto stamp = time_stamp_17();
  for (int counter = 0; counter < 100; ++counter) {
    auto path = folder / fmt::format("{}-{}-{}", start, stamp, counter);
    if (!is_present(path)) return path;
  }
  return std::nullopt;
}

Result<fs::path> journal_child_path(const fs::path& root, std::string_view name, std::string_view prefix) {
  if (name.empty() || !name.starts_with(prefix) || name.find_first_of(std::string_view("/\\\0", 3)) != name.npos ||
      name.find("..") != name.npos)
    return fail("Unsafe path in interrupted operation journal.");
  return root / name;
}

}  // namespace hub
