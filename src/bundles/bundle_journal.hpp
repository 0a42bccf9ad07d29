#pragma once
// The journal of an operation on all packages of one add-on in one Community folder, which succeeds or fails as a
// whole. Its writer and its reader hold the lock of the bundle's operation folder, in which it lies.

#include "operations/operation_journal.hpp"
#include "registry/records.hpp"

namespace hub {

inline constexpr std::string_view bundle_journal_name = "bundle-journal.json";

struct BundleOperationEntry {
  std::string package_name;
  std::string staging_name;  // install: the folder with the new content; uninstall: where the package goes
  std::optional<std::string> backup_name;  // install: where the previous folder goes, when there is one
  bool deployed = false;                   // unused, but earlier versions refuse a journal without it
  bool retired = false;                    // install: the package is no longer part of the add-on
  std::optional<bool> keeps_backup = {};   // unused, but earlier versions have written it

  static constexpr RecordRules rules{.closed = true, .may_be_missing = {"retired"}, .left_out = {"keeps_backup"}};
};
BOOST_DESCRIBE_STRUCT(BundleOperationEntry, (),
                      (package_name, staging_name, backup_name, deployed, retired, keeps_backup))

struct BundleOperationJournal {
  std::string schema_version = "talvena-bundle-operation-journal-1";
  std::string operation_id;
  std::string addon_id;
  std::string operation_kind;  // a journal_kind
  std::string stage;           // a journal_stage
  std::vector<BundleOperationEntry> entries;
  std::optional<std::vector<NativeRegistryEntry>> registry_baseline;  // the records before the operation
  std::string updated_at;

  static constexpr RecordRules rules{.closed = true, .left_out = {"registry_baseline"}};
};
BOOST_DESCRIBE_STRUCT(BundleOperationJournal, (),
                      (schema_version, operation_id, addon_id, operation_kind, stage, entries, registry_baseline,
                       updated_at))

std::vector<std::string> package_names(const std::vector<BundleOperationEntry>& entries);
/// Ordered by lower-cased name, without names that differ in letter case alone.
std::vector<std::string> sorted_package_names(std::vector<std::string> names);

/// Sets `updated_at`. Durable before this returns; after a failure the previous stage remains.
Result<void> write_bundle_operation_journal(const fs::path& bundle_folder, BundleOperationJournal& journal);
Result<void> clear_bundle_operation_journal(const fs::path& bundle_folder);
/// Without the baseline, which may be large and will be out of date.
Result<void> set_bundle_journal_aside(const fs::path& bundle_folder, BundleOperationJournal journal);

/// Nothing without a journal. Refuses one that does not describe an operation on this very add-on.
Result<std::optional<BundleOperationJournal>> read_bundle_operation_journal(const fs::path& journal_file);

}  // namespace hub
