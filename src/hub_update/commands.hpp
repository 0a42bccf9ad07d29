#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> hub_update_commands();

}  // namespace hub
