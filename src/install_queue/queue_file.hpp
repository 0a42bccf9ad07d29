#pragma once
// install-queue.json: this PC's destinations, and its claims with their lease tokens and unsent outcomes. The file
// belongs to one pairing; that of another reads as empty. A damaged one is set aside, and reads as empty too, since the
// service knows the list; one that cannot be read is reported.
// Callers hold install_queue_lock() from before they read until after they write.

#include "account/account_file.hpp"
#include "install_queue/queue_records.hpp"

namespace hub {

struct LocalClaim {
  QueueItem item;                          // as last acknowledged
  std::string lease_token;                 // empty until the service has answered the claim
  std::string target_token, simulator_id;  // of the first destination; older files have no `targets`
  std::vector<QueueTarget> targets;
  bool reconciliation_only = false;  // both destinations were installed already, so the user confirmed none
  bool target_resolved = true;       // the catalogue has approved the destinations
  std::optional<PendingTerminal> pending_terminal;
  static constexpr RecordRules rules{
      .array_form = true, .may_be_missing = {"targets", "reconciliation_only", "target_resolved", "pending_terminal"}};
};
BOOST_DESCRIBE_STRUCT(LocalClaim, (),
                      (item, lease_token, target_token, simulator_id, targets, reconciliation_only, target_resolved,
                       pending_terminal))

struct LocalQueue {
  std::string scope;
  std::optional<std::string> target_token, simulator_id;    // of the first destination; older files have no `targets`
  std::vector<QueueTarget> targets;                         // confirmed by the service
  std::optional<std::vector<QueueTarget>> pending_targets;  // chosen here, not confirmed yet
  std::map<std::string, LocalClaim> claims;                 // by item id
  static constexpr RecordRules rules{.array_form = true, .may_be_missing = {"targets"}};
};
BOOST_DESCRIBE_STRUCT(LocalQueue, (), (scope, target_token, simulator_id, targets, pending_targets, claims))

/// Serialises all work on the list, its requests included. Taken before the account's and the registry's locks.
std::mutex& install_queue_lock();

std::string derive_queue_scope(const HubAccountMetadata& account);

Result<LocalQueue> read_local_queue(const HubAccountMetadata& account);
/// Durable when it returns. Refuses when the PC is no longer paired with this account.
Result<void> write_local_queue(const LocalQueue& queue, const HubAccountMetadata& account);

std::vector<QueueTarget> local_queue_targets(const LocalQueue& queue);
void apply_confirmed_queue_targets(LocalQueue& queue, std::vector<QueueTarget> targets);

/// Null when there is none.
LocalClaim* find_stored_claim(LocalQueue& queue, const std::string& id);

/// Never empty.
std::vector<QueueTarget> local_claim_targets(const LocalClaim& claim);
void set_claim_targets(LocalClaim& claim, std::vector<QueueTarget> targets);
std::unexpected<Failure> fail_claim_expired();
Result<QueueTarget> find_claim_destination(const LocalClaim& claim, const std::optional<std::string>& target_token);

/// Takes the service's copy of the item, which settles a pending outcome.
void acknowledge(LocalClaim& claim, QueueItem item);

}  // namespace hub
