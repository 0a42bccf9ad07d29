#include "install/bundle_operation.hpp"

#include <algorithm>

#include "install/package_folders.hpp"
#include "library/bundle_recovery.hpp"
#include "operations/quarantine_folder.hpp"
#include "packages/documentation.hpp"
#include "registry/registry_updates.hpp"

namespace hub {

std::vector<std::string> sorted_package_names(std::vector<std::string> names) {
  std::ranges::stable_sort(names, {}, to_lower);
  dedupe_sorted_package_names(names);
  return names;
}

Result<BundleOperation> BundleOperation::begin(const fs::path& community, const std::string& addon_id,
                                               const std::string& operation_id, std::string_view kind) {
  TRY(auto folder, bundle_operation_folder(community, addon_id));
  TRY(auto lock, acquire_operation_lock(folder, operation_id));
  BundleOperation operation(community, std::move(folder), std::move(lock));
  operation.journal = {.operation_id = operation_id, .addon_id = addon_id, .operation_kind = std::string(kind)};
  return operation;
}

Result<std::vector<std::string>> BundleOperation::interrupted_packages() const {
  TRY(const auto interrupted, read_bundle_operation_journal(folder_));
  return interrupted ? package_names(interrupted->entries) : std::vector<std::string>();
}

Result<void> BundleOperation::lock_packages(const std::vector<std::string>& names) {
  TRY(packages_, lock_packages_in_order(community, names, journal.operation_id));
  return {};
}

Result<void> BundleOperation::recover() const {
  TRY(recover_bundle_operation(community, folder_));
  return recover_packages(community, packages_);
}

Result<void> BundleOperation::reach(std::string_view stage) {
  journal.stage = stage;
  return write_bundle_operation_journal(folder_, journal);
}

Result<void> BundleOperation::commit(const std::function<Result<void>()>& change) {
  TRY(reach(journal_stage::prepared));
  auto committed = change();
  if (committed) committed = reach(journal_stage::committed);
  const auto ended = committed ? finish() : roll_back();
  // While a rollback is pending, the registry may not name the manuals of the version that returns.
  if (committed || ended) ignore(remove_unreferenced_documentation(), "what stays is removed another time");
  if (committed) return ended;
  if (ended) return committed;
  const auto &cause = committed.error().message, &second = ended.error().message;
  return is_install() ? fail("{} Bundle rollback also failed: {}", cause, second)
                      : fail("{} Bundle uninstall rollback also failed: {}", cause, second);
}

Result<void> BundleOperation::roll_back() const {
  TRY(is_install() ? roll_back_bundle_packages(community, journal)
                   : restore_bundle_uninstall_backup(community, journal.entries));
  TRY(restore_bundle_registry_records(community, journal));
  return clear_bundle_operation_journal(folder_);
}

Result<void> BundleOperation::finish() const {
  std::vector<fs::path> backups;
  for (const auto& entry : journal.entries)
    if (const auto name = is_install() ? entry.backup_name : entry.staging_name) backups.push_back(community / *name);
  TRY(dispose_of_backups(community, backups));
  return clear_bundle_operation_journal(folder_);
}

}  // namespace hub
