#include "install_queue/refresh.hpp"

#include <algorithm>

#include "install_queue/destinations.hpp"

namespace hub {
namespace {

Result<QueueState> confirm_targets(const QueueAccountContext& context, LocalQueue& local,
                                   const std::vector<QueueTarget>& targets) {
  TRY(auto state, put_queue_preferences(context, targets));
  apply_confirmed_queue_targets(local, targets);
  TRY(write_local_queue(local, context.metadata));
  return state;
}

/// If the service refuses the lease, as it may after a long outage, the item is claimed once more. The new lease is for
/// this report alone, and not kept: an item that has ended meanwhile gets none.
Result<QueueItem> send_pending_outcome(const QueueAccountContext& context, LocalClaim claim) {
  const auto send = [&, outcome = *claim.pending_terminal] {
    return post_queue_item_status(context, claim, outcome.status, outcome.reason_code);
  };
  auto answer = send();
  if (answer || answer.error().code.empty()) return answer;
  TRY(auto renewed, post_queue_claim(context, claim.item.id));
  claim.lease_token = std::move(renewed.lease_token);
  return send();
}

/// Brings one item of the list and its claim into agreement.
Result<void> reconcile_claim(const QueueAccountContext& context, LocalQueue& local, QueueItem& item) {
  auto* const claim = find_stored_claim(local, item.id);
  if (!claim || !(claim->pending_terminal || is_lost_to_this_device(item))) return {};
  if (is_lost_to_this_device(item)) {
    if (claim->lease_token.empty()) return {};  // a slow service may still grant it
    local.claims.erase(item.id);
    return write_local_queue(local, context.metadata);
  }
  if (!check_queue_publication_identity(claim->item, item)) return {};  // the outcome is not that of this version
  const auto outcome = *claim->pending_terminal;
  if (is_held_by_this_device(item)) {
    // A failed report is sent again by the next refresh.
    auto answer = send_pending_outcome(context, *claim);
    if (answer && is_final_queue_status(answer->status)) item = *std::move(answer);
  }
  if (!is_final_queue_status(item.status)) {
    item = with_outcome(std::move(item), outcome);
    return {};
  }
  acknowledge(*claim, item);
  return write_local_queue(local, context.metadata);
}

bool can_resume(LocalQueue& local, const QueueItem& item) {
  const auto* const claim = find_stored_claim(local, item.id);
  return is_held_by_this_device(item) && claim && claim->target_resolved && !claim->pending_terminal &&
         check_queue_publication_identity(claim->item, item) &&
         require_destination_folders(local_claim_targets(*claim));
}

void fill_local_fields(QueueState& state, LocalQueue& local, const std::vector<QueueTarget>& targets, bool resolved) {
  const bool confirmed = resolved && queue_targets_confirmed_by_server(targets, state);
  state.local_setup_required = !resolved;
  state.local_selection_missing = targets.empty();
  state.local_targets = confirmed ? targets : std::vector<QueueTarget>();
  state.local_target_token = confirmed ? std::optional(targets.front().target_token) : std::nullopt;
  state.local_resume_ids.clear();
  for (auto& item : state.items) {
    if (can_resume(local, item)) state.local_resume_ids.push_back(item.id);
    item.local_targets.clear();
    item.local_target_token.reset();
  }
}

}  // namespace

Result<RefreshedQueue> refresh_install_queue_state(const QueueAccountContext& context) {
  TRY(auto state, fetch_queue_state(context));
  TRY(auto local, read_local_queue(context.metadata));
  const auto targets = local.pending_targets.value_or(local_queue_targets(local));
  const bool resolved = require_destination_folders(targets).has_value();
  if (resolved && !state.device.has_other_primary &&
      (local.pending_targets || !queue_targets_confirmed_by_server(targets, state))) {
    TRY(state, confirm_targets(context, local, targets));
  }
  for (auto& item : state.items) TRY(reconcile_claim(context, local, item));
  fill_local_fields(state, local, targets, resolved);
  return RefreshedQueue{std::move(state), std::move(local)};
}

Result<QueueState> get_hub_install_queue() {
  const std::lock_guard lock(install_queue_lock());
  TRY(const auto context, resolve_queue_account_context());
  TRY(auto refreshed, refresh_install_queue_state(context));
  return std::move(refreshed.state);
}

Result<QueueState> set_hub_install_queue_preferences(QueuePreferences preferences) {
  const std::lock_guard lock(install_queue_lock());
  TRY(const auto context, resolve_queue_account_context());
  auto targets = preferences.targets.value_or(std::vector<QueueTarget>());
  if (!preferences.targets && preferences.simulator_id && preferences.target_token)
    targets.push_back({*preferences.simulator_id, *preferences.target_token});
  std::ranges::sort(targets, {}, &QueueTarget::simulator_id);
  TRY(require_destination_folders(targets));

  TRY(auto local, read_local_queue(context.metadata));
  local.pending_targets = targets;
  TRY(write_local_queue(local, context.metadata));
  TRY(confirm_targets(context, local, targets));
  TRY(auto refreshed, refresh_install_queue_state(context));
  return std::move(refreshed.state);
}

}  // namespace hub
