#pragma once
// Into which Community folders an item of the install list goes, and which of them hold it already.

#include "install_queue/queue_client.hpp"
#include "registry/records.hpp"
#include "simulators/community_targets.hpp"

namespace hub {

/// The destination's Community folder is on this PC now, and belongs to its simulator.
Result<void> require_destination_folder(const QueueTarget& target);
Result<void> require_destination_folders(const std::vector<QueueTarget>& targets);

/// What the Community folders of this PC hold.
struct InstalledPackages {
  std::vector<NativeRegistryEntry> entries;
  std::vector<CommunityTarget> folders;
};
Result<InstalledPackages> read_installed_packages();

/// A destination is completed when every package of the add-on there is intact and of the queued publication. Two
/// simulators may share a folder, whose packages are registered for one of them: so the folder counts, not the token.
std::vector<QueueTargetProgress> queue_target_progress(const QueueItem& item, const std::vector<QueueTarget>& targets,
                                                       const InstalledPackages& installed);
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
bool queue_targets_need_confirmation(const QueuePlan& plan, const InstalledPackages& installed);
/// The plan's destinations that the user has confirmed; all of them when no confirmation is given or needed.
Result<std::vector<QueueTarget>> check_confirmed_queue_targets(const QueuePlan& plan,
                                                               const std::optional<std::vector<std::string>>& tokens,
                                                               const InstalledPackages& installed);

}  // namespace hub
