#pragma once
// The commands of this layer, and what the page sends about the Community folders.

#include "base/command.hpp"

namespace hub {

/// What the page knows of one package; each folder is paired with the first that fits.
struct ScanPackageRequest {
  std::string addon_id;
  std::string package_name;
  std::vector<std::string> required_files;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(ScanPackageRequest, (), (addon_id, package_name, required_files))

struct ScanCommunityRequest {
  std::optional<std::string> target_token;
  std::optional<std::vector<ScanPackageRequest>> packages;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(ScanCommunityRequest, (), (target_token, packages))

struct CommunityFolderRequest {
  std::string package_name;
  std::optional<std::string> target_token;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(CommunityFolderRequest, (), (package_name, target_token))

std::vector<Command> library_commands();

}  // namespace hub
