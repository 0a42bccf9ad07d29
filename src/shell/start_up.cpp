#include "shell/start_up.hpp"

#include "library/bundle_recovery.hpp"

namespace hub {

Result<void> start_up() {
  return recover_bundles_at_startup().or_say("Unable to recover interrupted bundle operations: ");
}

}  // namespace hub
