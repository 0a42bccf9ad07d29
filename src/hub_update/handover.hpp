#pragma once
// The Hub's side of an update: it starts a verified copy of itself as the update helper, and exits once that has taken
// over. Until then every failure leaves the Hub open and usable.

#include "base/command.hpp"

namespace hub {

/// Refused while any operation runs. After a success none can begin any more.
Result<void> launch_verified_hub_update(const Application& application);

}  // namespace hub
