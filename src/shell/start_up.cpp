#include "shell/start_up.hpp"

#include "bundles/bundle_recovery.hpp"
#include "candidates/candidate_guard.hpp"
#include "downloads/maintenance.hpp"
#include "library/installed_addons.hpp"
#include "operations/package_recovery.hpp"
#include "packages/documentation.hpp"
#include "packages/documentation_install.hpp"
#include "platform/jobs.hpp"
#include "registry/registry_file.hpp"
#include "reviewer/test_run.hpp"

namespace hub {
namespace {

/// False when a disk keeps a bundle from being recovered: it is full, read-only or failing. The Hub starts all the
/// same, since clearing its cache may be the way out. The journal stays, and every listing tries again.
Result<bool> recover_operations() {
  TRY(const auto targets, detect_community_targets());
  TRY(const auto unfinished, recover_bundles_at_startup(targets));
  for (const auto& target : targets) {
    if (!target.exists) continue;
    const auto is_held = [&](const std::string& package_name) {
      return !guard_private_channel_installation(target.path, std::nullopt, {package_name});
    };
    ignore(recover_interrupted_packages(target.path, is_held), "each operation recovers its package first");
  }
  return unfinished.empty();
}

}  // namespace

Result<void> recover_at_start_up() {
  TRY(const bool recovered, recover_operations().or_say("Unable to recover interrupted bundle operations: "));
  ignore(remove_abandoned_registry_updates(), "the next start tries again");
  ignore(remove_abandoned_documentation_transactions(), "the next start tries again");
  // While a rollback is pending, the registry may not name the manuals of the version that returns.
  if (recovered && !remove_unreferenced_documentation()) {
    ignore(get_installed_addons(), "it rebuilds a registry that was lost or damaged, if it can");
    ignore(remove_unreferenced_documentation(), "what stays is removed another time");
  }
  return {};
}

Result<void> start_up() {
  TRY(recover_at_start_up());
  ignore(start_background_job(recover_reviewer_state_at_startup), "the reviewer's commands recover a test too");
  ignore(start_detached(cache_maintenance_loop), "downloads prune the cache too");
  return {};
}

}  // namespace hub
