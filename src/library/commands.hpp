#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> library_commands();

}  // namespace hub
