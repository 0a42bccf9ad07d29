#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> shell_commands();

}  // namespace hub
