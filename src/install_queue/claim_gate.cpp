#include "install_queue/claim_gate.hpp"

#include "base/time.hpp"
#include "base/uuid.hpp"
#include "install_queue/destinations.hpp"
#include "platform/jobs.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

constexpr std::chrono::milliseconds lease_margin = 5s, repeat_delay = 3s, lock_delay = 50ms;

/// Returns the destination that the install is for.
Result<QueueTarget> check_queue_lease_for_install(const LocalClaim& claim, const QueueClaimCheck& check) {
  const auto& item = claim.item;
  if (claim.lease_token.empty() || claim.reconciliation_only || !claim.target_resolved || claim.pending_terminal ||
      !is_active_queue_status(item.status) || !lease_outlasts(item, service_time() + lease_margin))
    return fail_claim_expired();
  TRY(auto destination, find_claim_destination(claim, check.target_token));
  if (check.addon_id != item.addon_id || check.publication_id != item.publication_id ||
      check.addon_version_id != item.addon_version_id)
    return fail("Queued publication changed. Add this version again from the website.");
  return destination;
}

Result<QueueItem> renew_lease(const LocalQueue& local, const LocalClaim& claim, std::stop_token cancelled) {
  TRY(const auto context, resolve_queue_account_context(local, std::move(cancelled)));
  return post_queue_item_status(context, claim, claim.item.status, std::nullopt, "claim");
}

/// False while the service gives no answer, and when cancelled.
Result<bool> confirm_once(const QueueClaimCheck& check, const std::stop_token& cancelled) {
  const auto no_claim = fail("Queue claim unavailable");
  if (!is_canonical_uuid_text(check.queue_item_id)) return no_claim;
  // Free between two questions, for the heartbeat. Others may hold it for minutes while they wait for a new token.
  std::unique_lock lock(install_queue_lock(), std::defer_lock);
  while (!lock.try_lock()) {
    if (cancelled.stop_requested()) return false;
    sleep_until(std::chrono::steady_clock::now() + lock_delay, cancelled);
  }
  TRY(const auto account, read_queue_account());
  TRY(auto local, read_local_queue(account));
  auto* const claim = find_stored_claim(local, check.queue_item_id);
  if (!claim) return no_claim;
  TRY(const auto destination, check_queue_lease_for_install(*claim, check));
  if (check.renew) {
    auto renewed = renew_lease(local, *claim, cancelled);
    if (!renewed && renewed.error().code.empty()) return false;
    TRY(claim->item, std::move(renewed));
    TRY(check_queue_lease_for_install(*claim, check));
  }
  TRY(require_destination_folder(destination));
  if (check.renew) TRY(write_local_queue(local, account));
  return true;
}

}  // namespace

Result<void> confirm_queue_claim_for_install(const QueueClaimCheck& check, std::stop_token cancelled) {
  while (!cancelled.stop_requested()) {
    TRY(const bool is_confirmed, confirm_once(check, cancelled));
    if (is_confirmed) return {};
    sleep_until(std::chrono::steady_clock::now() + repeat_delay, cancelled);
  }
  return fail("Queue confirmation interrupted.");
}

}  // namespace hub
