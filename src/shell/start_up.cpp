#include "shell/start_up.hpp"

namespace hub {

Result<void> start_up() { return {}; }

}  // namespace hub
