#pragma once
// Runs the Hub: the application lock, the single-instance guard, the window and the dispatcher behind it.

#include <string>
#include <vector>

#include "base/command.hpp"

namespace hub {

struct ApplicationOptions {
  std::vector<Command> commands;
  bool automation = false;  // allows WebDriver automation
};

/// Ends the process when the window is closed, at once: work of the Hub may still run on other threads.
[[noreturn]] void run_application(std::vector<std::string> arguments, ApplicationOptions options);

}  // namespace hub
