#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> report_commands();

}  // namespace hub
