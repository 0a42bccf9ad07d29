#pragma once
// The commands of this layer, and what the page sends about the account's shared install list.

#include "base/command.hpp"

namespace hub {

struct QueueStatus {
  std::string id;
  std::string status;
  std::optional<std::string> reason_code;
  static constexpr RecordRules rules = closed_request_rules;
};
BOOST_DESCRIBE_STRUCT(QueueStatus, (), (id, status, reason_code))

struct QueueTarget {
  std::string simulator_id;
  std::string target_token;
  static constexpr RecordRules rules = closed_request_rules;
};
BOOST_DESCRIBE_STRUCT(QueueTarget, (), (simulator_id, target_token))

struct QueuePreferences {
  std::optional<bool> auto_install_enabled;  // read, and of no effect
  std::optional<std::string> simulator_id;
  std::optional<std::string> target_token;
  std::optional<std::vector<QueueTarget>> targets;
  static constexpr RecordRules rules = {.closed = true, .array_form = true, .may_be_missing = {"targets"}};
};
BOOST_DESCRIBE_STRUCT(QueuePreferences, (), (auto_install_enabled, simulator_id, target_token, targets))

std::vector<Command> install_queue_commands();

}  // namespace hub
