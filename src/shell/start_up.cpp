#include "shell/start_up.hpp"

#include "bundles/bundle_recovery.hpp"
#include "downloads/maintenance.hpp"
#include "operations/package_recovery.hpp"
#include "packages/documentation.hpp"
#include "packages/documentation_install.hpp"
#include "platform/jobs.hpp"
#include "registry/registry_file.hpp"
#include "reviewer/test_run.hpp"

namespace hub {
namespace {

/// False when a full disk keeps a bundle from being recovered. The Hub must start then, since clearing its cache is the
/// way out; the journal stays, and every listing tries again.
Result<bool> recover_operations() {
  TRY(const auto targets, detect_community_targets());
  const auto bundles = recover_bundles_at_startup(targets);
  if (!bundles && !is_disk_full(bundles.error())) return std::unexpected(bundles.error());
  for (const auto& target : targets)
    if (target.exists) ignore(recover_interrupted_packages(target.path), "each operation recovers its package first");
  return bundles.has_value();
}

}  // namespace

Result<void> recover_at_start_up() {
  TRY(const bool recovered, recover_operations().or_say("Unable to recover interrupted bundle operations: "));
  ignore(remove_abandoned_registry_updates(), "the next start tries again");
  ignore(remove_abandoned_documentation_transactions(), "the next start tries again");
  // While a rollback is pending, the registry may not name the manuals of the version that returns.
  if (recovered) ignore(remove_unreferenced_documentation(), "what stays is removed another time");
  return {};
}

Result<void> start_up() {
  TRY(recover_at_start_up());
  ignore(start_background_job(recover_reviewer_state_at_startup), "the reviewer's commands recover a test too");
  ignore(start_detached(cache_maintenance_loop), "downloads prune the cache too");
  return {};
}

}  // namespace hub
