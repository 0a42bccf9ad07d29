#include "bundles/bundle_operation.hpp"

#include <algorithm>

#include "bundles/bundle_recovery.hpp"
#include "operations/package_recovery.hpp"
#include "packages/documentation.hpp"

namespace hub {

Result<BundleOperation> BundleOperation::begin(const fs::path& community, const std::string& addon_id,
                                               const std::string& operation_id, std::string_view kind) {
  TRY(auto folder, bundle_operation_folder(community, addon_id));
  TRY(auto hold, hold_community(community));
  TRY(auto lock, acquire_operation_lock(folder, operation_id));
  BundleOperation operation(community, std::move(hold), std::move(folder), std::move(lock));
  operation.journal = {.operation_id = operation_id, .addon_id = addon_id, .operation_kind = std::string(kind)};
  return operation;
}

Result<std::vector<std::string>> BundleOperation::lock_packages(std::vector<std::string> names) {
  TRY(const auto interrupted, packages_in_bundle_journals(folder_));
  names.insert(names.end(), interrupted.begin(), interrupted.end());
  names = sorted_package_names(std::move(names));
  TRY(packages_, lock_packages_in_order(community, names, journal.operation_id));
  return names;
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
  const auto ended = committed ? finish() : recover_bundle_operation(community, folder_);
  // While a rollback is pending, the registry may not name the manuals of the version that returns.
  if (committed || ended) ignore(remove_unreferenced_documentation(), "what stays is removed another time");
  if (committed) return ended;
  if (ended) return committed;
  const auto &cause = committed.error().message, &second = ended.error().message;
  return is_install() ? fail("{} Bundle rollback also failed: {}", cause, second)
                      : fail("{} Bundle uninstall rollback also failed: {}", cause, second);
}

Result<void> BundleOperation::finish() {
  if (discard_bundle_backups(community, journal)) return clear_bundle_operation_journal(folder_);
  ignore(set_bundle_journal_aside(folder_, journal), "the next recovery does it");
  return {};
}

}  // namespace hub
