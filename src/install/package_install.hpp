#pragma once
// Installs, updates or repairs an add-on of one package. The new folder is completed beside the old one and swapped in
// under a journal. After a failure the old version stands, unless only the clearing of the journal failed.

#include "catalog/publication.hpp"
#include "install/commands.hpp"
#include "operations/progress.hpp"
#include "registry/records.hpp"

namespace hub {

/// Answers the record that it stored. A public install then removes what the add-on had installed elsewhere before
/// (superseded_packages). `request.target_path` names the Community folder.
///
/// A caller that hands in an `authorization` vouches for it, for the simulator being closed and for the reviewer's
/// guard: none of them is checked then, and the install does not wait for the commit slot.
Result<AnsweredRegistryEntry> install_single_package(InstallAddonRequest request, InstallProgressReporter& reporter,
                                                     std::optional<SignedInstallAuthorization> authorization = {});

}  // namespace hub
