#include "install/package_uninstall.hpp"

#include <algorithm>
#include <unordered_map>

#include "base/path_rules.hpp"
#include "install/package_folders.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_folder.hpp"
#include "operations/package_recovery.hpp"
#include "operations/replaceable_files.hpp"
#include "packages/documentation.hpp"
#include "registry/install_manifest.hpp"
#include "registry/registry_updates.hpp"

namespace hub {
namespace {

/// Older manifests hold no installation id, which is derived then.
std::optional<std::string> manifest_installation_identity(const fs::path& community, const std::string& package_name) {
  const auto manifest = read_optional_json_document(community / package_name / install_manifest_name);
  if (!manifest) return std::nullopt;
  if (auto written = read_manifest_installation_id(&*manifest)) return written;
  const auto* addon_id = manifest->find<std::string>("id");
  return addon_id ? std::optional(derive_installation_id(*addon_id, utf8_text(community), package_name)) : std::nullopt;
}

/// The managed files that are still there, as the disk spells them: the deepest first, and the install manifest last.
Result<std::vector<std::string>> find_managed_files(const fs::path& package, const std::string& package_name) {
  TRY(const auto managed, read_managed_file_manifest(package, package_name));
  std::vector<std::string> found, elsewhere;
  for (const auto& path : managed) {
    TRY(const bool exists, path_exists(package / path).or_say("Unable to inspect managed file: "));
    (exists ? found : elsewhere).push_back(path);
  }
  if (!elsewhere.empty()) {  // deleted, or respelled by a copy through another file system
    std::unordered_map<std::string, std::string> spellings;
    for (auto& file : inventory_managed_package_folder(package).value_or(std::vector<PackageFile>()))
      spellings.emplace(to_lower(file.path), std::move(file.on_disk));
    for (const auto& path : elsewhere)
      if (const auto spelled = spellings.find(to_lower(path)); spelled != spellings.end())
        found.push_back(spelled->second);
  }
  std::ranges::stable_sort(found, std::greater(), [](const auto& path) {
    return path == install_manifest_name ? -1 : std::ranges::count(path, '/');
  });
  return found;
}

Result<std::optional<EntryStatus>> inspect_managed(const fs::path& file, const std::string& path) {
  TRY(const auto status, inspect_if_present(file).or_say("Unable to inspect managed file: "));
  if (!status || status->kind == EntryKind::file) return status;
  return fail("Refusing to uninstall unsupported managed entry: {}.", path);
}

/// Moves the managed files into a rollback folder, commits, and only then discards them, under the package's journal.
class Removal {
 public:
  Removal(const fs::path& community, const LockedPackage& locked, const std::string& operation_id,
          const std::string& rollback_name)
      : community_(community),
        package_(community / locked.name),
        rollback_(community / rollback_name),
        locked_(locked),
        journal_{.operation_id = operation_id,
                 .operation_kind = journal_kind::uninstall,
                 .package_name = locked.name,
                 .backup_name = rollback_name} {}

  Result<void> run(const std::vector<std::string>& files) {
    if (auto committed = move_out(files); !committed)
      return undo_failed_operation(community_, locked_, std::move(committed).error());
    ignore(remove_empty_package_directories(package_), "empty folders do no harm");
    return finish_operation(community_, locked_, journal_, std::move(before_move_));
  }

 private:
  Result<void> move_out(const std::vector<std::string>& files) {
    TRY(advance_operation_journal(locked_.operation_folder, journal_, journal_stage::moving_managed_files));
    TRY(create_folders(rollback_).or_say("Unable to create uninstall rollback folder: "));
    fs::path checked_parent;  // files of one folder follow each other
    for (const auto& path : files) {
      const auto source = package_ / path, destination = rollback_ / path;
      if (source.parent_path() != checked_parent) {
        checked_parent = source.parent_path();
        TRY(resolve_community_subdirectory(package_, checked_parent));
        TRY(create_managed_directory(rollback_, destination.parent_path()));
      }
      TRY(const auto status, inspect_managed(source, path));
      if (status) before_move_.emplace(path, *status);
      TRY(move_no_replace_unflushed(source, destination).or_say("Unable to move managed file during uninstall: "));
    }
    TRY(flush_volume(community_).or_say("Unable to flush moved managed files: "));
    return advance_operation_journal(locked_.operation_folder, journal_, journal_stage::committed);
  }

  const fs::path community_, package_, rollback_;
  const LockedPackage& locked_;
  DurableOperationJournal journal_;
  std::unordered_map<std::string, EntryStatus> before_move_;
};

/// On a full disk, there is no room for a journal. What can be brought back is deleted in place; then the rest can
/// leave. If there is still no room for that, it stays as the user's own. The manifest goes last: after an
/// interruption, the package is still listed and can be uninstalled again.
Result<void> uninstall_from_full_disk(const fs::path& package, const std::vector<std::string>& files,
                                      const auto& remove) {
  for (const auto& path : files) TRY(inspect_managed(package / path, path));
  const Leftover leftover{package};
  const ReplaceableFiles replaceable(leftover);
  std::vector<std::string> left;
  for (const auto& path : files) {
    if (!is_present(package / path)) continue;
    if (path == install_manifest_name || !replaceable.contains(path)) left.push_back(path);
    else TRY(remove_file(package / path).or_say("Unable to delete managed file: "));
  }
  if (left.size() > 1) {
    auto removed = remove(left);
    if (removed || !is_disk_full(removed.error())) return removed;
  }
  TRY(flush_volume(package.parent_path()).or_say("Unable to flush deleted managed files: "));
  TRY(remove_file_if_present(package / install_manifest_name).or_say("Unable to delete managed file: "));
  ignore(remove_empty_package_directories(package), "empty folders do no harm");
  return {};
}

}  // namespace

Result<void> uninstall_package(const fs::path& community_folder, const std::string& package_name,
                               const std::optional<std::string>& installation_id) {
  TRY(validate_package_name(package_name));
  TRY(const auto community, resolve_community_folder(community_folder));
  const auto operation_id = make_operation_id("uninstall", package_name);
  TRY(const auto hold, hold_community(community));
  TRY(const auto locked, lock_packages_in_order(community, {package_name}, operation_id));
  TRY(recover_packages(community, locked));

  TRY(const bool present, has_community_subdirectory(community, community / package_name));
  if (present) {
    if (installation_id && installation_id != manifest_installation_identity(community, package_name))
      return fail("The requested installation identity does not match this package target.");
    TRY(const auto files, find_managed_files(community / package_name, package_name));
    TRY(const auto rollback_name, reserve_folder_name(community, uninstall_prefix, package_name));
    const auto remove = [&](const std::vector<std::string>& listed) -> Result<void> {
      auto removed = Removal(community, locked.front(), operation_id, rollback_name).run(listed);
      if (!removed && is_disk_full(removed.error())) TRY(recover_packages(community, locked));
      return removed;
    };
    auto removed = remove(files);
    if (!removed && is_disk_full(removed.error()))
      removed = uninstall_from_full_disk(community / package_name, files, remove);
    TRY(removed);
  }
  TRY(record_finished_change(community, {}, {package_name}));
  ignore(remove_unreferenced_documentation(), "what stays is removed another time");
  return {};
}

}  // namespace hub
