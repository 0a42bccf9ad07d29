#include "operations/activity_gate.hpp"

#include <mutex>
#include <set>

namespace hub {
namespace {

constinit std::mutex gate;
auto& running = *new std::multiset<std::string>;  // by name
bool update_starting = false;

}  // namespace

Result<OperationActivity> OperationActivity::begin(std::string name) {
  const std::lock_guard lock(gate);
  if (update_starting) return fail("La mise à jour du Hub va démarrer. Attendez sa fin avant de lancer une opération.");
  running.insert(name);
  return OperationActivity(std::move(name));
}

OperationActivity::~OperationActivity() {
  if (!held_) return;
  const std::lock_guard lock(gate);
  running.erase(running.find(name_));
}

std::vector<std::string> running_operations() {
  const std::lock_guard lock(gate);
  return {running.upper_bound({}), running.end()};
}

Result<HubUpdateActivity> HubUpdateActivity::begin() {
  const std::lock_guard lock(gate);
  if (update_starting || !running.empty())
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
