#include "operations/activity_gate.hpp"

#include <cstdint>
#include <mutex>

namespace hub {
namespace {

constinit std::mutex gate;
std::uint64_t running_operations = 0;
bool update_starting = false;

}  // namespace

Result<OperationActivity> OperationActivity::begin() {
  const std::lock_guard lock(gate);
  if (update_starting) return fail("La mise à jour du Hub va démarrer. Attendez sa fin avant de lancer une opération.");
  ++running_operations;
  return OperationActivity();
}

OperationActivity::~OperationActivity() {
  if (!held_) return;
  const std::lock_guard lock(gate);
  --running_operations;
}

Result<HubUpdateActivity> HubUpdateActivity::begin() {
  const std::lock_guard lock(gate);
  if (update_starting || running_operations != 0)
    return fail("Attendez la fin des opérations en cours avant de mettre à jour le Hub.");
  update_starting = true;
  return HubUpdateActivity();
}

HubUpdateActivity::~HubUpdateActivity() {
  if (!held_) return;
  const std::lock_guard lock(gate);
  update_starting = false;
}

}  // namespace hub
