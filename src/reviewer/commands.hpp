#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> reviewer_commands();

}  // namespace hub
