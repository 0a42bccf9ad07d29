#include "operations/package_recovery.hpp"

#include <algorithm>

#include "base/limits.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_history.hpp"
#include "operations/operation_journal.hpp"
#include "operations/quarantine_folder.hpp"

namespace hub {
namespace {

struct InterruptedFolders {
  fs::path community, package;
  std::optional<fs::path> staging;
  std::optional<fs::path> backup;  // only when it exists
};

Result<DurableOperationJournal> read_journal(const fs::path& file, std::string_view package_name) {
  TRY(const auto text,
      read_file(file, limits::operation_journal).or_say("Unable to read interrupted operation journal: "));
  TRY(auto journal,
      parse_record<DurableOperationJournal>(text).or_say("Unable to parse interrupted operation journal: "));
  if (journal.schema_version != DurableOperationJournal().schema_version || journal.package_name != package_name)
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

/// The stage may be older than what stands on the disk, so the folders decide: folders move as a whole, and a new
/// version brings its install manifest with it.
Result<void> recover_install(const InterruptedFolders& folders) {
  if (folders.backup) {
    TRY(const auto manifest,
        inspect_if_present(folders.package / install_manifest_name).or_say("Unable to inspect recovered package: "));
    if (manifest && manifest->kind == EntryKind::file) {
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

/// A time stamp of 17 digits, a hyphen, and a counter from 0 to 99 as the Hub writes it.
bool is_stamp_and_counter(std::string_view text) {
  const auto all_digits = [](std::string_view part) {
    return std::ranges::all_of(part, [](char c) { return c >= '0' && c <= '9'; });
  };
  if (text.size() < 19 || text.size() > 20 || text[17] != '-') return false;
  const auto counter = text.substr(18);
  return all_digits(text.substr(0, 17)) && all_digits(counter) && (counter.size() == 1 || counter[0] != '0');
}

}  // namespace

Result<void> recover_interrupted_operation(const fs::path& community_folder, std::string_view package_name,
                                           const fs::path& operation_folder) {
  const auto file = operation_folder / operation_journal_name;
  TRY(const bool interrupted, path_exists(file).or_say("Unable to inspect interrupted operation journal: "));
  if (interrupted) {
    TRY(const auto journal, read_journal(file, package_name));
    TRY(recover_folders(community_folder, journal));
    TRY(end_operation_journal(operation_folder, journal, "recovered"));
  }
  return remove_stale_install_staging(community_folder, package_name);
}

Result<void> remove_stale_install_staging(const fs::path& community_folder, std::string_view package_name) {
  const auto prefix = fmt::format("{}-{}-", installing_prefix, package_name);
  TRY(const auto entries, list_folder(community_folder).or_say("Unable to inspect stale install staging: "));
  for (const auto& entry : entries) {
    const std::string_view name = entry.name;
    if (!name.starts_with(prefix) || !is_stamp_and_counter(name.substr(prefix.size()))) continue;
    if (entry.kind != EntryKind::folder) return fail("Refusing to remove an unexpected stale staging entry.");
    TRY(remove_tree(community_folder / name).or_say("Unable to remove stale install staging: "));
  }
  return {};
}

}  // namespace hub
