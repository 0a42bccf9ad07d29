#pragma once
// The commands of this layer, and what the page sends to update the Hub itself.

#include "base/command.hpp"

namespace hub {

struct PrepareRequest {
  std::string operation_id;
  static constexpr RecordRules rules = closed_request_rules;
};
BOOST_DESCRIBE_STRUCT(PrepareRequest, (), (operation_id))

std::vector<Command> hub_update_commands();

}  // namespace hub
