#include "install_queue/claims.hpp"

#include <algorithm>

#include "base/uuid.hpp"
#include "install_queue/destinations.hpp"
#include "install_queue/refresh.hpp"
#include "simulators/simulator_process.hpp"

namespace hub {
namespace {

constexpr std::size_t max_claims = 100, min_lease_token_size = 32, max_lease_token_size = 512;

Result<void> require_item_id(const std::string& id) {
  if (!is_canonical_uuid_text(id)) return fail("Invalid installation item.");
  return {};
}

Result<void> require_closed_unless_completed(const QueueTargetProgress& target) {
  if (target.completed) return {};
  TRY(const auto simulator, queue_simulator_target_id(target.simulator_id));
  return require_simulator_ready(simulator);
}

QueueItem item_with_pending_outcome(const LocalClaim& claim) {
  auto item = with_outcome(claim.item, *claim.pending_terminal);
  item.local_target_token = claim.target_token;
  return item;
}

/// What an item has come to whose outcome was pending at the refresh before; nothing when it may be claimed again.
std::optional<QueueItem> item_after_outcome(RefreshedQueue& refreshed, const std::string& id) {
  const auto* const claim = find_stored_claim(refreshed.local, id);
  if (claim && claim->pending_terminal) return item_with_pending_outcome(*claim);
  if (claim && is_final_queue_status(claim->item.status)) return claim->item;
  for (const auto& item : refreshed.state.items)
    if (item.id == id && is_final_queue_status(item.status)) return item;
  return std::nullopt;
}

/// The claim that this PC goes on with. One without a lease counts once the service lists the item as this PC's: only
/// its answer was lost.
const LocalClaim* find_held_claim(RefreshedQueue& refreshed, const std::string& id) {
  const auto* const claim = find_stored_claim(refreshed.local, id);
  if (!claim || !is_active_queue_status(claim->item.status)) return nullptr;
  const auto is_held = [&](const QueueItem& item) { return item.id == id && is_held_by_this_device(item); };
  return !claim->lease_token.empty() || std::ranges::any_of(refreshed.state.items, is_held) ? claim : nullptr;
}

/// A claim before the service has granted it.
struct ClaimDraft {
  LocalClaim claim;
  std::optional<QueuePlan> plan;  // of a first claim
};

Result<ClaimDraft> draft_claim(const QueueAccountContext& context, RefreshedQueue& refreshed, const std::string& id,
                               const std::optional<std::vector<std::string>>& tokens,
                               const InstalledPackages& installed) {
  if (const auto* const held = find_held_claim(refreshed, id)) {
    if (!refreshed.state.device.is_primary) return fail_not_primary();
    return ClaimDraft{*held};
  }
  TRY(auto plan, plan_unclaimed_item(context, refreshed.state, refreshed.local, id));
  LocalClaim claim{.item = plan.item, .target_resolved = !plan.reason_code};
  claim.item.status = "claimed";
  if (claim.target_resolved) {
    TRY(plan.targets, check_confirmed_queue_targets(plan, tokens, installed));
    claim.reconciliation_only = !tokens && plan.targets.size() > 1;
  }
  set_claim_targets(claim, plan.targets);
  return ClaimDraft{std::move(claim), std::move(plan)};
}

Result<void> require_simulators_closed(const LocalClaim& claim, const InstalledPackages& installed) {
  for (auto& target : queue_target_progress(claim.item, local_claim_targets(claim), installed)) {
    target.completed &= claim.target_resolved;
    TRY(require_closed_unless_completed(target));
  }
  return {};
}

/// Counted before the service is asked: a refusal afterwards would strand the granted item.
Result<void> prune_settled_local_claims(LocalQueue& local, const std::vector<QueueItem>& listed) {
  std::erase_if(local.claims, [](const auto& entry) {
    return !entry.second.pending_terminal && is_final_queue_status(entry.second.item.status);
  });
  if (local.claims.size() <= max_claims) return {};
  // The claim of an item that was removed on the site never settles. It is dropped only at the limit.
  std::erase_if(local.claims, [&](const auto& entry) {
    return std::ranges::count(listed, entry.first, &QueueItem::id) == 0 &&
           !lease_outlasts(entry.second.item, service_time());
  });
  if (local.claims.size() > max_claims) return fail("Too many local claims.");
  return {};
}

Result<void> take_lease(LocalClaim& claim, GrantedClaim granted) {
  if (granted.lease_token.size() < min_lease_token_size || granted.lease_token.size() > max_lease_token_size)
    return fail("Invalid claim lease");
  if (!is_active_queue_status(granted.item.status)) return fail("Claim does not match the requested active item.");
  acknowledge(claim, std::move(granted.item));
  claim.lease_token = std::move(granted.lease_token);
  claim.item.local_targets.clear();
  claim.item.local_target_token = claim.target_resolved ? std::optional(claim.target_token) : std::nullopt;
  return {};
}

void apply_plan(LocalClaim& claim, const QueuePlan& plan) {
  if (plan.reason_code) {
    claim.pending_terminal = PendingTerminal{"blocked", plan.reason_code};
    return;
  }
  set_claim_targets(claim, plan.targets);
  claim.item.local_target_token = claim.target_token;
  claim.target_resolved = true;
}

/// Lease and decision go to disk in one write, except for a stored claim whose destinations were never resolved: its
/// lease must be safe before the catalogue is asked.
Result<void> store_queue_claim(const QueueAccountContext& context, LocalQueue& local, const std::string& id,
                               ClaimDraft draft) {
  auto& claim = local.claims[id] = std::move(draft.claim);
  if (!draft.plan && !claim.target_resolved) {
    TRY(write_local_queue(local, context.metadata));
    TRY(draft.plan, decide_queue_catalog_targets(context, claim.item, local_claim_targets(claim)));
  }
  if (draft.plan) apply_plan(claim, *draft.plan);
  return write_local_queue(local, context.metadata);
}

/// A report that fails stays pending for the next refresh.
Result<QueueItem> report_blocked_claim(const QueueAccountContext& context, LocalQueue& local, LocalClaim& claim) {
  const auto& outcome = *claim.pending_terminal;
  auto answer = post_queue_item_status(context, claim, outcome.status, outcome.reason_code);
  if (!answer || !is_final_queue_status(answer->status)) return item_with_pending_outcome(claim);
  acknowledge(claim, *answer);
  TRY(write_local_queue(local, context.metadata));
  return answer;
}

Result<void> record_pending_queue_outcome(LocalQueue& local, LocalClaim& claim, const PendingTerminal& outcome,
                                          const HubAccountMetadata& account) {
  if (claim.pending_terminal && claim.pending_terminal != outcome)
    return fail("This installation already has an outcome awaiting synchronization.");
  claim.pending_terminal = outcome;
  return write_local_queue(local, account);
}

Result<QueueItem> send_report(LocalQueue& local, LocalClaim& claim, const QueueStatus& report) {
  TRY(const auto context, resolve_queue_account_context(local));
  if (report.status == "completed") {
    TRY(const auto progress, local_claim_progress(claim));
    if (!are_all_completed(progress)) return fail("The native registry has not confirmed this exact installation.");
  }
  const auto& outcome = claim.pending_terminal;
  TRY(auto item,
      post_queue_item_status(context, claim, report.status, outcome ? outcome->reason_code : report.reason_code));
  if (outcome && !is_final_queue_status(item.status))
    return fail("The installation outcome has not been acknowledged.");
  acknowledge(claim, item);
  TRY(write_local_queue(local, context.metadata));
  return item;
}

}  // namespace

Result<QueueTargetPreview> preview_hub_install_queue_targets(const std::string& id) {
  TRY(require_item_id(id));
  const std::lock_guard lock(install_queue_lock());
  TRY(const auto context, resolve_queue_account_context());
  TRY(auto refreshed, refresh_install_queue_state(context));
  const auto* const claim = find_stored_claim(refreshed.local, id);
  if (claim && (claim->pending_terminal || find_held_claim(refreshed, id)))
    return QueueTargetPreview{.targets = local_claim_targets(*claim), .resumed = true};

  TRY(const auto plan, plan_unclaimed_item(context, refreshed.state, refreshed.local, id));
  if (plan.reason_code) return QueueTargetPreview();
  if (plan.targets.size() < 2) return QueueTargetPreview{plan.targets};
  TRY(const auto installed, read_installed_packages());
  return QueueTargetPreview{plan.targets, queue_targets_need_confirmation(plan, installed)};
}

Result<QueueItem> claim_hub_install_queue(const std::string& id,
                                          const std::optional<std::vector<std::string>>& target_tokens) {
  TRY(require_item_id(id));
  const std::lock_guard lock(install_queue_lock());
  TRY(const auto context, resolve_queue_account_context());
  TRY(auto refreshed, refresh_install_queue_state(context));
  auto& local = refreshed.local;
  if (const auto* const stored = find_stored_claim(local, id); stored && stored->pending_terminal) {
    TRY(auto again, refresh_install_queue_state(context));
    if (auto item = item_after_outcome(again, id)) return *std::move(item);
    local = std::move(again.local);
  }

  TRY(const auto installed, read_installed_packages());
  TRY(auto draft, draft_claim(context, refreshed, id, target_tokens, installed));
  TRY(require_simulators_closed(draft.claim, installed));
  TRY(prune_settled_local_claims(local, refreshed.state.items));
  if (draft.plan) {  // stored first: without the answer, only this tells for which folders the service was asked
    local.claims[id] = draft.claim;
    TRY(write_local_queue(local, context.metadata));
  }
  TRY(auto granted, post_queue_claim(context, id));
  TRY(check_queue_publication_identity(draft.claim.item, granted.item));
  if (granted.item.status == "blocked" || granted.item.status == "cancelled") {
    if (auto* const stored = find_stored_claim(local, id)) {
      stored->item = granted.item;
      TRY(write_local_queue(local, context.metadata));
    }
    return std::move(granted.item);
  }
  TRY(take_lease(draft.claim, std::move(granted)));
  TRY(store_queue_claim(context, local, id, std::move(draft)));

  auto& claim = local.claims.at(id);
  if (claim.pending_terminal) return report_blocked_claim(context, local, claim);
  TRY(claim.item.local_targets, local_claim_progress(claim));
  return std::move(claim.item);
}

Result<bool> check_hub_install_queue_target(const std::string& id, const std::optional<std::string>& target_token) {
  const std::lock_guard lock(install_queue_lock());
  TRY(const auto account, read_queue_account());
  TRY(auto local, read_local_queue(account));
  const auto* const claim = find_stored_claim(local, id);
  if (!claim) return fail("Queue claim unavailable");
  if (claim->pending_terminal || !claim->target_resolved)
    return fail("This installation has no confirmed destination or has an outcome awaiting synchronization.");
  if (target_token) TRY(find_claim_destination(*claim, target_token));

  TRY(auto progress, local_claim_progress(*claim));
  if (target_token) std::erase_if(progress, [&](const auto& target) { return target.target_token != target_token; });
  for (const auto& target : progress) {
    TRY(require_destination_folder({target.simulator_id, target.target_token}));
    TRY(require_closed_unless_completed(target));
  }
  return are_all_completed(progress);
}

Result<QueueItem> update_hub_install_queue(const QueueStatus& report) {
  if (!is_canonical_uuid_text(report.id) ||
      !(is_active_queue_status(report.status) || is_final_queue_status(report.status)))
    return fail("Invalid installation list status.");
  const std::lock_guard lock(install_queue_lock());
  TRY(const auto account, read_queue_account());
  TRY(approve_queue_origin(account));
  TRY(auto local, read_local_queue(account));
  auto* const claim = find_stored_claim(local, report.id);
  if (!claim || claim->lease_token.empty()) return fail("Installation claim is unavailable on this PC.");
  TRY(const auto outcome, validate_queue_outcome(report.status, report.reason_code));
  if (outcome) TRY(record_pending_queue_outcome(local, *claim, *outcome, account));
  else if (claim->pending_terminal || !claim->target_resolved)
    return fail("This installation has an outcome awaiting synchronization.");

  auto item = send_report(local, *claim, report);
  if (!item && is_active_queue_status(report.status) && !lease_outlasts(claim->item, service_time()))
    return fail_claim_expired();
  return item;
}

}  // namespace hub
