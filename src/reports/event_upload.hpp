#pragma once
// Sends pending download events to the service, up to 100 of one kind at a time. There is no timer and no retry: what
// stays pending goes with the next upload, which every new event and every installation sync starts.

#include "account/session.hpp"
#include "reports/event_store.hpp"

namespace hub {

/// Fails when the account's site is not an approved one.
Result<bool> site_keeps_download_history(const HubAccountMetadata& account);

/// Both succeed when nothing is pending, and when the account's site keeps no history.
Result<void> upload_download_starts(const AccountSession& session);
Result<void> upload_download_receipts(const AccountSession& session);

/// One upload on a thread of its own, unless another account is paired by then. Nobody learns its outcome.
void start_download_history_upload(const HubAccountMetadata& account, EventKind kind);

}  // namespace hub
