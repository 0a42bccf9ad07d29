#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> account_commands();

}  // namespace hub
