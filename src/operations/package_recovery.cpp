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
  std::optional<fs::path> staging, backup;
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
    const auto prefix = journal.operation_kind == "uninstall" ? uninstall_prefix : backup_prefix;
    TRY(folders.backup, journal_child_path(community, *journal.backup_name, prefix));
  }
  return folders;
}

/// The stage may be older than what stands on the disk, so the folders decide: folders move as a whole, and a new
/// version brings its install manifest with it.
Result<void> recover_install(const InterruptedFolders& folders) {
  if (folders.backup && is_present(*folders.backup)) {
    TRY(resolve_community_subdirectory(folders.community, *folders.backup));
    if (is_file(folders.package / install_manifest_name)) {
      TRY(remove_tree(*folders.backup).or_say("Unable to finalize recovered installation backup: "));
    } else {
      if (inspect(folders.package))  // somebody else put it there meanwhile
        TRY(move_folder_to_quarantine(folders.community, folders.package.filename().native())
                .or_say("Unable to remove incomplete recovered package: "));
      TRY(move_no_replace(*folders.backup, folders.package)
              .or_say("Unable to restore interrupted installation backup: "));
    }
  }
  if (!folders.staging) return {};
  return remove_community_subdirectory(folders.community, *folders.staging,
                                       "Unable to clear recovered staging folder: ");
}

Result<void> recover_uninstall(const InterruptedFolders& folders, bool committed) {
  if (!folders.backup || !is_present(*folders.backup)) return {};
  TRY(resolve_community_subdirectory(folders.community, *folders.backup));
  if (committed) {
    ignore(remove_empty_package_directories(folders.package), "empty folders do no harm");
    return remove_tree(*folders.backup).or_say("Unable to finish recovered uninstall cleanup: ");
  }
  TRY(restore_managed_files_from_backup(*folders.backup, folders.package));
  return remove_tree(*folders.backup).or_say("Unable to clear recovered uninstall backup: ");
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
  const auto file = operation_folder / "journal.json";
  if (is_present(file)) {
    TRY(const auto journal, read_journal(file, package_name));
    TRY(const auto folders, recorded_folders(community_folder, journal));
    if (journal.operation_kind == "install") TRY(recover_install(folders));
    else if (journal.operation_kind == "uninstall") TRY(recover_uninstall(folders, journal.stage == "committed"));
    else return fail("Unsupported interrupted operation kind.");
    ignore(append_operation_history(operation_folder, journal, "recovered"), "the history never stops an operation");
    TRY(clear_operation_journal(operation_folder));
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
