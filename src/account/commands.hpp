#pragma once
// The commands of this layer, and what the page sends to pair this PC with an account.

#include "base/command.hpp"

namespace hub {

struct BeginHubPairingRequest {
  std::string base_url;
  std::string hub_version;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(BeginHubPairingRequest, (), (base_url, hub_version))

struct PollHubPairingRequest {
  std::string base_url;
  std::string device_code;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(PollHubPairingRequest, (), (base_url, device_code))

struct OpenHubPairingBrowserRequest {
  std::string url;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(OpenHubPairingBrowserRequest, (), (url))

std::vector<Command> account_commands();

}  // namespace hub
