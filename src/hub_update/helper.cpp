#include "hub_update/helper.hpp"

namespace hub {

bool run_update_helper_if_requested(const std::vector<std::string>& arguments) {
  // The helper's own work is not built yet: nothing runs, as when its arguments can't be read.
  return arguments.size() >= 2 && arguments[1] == "--talvena-verified-update-helper";
}

}  // namespace hub
