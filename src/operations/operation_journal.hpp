#pragma once
// What an operation on one package is about to do, written before it does it. An operation completes new content in a
// folder aside and moves whole folders; after an interruption the journal says which folders were meant, and the disk
// how far it got (package_recovery).

#include <optional>
#include <string>
#include <string_view>

#include "platform/state_file.hpp"

namespace hub {

namespace journal_kind {
inline constexpr char install[] = "install";  // also an update or a repair
inline constexpr char uninstall[] = "uninstall";
}  // namespace journal_kind

/// In the order in which they are reached:
///   install of a package:    prepared, backup_created, deploying, deployed
///   uninstall of a package:  moving_managed_files, committed
///   install of a bundle:     prepared, backups_created, deploying, committed
///   uninstall of a bundle:   prepared, moving_managed_files, committed
namespace journal_stage {
inline constexpr char prepared[] = "prepared";
inline constexpr char backup_created[] = "backup-created";
inline constexpr char backups_created[] = "backups-created";
inline constexpr char deploying[] = "deploying";
inline constexpr char deployed[] = "deployed";
inline constexpr char moving_managed_files[] = "moving-managed-files";
inline constexpr char committed[] = "committed";
}  // namespace journal_stage

inline constexpr std::string_view operation_journal_name = "journal.json";

struct DurableOperationJournal {
  std::string schema_version = "talvena-operation-journal-1";
  std::string operation_id;
  std::string operation_kind;  // a journal_kind
  std::string package_name;
  std::string stage;  // a journal_stage
  std::optional<std::string> staging_name;
  std::optional<std::string> backup_name;
  std::string updated_at;
};
BOOST_DESCRIBE_STRUCT(DurableOperationJournal, (),
                      (schema_version, operation_id, operation_kind, package_name, stage, staging_name, backup_name,
                       updated_at))

/// `folder` is the package's operation folder. On disk before this returns; after a failure the previous stage stands.
Result<void> write_operation_journal(const fs::path& folder, const DurableOperationJournal& journal,
                                     const fs::path& name = operation_journal_name);
/// The same after setting its stage and time.
Result<void> advance_operation_journal(const fs::path& folder, DurableOperationJournal& journal,
                                       std::string_view stage);
Result<void> clear_operation_journal(const fs::path& folder);

// A journal whose work folders are out of reach, as on an unplugged disk, is set aside in its folder. It blocks
// nothing, and recovery goes by it once it sees one of them again.

Result<void> set_journal_aside(const fs::path& journal_file);
/// The oldest first.
std::vector<fs::path> list_set_aside_journals(const fs::path& folder);

/// Folders beside the packages, in which an operation works. The page hides them.
inline constexpr std::string_view installing_prefix = ".talvena-installing";
inline constexpr std::string_view backup_prefix = ".talvena-backup";
inline constexpr std::string_view uninstall_prefix = ".talvena-uninstall";

/// A work folder's name, taken apart. Nothing for a name that allocate_temporary_operation_folder() never gives.
struct WorkFolderName {
  std::string_view prefix;
  std::string package_name, stamp;  // the stamp is its creation time: time_stamp_17()
};
std::optional<WorkFolderName> parse_work_folder_name(std::string_view name);

/// A free name; creates nothing.
Result<fs::path> allocate_temporary_operation_folder(const fs::path& community_folder, std::string_view prefix,
                                                     std::string_view package_name);
/// Such a folder's name, for the journal.
Result<std::string> operation_path_text(const fs::path& path);

}  // namespace hub
