#pragma once
// Which of the things that a publication requires are present in one simulator. Reads only.

#include "install/commands.hpp"
#include "library/content_inspection.hpp"

namespace hub {

struct InstallPrerequisitesReport {
  std::string publication_id, addon_id, addon_version_id, target_token;  // as requested
  std::string simulator_id, logical_target;
  std::string checked_at;
  std::vector<PrerequisiteCheckItem> items;
};
BOOST_DESCRIBE_STRUCT(InstallPrerequisitesReport, (),
                      (publication_id, addon_id, addon_version_id, target_token, simulator_id, logical_target,
                       checked_at, items))

/// Uses the network only when the publication has not been verified recently.
Result<InstallPrerequisitesReport> inspect_install_prerequisites(const InspectInstallPrerequisitesRequest& request);

}  // namespace hub
