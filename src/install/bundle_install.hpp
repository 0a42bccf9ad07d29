#pragma once
// Installs, updates or repairs an add-on of several packages, and retires the packages that its new version no longer
// has. Folders, registry records and documentation change together or not at all.

#include "catalog/publication.hpp"
#include "install/commands.hpp"
#include "operations/progress.hpp"
#include "registry/records.hpp"

namespace hub {

/// Answers the records that it stored, by lower-cased package name; the first one also for what concerns them all.
/// `request.target_path` and `authorization` are as for install_single_package.
Result<std::vector<AnsweredRegistryEntry>> install_bundle_packages(
    InstallAddonRequest request, std::string_view logical_target, InstallProgressReporter& reporter,
    std::optional<SignedInstallAuthorization> authorization = {});

}  // namespace hub
