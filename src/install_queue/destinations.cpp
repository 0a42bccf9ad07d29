#include "install_queue/destinations.hpp"

#include <algorithm>

#include "base/one_of.hpp"
#include "catalog/client.hpp"
#include "library/installed_addons.hpp"

namespace hub {
namespace {

bool holds_item(const QueueItem& item, const QueueTarget& target, const InstalledPackages& installed) {
  const auto folder = std::ranges::find(installed.folders, target.target_token, &CommunityTarget::target_token);
  if (folder == installed.folders.end()) return false;
  bool found = false;
  for (const auto& entry : installed.entries) {
    if (entry.addon_id != item.addon_id || entry.target_path != folder->path) continue;
    if (entry.creator_publication_id != item.publication_id ||
        entry.creator_addon_version_id != item.addon_version_id || entry.integrity_state != "current")
      return false;
    found = true;
  }
  return found;
}

}  // namespace

Result<void> require_destination_folder(const QueueTarget& target) {
  TRY(const auto simulator, queue_simulator_target_id(target.simulator_id));
  TRY(resolve_selected_community_folder(target.target_token, simulator));
  return {};
}

Result<void> require_destination_folders(const std::vector<QueueTarget>& targets) {
  TRY(normalize_queue_targets(targets));
  for (const auto& target : targets) TRY(require_destination_folder(target));
  return {};
}

Result<InstalledPackages> read_installed_packages() {
  InstalledPackages installed;
  TRY(installed.entries, get_installed_addons());
  TRY(installed.folders, detect_community_targets());
  return installed;
}

std::vector<QueueTargetProgress> queue_target_progress(const QueueItem& item, const std::vector<QueueTarget>& targets,
                                                       const InstalledPackages& installed) {
  std::vector<QueueTargetProgress> progress;
  for (const auto& target : targets)
    progress.push_back({target.simulator_id, target.target_token, holds_item(item, target, installed)});
  return progress;
}

bool are_all_completed(const std::vector<QueueTargetProgress>& progress) {
  return !progress.empty() && std::ranges::all_of(progress, &QueueTargetProgress::completed);
}

Result<std::vector<QueueTargetProgress>> local_claim_progress(const LocalClaim& claim) {
  if (!claim.target_resolved) return std::vector<QueueTargetProgress>();
  TRY(const auto installed, read_installed_packages());
  return queue_target_progress(claim.item, local_claim_targets(claim), installed);
}

Result<QueuePlan> decide_queue_catalog_targets(const QueueAccountContext& context, const QueueItem& item,
                                               const std::vector<QueueTarget>& proposed) {
  std::vector<Destination> destinations;
  for (const auto& target : proposed) {
    TRY(auto simulator, queue_simulator_target_id(target.simulator_id));
    destinations.push_back({std::move(simulator), target.target_token});
  }
  TRY(const auto decision,
      check_queue_item_in_compact_catalog(context.metadata.base_url,
                                          {item.publication_id, item.addon_id, item.addon_version_id}, destinations));
  if (!decision.reason_code.empty()) return QueuePlan{item, proposed, decision.reason_code};
  QueuePlan plan{item};
  for (const auto& [simulator, token] : decision.destinations)
    plan.targets.push_back({simulator == "msfs-2024" ? "msfs2024" : "msfs2020", token});
  TRY(normalize_queue_targets(plan.targets));
  return plan;
}

std::unexpected<Failure> fail_not_primary() {
  return fail("Choose valid installation destinations on the primary PC.");
}

Result<QueuePlan> plan_unclaimed_item(const QueueAccountContext& context, const QueueState& state,
                                      const LocalQueue& queue, const std::string& id) {
  if (!state.device.is_primary || state.local_targets.empty()) return fail_not_primary();
  const auto proposed = local_queue_targets(queue);
  TRY(normalize_queue_targets(proposed));
  const auto item = std::ranges::find(state.items, id, &QueueItem::id);
  if (item == state.items.end()) return fail("Installation item is no longer available.");
  if (is_held_by_this_device(*item))  // claimed before the local file was lost
    return fail(
        "The original installation destination is unavailable on this PC. Retry this item from your installation "
        "list.");
  return decide_queue_catalog_targets(context, *item, proposed);
}

bool queue_targets_need_confirmation(const QueuePlan& plan, const InstalledPackages& installed) {
  return plan.targets.size() > 1 && !are_all_completed(queue_target_progress(plan.item, plan.targets, installed));
}

Result<std::vector<QueueTarget>> check_confirmed_queue_targets(const QueuePlan& plan,
                                                               const std::optional<std::vector<std::string>>& tokens,
                                                               const InstalledPackages& installed) {
  if (!tokens) {
    if (!queue_targets_need_confirmation(plan, installed)) return plan.targets;
    return fail("Confirm the simulators for this add-on before installation.");
  }
  auto chosen = plan.targets;
  std::erase_if(chosen, [&](const auto& target) { return !is_one_of(target.target_token, *tokens); });
  if (chosen.empty() || chosen.size() != tokens->size())  // a foreign or repeated token chooses nothing more
    return fail("The confirmed simulators no longer match this installation. Choose again.");
  return chosen;
}

}  // namespace hub
