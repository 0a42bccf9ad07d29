#include "shell/start_up.hpp"

#include "downloads/maintenance.hpp"
#include "library/bundle_recovery.hpp"
#include "packages/documentation.hpp"
#include "platform/jobs.hpp"

namespace hub {

Result<void> start_up() {
  TRY(recover_bundles_at_startup().or_say("Unable to recover interrupted bundle operations: "));
  ignore(remove_unreferenced_documentation(), "what stays is removed another time");
  ignore(start_detached(cache_maintenance_loop), "downloads prune the cache too");
  return {};
}

}  // namespace hub
