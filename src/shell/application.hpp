#pragma once
// The Hub from its start to its end: one for each user, one window, and the commands behind it.

#include <string>
#include <vector>

#include "base/command.hpp"

namespace hub {

struct Edition {
  std::vector<Command> commands;
  bool automation = false;  // allows WebDriver automation
};

/// Ends the process when the window is closed, at once: work of the Hub may still run on other threads.
[[noreturn]] void run_application(std::vector<std::string> arguments, Edition edition);

}  // namespace hub
