#include "operations/managed_files.hpp"

#include <algorithm>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "operations/managed_folder.hpp"
#include "platform/folder_tree.hpp"
#include "platform/letter_case.hpp"

namespace hub {
namespace {

/// From one package folder to another. Files come by path, so that each folder on the way is tested and made once for
/// all that it holds.
class ParentFolders {
 public:
  ParentFolders(const fs::path& from, const fs::path& to) : from_(from), to_(to) {}
  Result<void> prepare(const fs::path& source, const fs::path& destination) {
    auto parent = source.parent_path();
    if (parent == ready_) return {};
    TRY(resolve_community_subdirectory(from_, parent));
    TRY(create_missing(parent, destination.parent_path()));
    TRY(resolve_community_subdirectory(to_, destination.parent_path()));
    ready_ = std::move(parent);
    return {};
  }

 private:
  /// Both lie equally deep in their packages.
  Result<void> create_missing(const fs::path& original, const fs::path& folder) const {
    if (folder == to_ || is_present(folder)) return {};
    TRY(create_missing(original.parent_path(), folder.parent_path()));
    return create_folder_like(original, folder).or_say("Unable to create managed directory: ");
  }

  const fs::path &from_, &to_;
  fs::path ready_;
};

/// The same content has already come back: the copy in the backup is one too many.
Result<void> drop_identical_copy(const fs::path& source, const fs::path& destination, const std::string& path) {
  TRY(const auto kept, hash_file_with_size(source));
  TRY(const auto found, hash_file_with_size(destination));
  if (kept.sha256 != found.sha256) return fail("Cannot recover managed file because destination changed: {}.", path);
  return remove_file(source).or_say("Unable to clear recovered duplicate: ");
}

Result<void> remove_if_empty(const fs::path& folder) {
  TRY(const auto entries, list_folder(folder).or_say("Unable to inspect empty directory: "));
  return entries.empty() ? remove_empty_folder(folder).or_say("Unable to remove empty directory: ") : Result<void>();
}

}  // namespace

std::optional<Json> read_package_manifest(const fs::path& package_folder) {
  const auto bytes = read_file(child_in_any_case(package_folder, "manifest.json"), limits::install_manifest);
  if (!bytes) return {};
  constexpr std::string_view mark = "\xEF\xBB\xBF";
  auto manifest = parse_json(std::string_view(*bytes).substr(bytes->starts_with(mark) ? mark.size() : 0));
  if (!manifest) return {};
  return *std::move(manifest);
}

Result<std::vector<PackageFile>> inventory_managed_package_folder(const fs::path& package_folder) {
  TRY(require_real_directory(package_folder, "managed package root"));
  TRY(auto tree, list_tree(package_folder, {.list = "Unable to inventory managed folder: ",
                                            .other = "Symbolic links are not supported in managed package folders"}));
  std::vector<PackageFile> files;
  for (auto& on_disk : tree.files) {
    auto text = utf8_text(on_disk);
    auto path = normalize_managed_relative_path(text);
    files.push_back({path ? *std::move(path) : std::move(text), std::move(on_disk)});
  }
  std::ranges::sort(files, {}, &PackageFile::path);
  return files;
}

Result<std::vector<PackageFile>> inventory_managed_folder_except(const fs::path& package_folder,
                                                                 std::span<const std::string> excluded) {
  std::unordered_map<std::string, std::string_view> names;
  for (const auto& path : excluded) names.emplace(to_lower(path), path);
  TRY(const auto files, inventory_managed_package_folder(package_folder));
  // Asked of the listing, since the disk itself may ignore letter case.
  const auto is_listed = [&](std::string_view name) {
    const auto same_path = std::ranges::equal_range(files, name, {}, &PackageFile::path);
    return std::ranges::find(same_path, name, &PackageFile::on_disk) != same_path.end();
  };
  std::vector<PackageFile> others;
  std::ranges::copy_if(files, std::back_inserter(others), [&](const PackageFile& file) {
    const auto found = names.find(to_lower(file.path));
    return found == names.end() || (file.on_disk != found->second && is_listed(found->second));
  });
  return others;
}

Result<void> preserve_unmanaged_user_files(const fs::path& previous_package, const fs::path& staging,
                                           std::span<const std::string> managed) {
  TRY(require_real_directory(previous_package, "previous package"));
  TRY(require_real_directory(staging, "install staging"));
  TRY(const auto user_files, inventory_managed_folder_except(previous_package, managed));
  if (user_files.empty()) return {};
  // The simulator ignores letter case, so that a name differing by it alone would hide one of the two files.
  std::unordered_set<std::string> brought;
  TRY(const auto new_files, inventory_managed_package_folder(staging));
  for (const auto& file : new_files) brought.insert(to_lower(file.path));

  ParentFolders parents(previous_package, staging);
  AnyCaseFinder finder;  // likewise, it enters only one of two folders that differ in case
  for (const auto& file : user_files) {
    const auto source = previous_package / file.on_disk;
    const auto destination = finder.find(staging, fs::path(file.on_disk).parent_path()) / source.filename();
    if (brought.contains(to_lower(file.path)) || is_present(destination))
      return fail("Update would overwrite unmanaged user file: {}.", file.path);
    TRY(const auto status, inspect(source).or_say("Unable to inspect unmanaged user file: "));
    if (status.kind != EntryKind::file)
      return fail("Refusing to preserve linked or unsupported user file: {}.", file.path);
    TRY(parents.prepare(source, destination));
    // A program that has the file open goes on writing to it, so it is linked where the file system allows that.
    if (!link_file(source, destination))
      TRY(copy_file_to_free_place(source, destination)
              .or_say(fmt::format("Unable to preserve user file {}: ", file.path)));
  }
  return {};
}

Result<void> restore_managed_files_from_backup(const fs::path& backup, const fs::path& package_folder) {
  TRY(require_real_directory(backup, "rollback backup"));
  TRY(const bool exists, path_exists(package_folder).or_say("Unable to inspect recovered package: "));
  if (!exists) {
    TRY(require_real_directory(package_folder.parent_path(), "Community target"));
    TRY(create_folder(package_folder).or_say("Unable to recreate package directory: "));
  }
  TRY(require_real_directory(package_folder, "recovered package"));
  TRY(const auto files, inventory_managed_package_folder(backup));
  ParentFolders parents(backup, package_folder);
  // Moved only once none is in the way: with the manifest back, the user's own copies would count as managed.
  std::vector<const PackageFile*> missing;
  for (const auto& file : files) {
    const auto source = backup / file.on_disk, destination = package_folder / file.on_disk;
    TRY(parents.prepare(source, destination));
    TRY(const auto status, inspect(source).or_say("Unable to inspect rollback source: "));
    if (status.kind != EntryKind::file) return fail("Unsafe rollback source: {}.", file.path);
    TRY(const auto taken, inspect_if_present(destination).or_say("Unable to inspect rollback destination: "));
    if (taken) {
      if (taken->kind != EntryKind::file) return fail("Unsafe rollback destination: {}.", file.path);
      TRY(drop_identical_copy(source, destination, file.path));
    } else {
      missing.push_back(&file);
    }
  }
  for (const auto* file : missing)
    TRY(move_no_replace_unflushed(backup / file->on_disk, package_folder / file->on_disk)
            .or_say(fmt::format("Unable to restore managed file {}: ", file->path)));
  return flush_volume(package_folder).or_say("Unable to flush restored managed files: ");
}

Result<void> remove_empty_package_directories(const fs::path& folder) {
  TRY(const auto status, inspect_if_present(folder).or_say("Unable to inspect cleanup path: "));
  if (!status) return {};
  constexpr std::string_view linked = "Refusing to traverse a linked cleanup path";
  if (status->kind != EntryKind::folder) return fail("{}.", linked);
  TRY(const auto tree, list_tree(folder, {.list = "Unable to inspect directory cleanup: ", .other = linked}));
  for (const auto& inner : tree.folders | std::views::reverse) TRY(remove_if_empty(folder / inner));
  return remove_if_empty(folder);
}

}  // namespace hub
