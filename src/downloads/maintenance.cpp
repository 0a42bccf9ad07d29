#include "downloads/maintenance.hpp"

#include <thread>

#include "downloads/cache_pruning.hpp"
#include "downloads/installer_cache.hpp"
#include "operations/activity_gate.hpp"
#include "platform/user_folders.hpp"

namespace hub {

void run_cache_maintenance() {
  constexpr std::string_view why = "the next pass tries again";
  const auto activity = OperationActivity::begin();
  if (!activity) return;
  if (const auto cache = resolve_package_cache_folder()) ignore(prune_package_cache(*cache), why);
  if (const auto cache = resolve_installer_cache_folder())
    ignore(inspect_and_prune_installer_cache(*cache, /*partial_only=*/false), why);
  ignore(maintain_signed_update_cache(), why);
}

void cache_maintenance_loop() {
  while (true) {
    run_cache_maintenance();
    std::this_thread::sleep_for(std::chrono::hours(1));
  }
}

}  // namespace hub
