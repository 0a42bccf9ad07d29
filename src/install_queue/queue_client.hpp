#pragma once
// The requests of the install list. Nothing is retried, and a refusal changes nothing that is stored of the account.
// The caller holds install_queue_lock().

#include "account/session.hpp"
#include "install_queue/queue_file.hpp"

namespace hub {

/// What the service's clock shows, by which it grants leases: the Date of its last answer and the time since, suspend
/// included. The local time until it has answered once.
Instant service_time();

/// Serves all requests of one command.
using QueueAccountContext = AccountSession;

Result<QueueAccountContext> resolve_queue_account_context(std::stop_token cancelled = {});
/// The same for a claim in `local`: fails with `authorization_expired` when another account is paired by now.
Result<QueueAccountContext> resolve_queue_account_context(const LocalQueue& local, std::stop_token cancelled = {});

/// For work that must not depend on the network or the keyring.
Result<HubAccountMetadata> read_queue_account();
/// The list exists only on the maker's web host.
Result<Url> approve_queue_origin(const HubAccountMetadata& account);

Result<QueueState> fetch_queue_state(const QueueAccountContext& context);
/// Asks to be the primary PC for the simulators of these destinations. Fails unless the service confirms it.
Result<QueueState> put_queue_preferences(const QueueAccountContext& context, const std::vector<QueueTarget>& targets);

struct GrantedClaim {
  QueueItem item;
  std::string lease_token;  // unchecked; empty when the answer has none
};
Result<GrantedClaim> post_queue_claim(const QueueAccountContext& context, const std::string& id);

/// Reports a status, which also renews the lease, and returns the item as the service now has it. `subject` names the
/// acknowledgement in the failure texts. A failure has a code when the service refused: the claim is lost, the item has
/// changed, or the PC must be paired again.
Result<QueueItem> post_queue_item_status(const QueueAccountContext& context, const LocalClaim& claim,
                                         const std::string& status, const std::optional<std::string>& reason_code,
                                         std::string_view subject = "queue");

}  // namespace hub
