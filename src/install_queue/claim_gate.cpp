#include "install_queue/claim_gate.hpp"

#include "base/time.hpp"
#include "base/uuid.hpp"
#include "install_queue/destinations.hpp"

namespace hub {
namespace {

constexpr std::chrono::seconds lease_margin{5};

/// Returns the destination that the install is for.
Result<QueueTarget> check_queue_lease_for_install(const LocalClaim& claim, const QueueClaimCheck& check) {
  const auto& item = claim.item;
  if (claim.reconciliation_only || !claim.target_resolved || claim.pending_terminal ||
      !is_active_queue_status(item.status) || !lease_outlasts(item, now() + lease_margin))
    return fail("Queue claim or destination expired.");
  TRY(auto destination, find_claim_destination(claim, check.target_token));
  if (check.addon_id != item.addon_id || check.publication_id != item.publication_id ||
      check.addon_version_id != item.addon_version_id)
    return fail("Queued publication changed. Add this version again from the website.");
  return destination;
}

}  // namespace

Result<void> confirm_queue_claim_for_install(const QueueClaimCheck& check) {
  const auto no_claim = fail("Queue claim unavailable");
  if (!is_canonical_uuid_text(check.queue_item_id)) return no_claim;
  const std::lock_guard lock(install_queue_lock());
  TRY(const auto context, resolve_queue_account_context());
  TRY(auto local, read_local_queue(context.metadata));
  auto* const claim = find_stored_claim(local, check.queue_item_id);
  if (!claim) return no_claim;
  TRY(const auto destination, check_queue_lease_for_install(*claim, check));
  if (!check.renew) return require_destination_folder(destination);

  TRY(claim->item, post_queue_item_status(context, *claim, claim->item.status, std::nullopt, "claim"));
  TRY(check_queue_lease_for_install(*claim, check));
  TRY(require_destination_folder(destination));
  return write_local_queue(local, context.metadata);
}

}  // namespace hub
