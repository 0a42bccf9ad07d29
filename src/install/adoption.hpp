#pragma once
// Takes over an add-on that was copied into a Community folder by other means. Only an install manifest is written: all
// other files stay the user's until an update or repair replaces them.

#include "install/commands.hpp"
#include "registry/records.hpp"

namespace hub {

/// Bound to the signed catalogue when the request names a trust id. Answers the record that it stored.
Result<NativeRegistryEntry> adopt_existing_addon(const AdoptAddonRequest& request);

}  // namespace hub
