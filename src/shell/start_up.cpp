#include "shell/start_up.hpp"

#include "downloads/maintenance.hpp"
#include "library/bundle_recovery.hpp"
#include "packages/documentation.hpp"
#include "packages/documentation_install.hpp"
#include "platform/jobs.hpp"
#include "registry/registry_file.hpp"

namespace hub {

Result<void> recover_at_start_up() {
  TRY(recover_bundles_at_startup().or_say("Unable to recover interrupted bundle operations: "));
  ignore(remove_abandoned_registry_updates(), "the next start tries again");
  ignore(remove_abandoned_documentation_transactions(), "the next start tries again");
  ignore(remove_unreferenced_documentation(), "what stays is removed another time");
  return {};
}

Result<void> start_up() {
  TRY(recover_at_start_up());
  ignore(start_detached(cache_maintenance_loop), "downloads prune the cache too");
  return {};
}

}  // namespace hub
