#pragma once

#include "library/commands.hpp"

namespace hub {

struct QuarantineResult {
  std::string package_name;
  std::string quarantine_path;
  std::string message;
};
BOOST_DESCRIBE_STRUCT(QuarantineResult, (), (package_name, quarantine_path, message))

/// Moves a conflicting folder out of the Community folder, whole and unchanged. Its registry entry stays.
Result<QuarantineResult> quarantine_community_folder(const CommunityFolderRequest& request);

}  // namespace hub
