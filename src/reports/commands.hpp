#pragma once
// The commands of this layer, and what the page sends to tell the account what is installed here.

#include "base/command.hpp"

namespace hub {

struct SyncHubInstallationsRequest {
  std::string reason;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(SyncHubInstallationsRequest, (), (reason))

std::vector<Command> report_commands();

}  // namespace hub
