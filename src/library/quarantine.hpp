#pragma once

#include "library/requests.hpp"

namespace hub {

struct QuarantineResult {
  std::string package_name;
  std::string quarantine_path;
  std::string message;
};
BOOST_DESCRIBE_STRUCT(QuarantineResult, (), (package_name, quarantine_path, message))

/// Moves a folder that stands in an add-on's way out of the Community folder, whole and unchanged. The registry keeps
/// what it says of it.
Result<QuarantineResult> quarantine_community_folder(const CommunityFolderRequest& request);

}  // namespace hub
