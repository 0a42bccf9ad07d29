#pragma once
// This PC's claims on items of the account's install list. A claim is a lease from the service together with the
// Community folders that were chosen for the item; it keeps them whatever the preferences say later.

#include "install_queue/queue_records.hpp"

namespace hub {

struct QueueTargetPreview {
  std::vector<QueueTarget> targets;  // empty when the item cannot be installed here
  bool requires_confirmation = false;
  bool resumed = false;  // these are the destinations of an existing claim
};
BOOST_DESCRIBE_STRUCT(QueueTargetPreview, (), (targets, requires_confirmation, resumed))

Result<QueueTargetPreview> preview_hub_install_queue_targets(const std::string& id);

/// Takes or renews the lease. An item that the catalogue no longer offers for this PC is claimed too, but only to be
/// reported as blocked. `target_tokens` are the destinations that the user confirmed.
Result<QueueItem> claim_hub_install_queue(const std::string& id,
                                          const std::optional<std::vector<std::string>>& target_tokens);

/// Whether the claimed item is installed in that destination, or in all. Fails when one that lacks it is not ready.
/// Sends no request.
Result<bool> check_hub_install_queue_target(const std::string& id, const std::optional<std::string>& target_token);

/// Reports a status. "blocked" and "cancelled" are stored before they are sent, so that no outage loses them. The page
/// knows by the failure's text whether the claim is lost, or the service has just not answered.
Result<QueueItem> update_hub_install_queue(const QueueStatus& report);

}  // namespace hub
