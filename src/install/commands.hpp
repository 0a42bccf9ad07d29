#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> install_commands();

}  // namespace hub
