#pragma once
// The commands of this layer, and what the page sends to reach the documentation of an installed add-on.

#include "base/command.hpp"

namespace hub {

struct DocumentationInstallationRequest {
  std::string installation_id;
  std::optional<std::string> target_token;
  static constexpr RecordRules rules = closed_request_rules;
};
BOOST_DESCRIBE_STRUCT(DocumentationInstallationRequest, (), (installation_id, target_token))

struct DocumentationFileRequest {
  std::string installation_id;
  std::string document_id;
  std::optional<std::string> target_token;
  static constexpr RecordRules rules = closed_request_rules;
};
BOOST_DESCRIBE_STRUCT(DocumentationFileRequest, (), (installation_id, document_id, target_token))

std::vector<Command> package_commands();

}  // namespace hub
