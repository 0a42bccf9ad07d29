#include "operations/package_recovery.hpp"

#include <algorithm>
#include <ranges>
#include <set>
#include <unordered_set>

#include "base/limits.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_history.hpp"
#include "operations/quarantine_folder.hpp"

namespace hub {
namespace {

// ---- by the journal ------------------------------------------------------------------------------------------------

struct InterruptedFolders {
  fs::path community, package;
  std::optional<fs::path> staging, backup;  // only when they exist
};

Result<std::optional<DurableOperationJournal>> read_journal(const fs::path& file, std::string_view package_name) {
  TRY(auto journal,
      read_record_file<DurableOperationJournal>(file, limits::operation_journal,
                                                {.read = "Unable to read interrupted operation journal: ",
                                                 .invalid = "Unable to parse interrupted operation journal: "}));
  if (journal &&
      (journal->schema_version != DurableOperationJournal().schema_version || journal->package_name != package_name))
    return fail("Interrupted operation journal does not match this package.");
  return journal;
}

Result<std::optional<fs::path>> existing_folder(const fs::path& community, const std::optional<std::string>& name,
                                                std::string_view prefix) {
  if (!name) return std::nullopt;
  TRY(auto folder, journal_child_path(community, *name, prefix));
  TRY(const bool exists, has_community_subdirectory(community, folder));
  return exists ? std::optional(std::move(folder)) : std::nullopt;
}

Result<InterruptedFolders> recorded_folders(const fs::path& community, const DurableOperationJournal& journal) {
  InterruptedFolders folders{community, community / journal.package_name, {}, {}};
  TRY(folders.staging, existing_folder(community, journal.staging_name, installing_prefix));
  const bool uninstall = journal.operation_kind == journal_kind::uninstall;
  TRY(folders.backup, existing_folder(community, journal.backup_name, uninstall ? uninstall_prefix : backup_prefix));
  return folders;
}

/// The stage may be older than what is on disk, so the folders decide: the staging folder moves in as a whole, and
/// brings its install manifest with it. A manifest alone proves nothing, since the user may have copied a package in.
Result<bool> is_deployed(const InterruptedFolders& folders, std::string_view stage) {
  if (folders.staging) return false;
  if (stage == journal_stage::deployed) return true;  // and may have been removed since
  TRY(const auto manifest,
      inspect_if_present(folders.package / install_manifest_name).or_say("Unable to inspect recovered package: "));
  return manifest && manifest->kind == EntryKind::file;
}

// The next two answer whether the operation is over. It is not while its backup is out of reach.

Result<bool> recover_install(const InterruptedFolders& folders, DurableOperationJournal& journal) {
  bool over = !journal.backup_name || folders.staging;
  if (folders.backup) {
    TRY(const bool deployed, is_deployed(folders, journal.stage));
    if (deployed) {
      journal.stage = journal_stage::deployed;
      over = discard_backups(folders.community, {{*folders.backup, folders.package}});
    } else {
      // Whatever stands there, somebody else has put there meanwhile.
      TRY(quarantine_if_present(folders.package).or_say("Unable to remove incomplete recovered package: "));
      TRY(move_no_replace(*folders.backup, folders.package)
              .or_say("Unable to restore interrupted installation backup: "));
      over = true;
    }
  }
  if (folders.staging) TRY(remove_tree(*folders.staging).or_say("Unable to clear recovered staging folder: "));
  return over;
}

Result<bool> recover_uninstall(const InterruptedFolders& folders, bool committed) {
  if (!folders.backup) return !committed && is_present(folders.package / install_manifest_name);  // it moves last
  if (committed) {
    ignore(remove_empty_package_directories(folders.package), "empty folders do no harm");
    return discard_backups(folders.community, {{*folders.backup}});
  }
  TRY(restore_managed_files_from_backup(*folders.backup, folders.package));
  TRY(remove_tree(*folders.backup).or_say("Unable to clear recovered uninstall backup: "));
  return true;
}

Result<void> recover_by_journal(const fs::path& community, const LockedPackage& package, const fs::path& file,
                                std::string_view outcome = "recovered") {
  TRY(auto journal, read_journal(file, package.name));
  if (!journal) return {};
  const bool is_aside = file.filename() != operation_journal_name;
  TRY(const auto folders, recorded_folders(community, *journal));
  if (is_aside && !folders.backup && !folders.staging) return {};
  const bool install = journal->operation_kind == journal_kind::install;
  if (!install && journal->operation_kind != journal_kind::uninstall)
    return fail("Unsupported interrupted operation kind.");
  const auto recovered = install ? recover_install(folders, *journal)
                                 : recover_uninstall(folders, journal->stage == journal_stage::committed);
  const bool over = recovered.value_or(true);
  if (!recovered) {
    if (recovered.error().system_code || !folders.backup) return std::unexpected(recovered.error());
    TRY(quarantine_if_present(*folders.backup));  // the package has changed too much since
  }
  if (over) {
    ignore(append_operation_history(package.operation_folder, *journal, outcome), "it never stops an operation");
    return remove_file_if_present(file).or_say("Unable to clear operation journal: ");
  }
  TRY(write_operation_journal(package.operation_folder, *journal, file.filename()));  // the disk may show a later stage
  return is_aside ? Result<void>() : set_journal_aside(file);
}

Result<void> recover_by_journals(const fs::path& community, const LockedPackage& package) {
  for (const auto& file : list_set_aside_journals(package.operation_folder))
    ignore(recover_by_journal(community, package, file), "it blocks nothing");
  return recover_by_journal(community, package, package.operation_folder / operation_journal_name);
}

// ---- without a journal ---------------------------------------------------------------------------------------------

/// Looks into the journals of the package and of all bundles. An unreadable one may name any folder.
bool is_named_in_a_journal(const LockedPackage& package, const std::string& work_folder) {
  const auto names_it = [quoted = fmt::format("\"{}\"", work_folder)](const fs::path& file) {
    const auto text = read_file(file, limits::bundle_journal);
    return text ? text->contains(quoted) || !parse_json(*text) : !is_not_found(text.error());
  };
  std::vector<fs::path> states{package.operation_folder};
  const auto bundles = package.operation_folder.parent_path() / bundle_states_folder;
  for (const auto& entry : list_folder(bundles).value_or(std::vector<FolderEntry>()))
    states.push_back(bundles / entry.name);
  return std::ranges::any_of(states, [&](const fs::path& state) {
    auto journals = list_set_aside_journals(state);
    for (const auto& entry : list_folder(state).value_or(std::vector<FolderEntry>()))
      if (entry.name.ends_with(operation_journal_name)) journals.push_back(state / entry.name);
    return std::ranges::any_of(journals, names_it);
  });
}

/// An interrupted uninstall: the manifest moves last, and lists what has left the package.
bool was_moved_out_of(const fs::path& package, const fs::path& uninstalled) {
  const auto manifest = read_optional_json_document(package / install_manifest_name);
  const auto* const managed = manifest ? manifest->find<Json::Array>("managedFiles") : nullptr;
  const auto moved = inventory_managed_package_folder(uninstalled);
  if (!managed || !moved) return false;
  std::unordered_set<std::string> listed;
  for (const auto& path : *managed)
    if (path.if_text()) listed.insert(to_lower(*path.if_text()));
  return std::ranges::all_of(*moved, [&](const PackageFile& file) {
    return listed.contains(to_lower(utf8_text(package.filename() / file.path))) && !is_present(package / file.on_disk);
  });
}

struct FoundWorkFolder {
  WorkFolderName name;
  fs::path path;
};

/// Those of the package that no journal names, the latest first.
std::vector<FoundWorkFolder> find_unnamed_work_folders(const fs::path& community, const LockedPackage& package,
                                                       const std::vector<FolderEntry>& entries) {
  std::vector<FoundWorkFolder> found;
  for (const auto& entry : entries) {
    auto name = parse_work_folder_name(entry.name);
    if (name && name->package_name == package.name && entry.kind == EntryKind::folder &&
        !is_named_in_a_journal(package, entry.name))
      found.push_back({*std::move(name), community / entry.name});
  }
  std::ranges::sort(found, std::greater(), [](const FoundWorkFolder& folder) { return folder.name.stamp; });
  return found;
}

/// They may hold the only copy of the user's files: the journal was lost, or lies with another user's Hub.
Result<void> settle_unnamed_work_folders(const fs::path& community, const LockedPackage& package) {
  TRY(const auto entries, list_folder(community).or_say("Unable to inspect stale install staging: "));
  const auto found = find_unnamed_work_folders(community, package, entries);
  bool is_free = std::ranges::none_of(
      entries, [key = to_lower(package.name)](const FolderEntry& entry) { return to_lower(entry.name) == key; });
  const auto place = community / package.name;
  for (const auto& [name, folder] : found) {
    if (name.prefix == installing_prefix) continue;
    const auto is_its_update = [&](const FoundWorkFolder& other) {
      return other.name.prefix == installing_prefix && other.name.stamp <= name.stamp;
    };
    if (name.prefix == backup_prefix && is_free && std::ranges::any_of(found, is_its_update)) {
      TRY(move_no_replace(folder, place).or_say("Unable to restore interrupted installation backup: "));
      is_free = false;
    } else if (name.prefix == uninstall_prefix && was_moved_out_of(place, folder)) {
      TRY(restore_managed_files_from_backup(folder, place));
      TRY(remove_tree(folder).or_say("Unable to clear recovered uninstall backup: "));
    } else {
      discard_backups(community, {{folder, place}});  // what stays waits for the next one
    }
  }
  for (const auto& [name, folder] : found)
    if (name.prefix == installing_prefix)
      ignore(remove_tree(folder), "another user may own it, and nothing in it is the only copy");
  return {};
}

// ---- at the start --------------------------------------------------------------------------------------------------

/// The packages with a journal or a work folder. A package without a state folder belongs to the Hub of another user,
/// who gets a day to recover it himself.
Result<std::set<std::string>> find_interrupted_packages(const fs::path& community) {
  TRY(const auto target_folder, target_operation_folder(community));
  TRY(const auto entries, list_folder(community));
  const auto yesterday = time_stamp_17(now() - std::chrono::hours(24));
  std::set<std::string> names;
  for (const auto& entry : entries)
    if (auto work = parse_work_folder_name(entry.name);
        work && (work->stamp < yesterday || is_folder(target_folder / work->package_name)))
      names.insert(std::move(work->package_name));
  for (const auto& state : list_folder(target_folder).value_or(std::vector<FolderEntry>()))
    if (const auto folder = target_folder / state.name;
        is_present(folder / operation_journal_name) || !list_set_aside_journals(folder).empty())
      names.insert(state.name);
  return names;
}

Result<void> recover_unless_locked(const fs::path& community, const std::string& package_name, bool is_held) {
  TRY(const auto hold, hold_community(community));
  TRY(const auto locked, lock_packages_in_order(community, {package_name},
                                                fmt::format("startup-package-recovery-{}", unix_milliseconds())));
  return is_held ? recover_by_journals(community, locked.front()) : recover_packages(community, locked);
}

}  // namespace

Result<void> require_nothing_mounted_in(const fs::path& package_folder) {
  const auto mounted = find_mount_point_in(package_folder);
  if (!mounted) return {};
  return fail("Un autre disque ou dossier est monté dans cet add-on : {}. Démontez-le, puis réessayez.",
              utf8_text(*mounted));
}

Result<void> recover_packages(const fs::path& community_folder, const std::vector<LockedPackage>& packages) {
  for (const auto& package : packages) {
    TRY(require_nothing_mounted_in(community_folder / package.name));
    TRY(recover_by_journals(community_folder, package));
    TRY(settle_unnamed_work_folders(community_folder, package));
  }
  return {};
}

Result<void> recover_interrupted_packages(const fs::path& community_folder,
                                          const std::function<bool(const std::string&)>& is_held) {
  TRY(const auto names, find_interrupted_packages(community_folder));
  for (const auto& name : names)
    ignore(recover_unless_locked(community_folder, name, is_held(name)),
           "the next operation on the package tries again");
  return {};
}

Result<void> finish_operation(const fs::path& community_folder, const LockedPackage& package,
                              const DurableOperationJournal& journal,
                              std::unordered_map<std::string, EntryStatus> before_move) {
  if (!journal.backup_name || discard_backups(community_folder, {{.folder = community_folder / *journal.backup_name,
                                                                  .successor = community_folder / package.name,
                                                                  .before_move = std::move(before_move)}}))
    return end_operation_journal(package.operation_folder, journal, "completed");
  if (write_operation_journal(package.operation_folder, journal))
    ignore(set_journal_aside(package.operation_folder / operation_journal_name), "the next recovery does it");
  return {};
}

std::unexpected<Failure> undo_failed_operation(const fs::path& community_folder, const LockedPackage& package,
                                               Failure failure) {
  const auto file = package.operation_folder / operation_journal_name;
  if (const auto undone = recover_by_journal(community_folder, package, file, "rolled-back"); !undone)
    failure.message +=
        fmt::format("{} Rollback also failed: {}", failure.message.ends_with('.') ? "" : ".", undone.error().message);
  return std::unexpected(std::move(failure));
}

}  // namespace hub
