#pragma once
// The one way to an access token. The token is renewed shortly before it expires, once however many callers need it.

#include "account/api_client.hpp"

namespace hub {

struct AccountSession {
  HubAccountMetadata metadata;  // for ensure_account_unchanged()
  std::string access_token;
};

/// TRY passes it on as the plain failure. Callers that word the cases differently look at the cause.
struct SessionFailure : Failure {
  enum Cause {
    interrupted,  // only for a caller that passed a stop token
    metadata_unreadable,
    not_paired,         // the message is `authorization_expired`
    session_lost,       // the tokens are missing or damaged: only a new pairing helps
    store_unreachable,  // a locked or silent keyring: worded like `session_lost`, but it may pass
    renewal_failed,     // `authorization_expired` when the account is refused, which is then stored; else a sentence
  };
  Cause cause;
  std::optional<HubAccountMetadata> metadata;  // with the last three causes

  bool has_no_tokens() const { return cause == session_lost || cause == store_unreachable; }
};

/// Reads the account and its tokens under the session lock, and renews them if they expire within a minute.
/// `cancelled` ends the wait, not the renewal: one that is broken off would lose the new refresh token.
std::expected<AccountSession, SessionFailure> refresh_hub_account_session(std::stop_token cancelled = {});

/// What the user is told instead of the code, or of a text that speaks of tokens.
std::string localize_account_error(std::string_view message);

/// For whom a download is made: the paired account, or a guest.
struct DownloadAccountContext {
  Url origin;
  std::optional<HubAccountMetadata> metadata;  // nothing for a guest
  std::string access_token;                    // empty for a guest
};
Result<DownloadAccountContext> resolve_download_account_context(std::stop_token cancelled = {});

}  // namespace hub
