#pragma once
// Into which Community folders an item of the install list goes, and which of them hold it already.

#include "install_queue/queue_client.hpp"
#include "registry/records.hpp"

namespace hub {

/// The destination's Community folder is on this PC now, and belongs to its simulator.
Result<void> require_destination_folder(const QueueTarget& target);
Result<void> require_destination_folders(const std::vector<QueueTarget>& targets);

/// A destination is completed when every package of the add-on there is intact and of the queued publication.
std::vector<QueueTargetProgress> queue_target_progress(const QueueItem& item, const std::vector<QueueTarget>& targets,
                                                       const std::vector<NativeRegistryEntry>& installed);
/// False for no destinations.
bool are_all_completed(const std::vector<QueueTargetProgress>& progress);
/// Reads the installed add-ons. Empty while the claim's destinations are not resolved.
Result<std::vector<QueueTargetProgress>> local_claim_progress(const LocalClaim& claim);

/// An item, and what the signed catalogue says of it: its destinations, or else why it cannot be installed here.
struct QueuePlan {
  QueueItem item;
  std::vector<QueueTarget> targets;  // with a reason code, the ones that were proposed
  std::optional<std::string> reason_code;
};
Result<QueuePlan> decide_queue_catalog_targets(const QueueAccountContext& context, const QueueItem& item,
                                               const std::vector<QueueTarget>& proposed);
/// The plan for an item of the refreshed list on which this PC has no active claim.
Result<QueuePlan> plan_unclaimed_item(const QueueAccountContext& context, const QueueState& state,
                                      const LocalQueue& queue, const std::string& id);
std::unexpected<Failure> fail_not_primary();

/// Two destinations need the user's choice, unless both hold the add-on already.
bool queue_targets_need_confirmation(const QueuePlan& plan, const std::vector<NativeRegistryEntry>& installed);
/// The plan's destinations that the user has confirmed; all of them when no confirmation is given or needed.
Result<std::vector<QueueTarget>> check_confirmed_queue_targets(const QueuePlan& plan,
                                                               const std::optional<std::vector<std::string>>& tokens,
                                                               const std::vector<NativeRegistryEntry>& installed);

}  // namespace hub
