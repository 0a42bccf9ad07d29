#pragma once
// What the install and the uninstall of a bundle share: the locks, the recovery under them, and the end of a journalled
// change.

#include <functional>

#include "bundles/bundle_journal.hpp"
#include "operations/community_hold.hpp"
#include "operations/operation_lock.hpp"

namespace hub {

class BundleOperation {
 public:
  /// Takes the hold and the bundle's lock. `kind` is a journal_kind.
  static Result<BundleOperation> begin(const fs::path& community, const std::string& addon_id,
                                       const std::string& operation_id, std::string_view kind);

  /// Also those of an interrupted operation on this bundle. Answers all names, by lower-cased name.
  Result<std::vector<std::string>> lock_packages(std::vector<std::string> names);
  /// Finishes or undoes what was interrupted: first the bundle, then each locked package.
  Result<void> recover() const;

  /// Writes the journal at "prepared", runs `change` and commits; the folders that were moved aside are deleted then.
  /// When `change` or the commit fails, folders and registry are put back.
  Result<void> commit(const std::function<Result<void>()>& change);
  /// Writes the journal at this stage, for `change`.
  Result<void> reach(std::string_view stage);

  const fs::path community;
  std::optional<CommunityHold> hold;  // an install lets go of it during the download
  BundleOperationJournal journal;     // the caller adds the entries and the baseline before commit()

 private:
  BundleOperation(fs::path target, CommunityHold held, fs::path folder, OperationLock lock)
      : community(std::move(target)), hold(std::move(held)), folder_(std::move(folder)), lock_(std::move(lock)) {}

  bool is_install() const { return journal.operation_kind == journal_kind::install; }
  Result<void> finish();

  fs::path folder_;
  OperationLock lock_;
  std::vector<LockedPackage> packages_;
};

}  // namespace hub
