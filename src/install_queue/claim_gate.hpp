#pragma once
// What the install engine asks before it installs an item of the account's install list.

#include <optional>
#include <stop_token>
#include <string>

#include "base/result.hpp"

namespace hub {

/// What is about to be installed for an item of the list.
struct QueueClaimCheck {
  std::string queue_item_id, addon_id;
  std::optional<std::string> publication_id, addon_version_id;  // as signed, not as requested
  std::optional<std::string> target_token;
  bool renew = false;  // also reports the item's status to the service, which renews the lease
};

/// Whether this PC holds a live claim for exactly that. The install engine asks before the download, and with `renew`
/// right before it deploys. The service must then agree: it is asked again until it answers or the lease ends.
Result<void> confirm_queue_claim_for_install(const QueueClaimCheck& check, std::stop_token cancelled);

}  // namespace hub
