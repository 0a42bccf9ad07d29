#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> catalog_commands();

}  // namespace hub
