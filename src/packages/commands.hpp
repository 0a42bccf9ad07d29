#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> package_commands();

}  // namespace hub
