#pragma once

#include "base/command.hpp"

namespace hub {

std::vector<Command> download_commands();

}  // namespace hub
