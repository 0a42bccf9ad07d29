#include "operations/package_recovery.hpp"

#include <algorithm>
#include <set>

#include "base/limits.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_history.hpp"
#include "operations/operation_journal.hpp"
#include "operations/operation_lock.hpp"
#include "operations/quarantine_folder.hpp"

namespace hub {
namespace {

struct InterruptedFolders {
  fs::path community, package;
  std::optional<fs::path> staging;
  std::optional<fs::path> backup;  // only when it exists
};

Result<std::optional<DurableOperationJournal>> read_journal(const fs::path& folder, std::string_view package_name) {
  TRY(auto journal,
      read_record_file<DurableOperationJournal>(folder / operation_journal_name, limits::operation_journal,
                                                {.read = "Unable to read interrupted operation journal: ",
                                                 .invalid = "Unable to parse interrupted operation journal: "}));
  if (journal &&
      (journal->schema_version != DurableOperationJournal().schema_version || journal->package_name != package_name))
    return fail("Interrupted operation journal does not match this package.");
  return journal;
}

Result<InterruptedFolders> recorded_folders(const fs::path& community, const DurableOperationJournal& journal) {
  InterruptedFolders folders{community, community / journal.package_name, {}, {}};
  if (journal.staging_name) {
    TRY(folders.staging, journal_child_path(community, *journal.staging_name, installing_prefix));
  }
  if (journal.backup_name) {
    const auto prefix = journal.operation_kind == journal_kind::uninstall ? uninstall_prefix : backup_prefix;
    TRY(auto backup, journal_child_path(community, *journal.backup_name, prefix));
    TRY(const bool exists, has_community_subdirectory(community, backup));
    if (exists) folders.backup = std::move(backup);
  }
  return folders;
}

/// The stage may be older than what is on disk, so the folders decide: the staging folder moves in as a whole, and
/// brings its install manifest with it. A manifest alone proves nothing, since the user may have copied a package in.
Result<bool> is_deployed(const InterruptedFolders& folders) {
  constexpr std::string_view what = "Unable to inspect recovered package: ";
  TRY(const auto manifest, inspect_if_present(folders.package / install_manifest_name).or_say(what));
  if (!manifest || manifest->kind != EntryKind::file) return false;
  if (!folders.staging) return true;
  TRY(const bool still_staged, path_exists(*folders.staging).or_say(what));
  return !still_staged;
}

Result<void> recover_install(const InterruptedFolders& folders) {
  if (folders.backup) {
    TRY(const bool deployed, is_deployed(folders));
    if (deployed) {
      TRY(dispose_of_backups(folders.community, {*folders.backup}));
    } else {
      // Whatever stands there, somebody else has put there meanwhile.
      TRY(quarantine_if_present(folders.package).or_say("Unable to remove incomplete recovered package: "));
      TRY(move_no_replace(*folders.backup, folders.package)
              .or_say("Unable to restore interrupted installation backup: "));
    }
  }
  if (!folders.staging) return {};
  return remove_community_subdirectory(folders.community, *folders.staging,
                                       "Unable to clear recovered staging folder: ");
}

Result<void> recover_uninstall(const InterruptedFolders& folders, bool committed) {
  if (!folders.backup) return {};
  if (committed) {
    ignore(remove_empty_package_directories(folders.package), "empty folders do no harm");
    return dispose_of_backups(folders.community, {*folders.backup});
  }
  TRY(restore_managed_files_from_backup(*folders.backup, folders.package));
  return remove_tree(*folders.backup).or_say("Unable to clear recovered uninstall backup: ");
}

Result<void> recover_folders(const fs::path& community, const DurableOperationJournal& journal) {
  TRY(const auto folders, recorded_folders(community, journal));
  if (journal.operation_kind == journal_kind::install) return recover_install(folders);
  if (journal.operation_kind != journal_kind::uninstall) return fail("Unsupported interrupted operation kind.");
  return recover_uninstall(folders, journal.stage == journal_stage::committed);
}

/// The package's name in that of a staging folder, which ends in a time stamp of 17 digits and a counter from 0 to 99.
std::optional<std::string> package_staged_in(std::string_view name) {
  const auto all_digits = [](std::string_view part) {
    return !part.empty() && std::ranges::all_of(part, [](char c) { return c >= '0' && c <= '9'; });
  };
  const auto cut_last_part = [&] {
    const auto hyphen = name.rfind('-');
    if (hyphen == name.npos) return std::string_view();
    return std::exchange(name, name.substr(0, hyphen)).substr(hyphen + 1);
  };
  const auto counter = cut_last_part(), stamp = cut_last_part();
  const auto prefix = fmt::format("{}-", installing_prefix);
  if (!name.starts_with(prefix) || stamp.size() != 17 || !all_digits(stamp) || !all_digits(counter) ||
      counter.size() > (counter.starts_with('0') ? 1 : 2))
    return std::nullopt;
  return std::string(name.substr(prefix.size()));
}

Result<void> recover_unless_locked(const fs::path& community, const std::string& package_name) {
  TRY(const auto folder, package_operation_folder(community, package_name));
  TRY(const auto hold, hold_community(community));
  TRY(const auto lock, acquire_operation_lock(folder, fmt::format("startup-package-recovery-{}", unix_milliseconds())));
  return recover_interrupted_operation(community, package_name, folder);
}

}  // namespace

Result<void> recover_interrupted_operation(const fs::path& community_folder, std::string_view package_name,
                                           const fs::path& operation_folder, std::string_view outcome) {
  TRY(const auto journal, read_journal(operation_folder, package_name));
  if (journal) {
    TRY(recover_folders(community_folder, *journal));
    TRY(end_operation_journal(operation_folder, *journal, outcome));
  }
  return remove_stale_install_staging(community_folder, package_name);
}

Result<void> recover_packages(const fs::path& community_folder, const std::vector<LockedPackage>& packages) {
  for (const auto& package : packages)
    TRY(recover_interrupted_operation(community_folder, package.name, package.operation_folder));
  return {};
}

std::unexpected<Failure> undo_failed_operation(const fs::path& community_folder, const LockedPackage& package,
                                               Failure failure) {
  const auto undone =
      recover_interrupted_operation(community_folder, package.name, package.operation_folder, "rolled-back");
  if (!undone)
    failure.message +=
        fmt::format("{} Rollback also failed: {}", failure.message.ends_with('.') ? "" : ".", undone.error().message);
  return std::unexpected(std::move(failure));
}

Result<void> recover_interrupted_packages(const fs::path& community_folder) {
  TRY(const auto target_folder, target_operation_folder(community_folder));
  TRY(const auto states, list_folder(target_folder));
  TRY(const auto entries, list_folder(community_folder));
  std::set<std::string> staged;
  for (const auto& entry : entries)
    if (auto name = package_staged_in(entry.name)) staged.insert(*std::move(name));
  // A staging folder without a state folder belongs to the Hub of another profile, whose lock this one cannot see.
  for (const auto& state : states)
    if (staged.contains(state.name) || is_present(target_folder / state.name / operation_journal_name))
      ignore(recover_unless_locked(community_folder, state.name), "the next operation on the package tries again");
  return {};
}

Result<void> remove_stale_install_staging(const fs::path& community_folder, std::string_view package_name) {
  TRY(const auto entries, list_folder(community_folder).or_say("Unable to inspect stale install staging: "));
  for (const auto& entry : entries) {
    if (package_staged_in(entry.name) != package_name) continue;
    if (entry.kind != EntryKind::folder) return fail("Refusing to remove an unexpected stale staging entry.");
    TRY(remove_tree(community_folder / entry.name).or_say("Unable to remove stale install staging: "));
  }
  return {};
}

}  // namespace hub
