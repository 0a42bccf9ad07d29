#pragma once
// The commands of this layer, and what the page sends for the support log of links.

#include "base/command.hpp"

namespace hub {

struct DeepLinkDiagnosticRequest {
  std::string action;
  std::string severity;
  std::string status_label;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(DeepLinkDiagnosticRequest, (), (action, severity, status_label))

std::vector<Command> shell_commands();

}  // namespace hub
