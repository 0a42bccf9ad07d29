#pragma once
// Links of the scheme talvena-hub:, by which the maker's site opens the Hub. What they ask for is the page's business;
// here they are found among a program's arguments, and counted in a support log that never holds a link itself.

#include <optional>
#include <string>
#include <vector>

#include "shell/commands.hpp"

namespace hub {

/// The links among all arguments, without white space around them.
std::vector<std::string> collect_deep_link_arguments(const std::vector<std::string>& arguments);

/// The link that a program was opened with: its only argument after the program path.
std::optional<std::string> opening_link(const std::vector<std::string>& arguments);

/// Logs that a second launch brought these links; logs nothing when there are none.
Result<void> record_second_instance_handoff(const std::vector<std::string>& links);

/// Logs what the page made of one link.
Result<void> record_deep_link_processed(const DeepLinkDiagnosticRequest& outcome);

}  // namespace hub
