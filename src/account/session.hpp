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
    session_lost,       // the tokens are missing or damaged, which is then stored: only a new pairing helps
    store_unreachable,  // a locked or silent keyring: worded like `session_lost`, but it may pass
    renewal_failed,     // `authorization_expired` when the account is refused, which is then stored; else a sentence
  };
  Cause cause;
  std::optional<HubAccountMetadata> metadata;  // with the last three causes

  bool has_no_tokens() const { return cause == session_lost || cause == store_unreachable; }
  /// Whoever has no usable account is a guest. Being offline or having a locked keyring is something else.
  bool leaves_a_guest() const { return cause == session_lost || is_authorization_expired(*this); }
};

/// Reads the account and its tokens under the session lock, and renews them if they expire within a minute.
/// `cancelled` ends the wait, not the renewal: one that is broken off would lose the new refresh token. A token that
/// the service has refused is renewed whatever its expiry, unless it no longer is the stored one.
std::expected<AccountSession, SessionFailure> refresh_hub_account_session(std::stop_token cancelled = {},
                                                                          std::string_view refused_token = {});

/// Sends the session's token with the request. After a 401, renews it and repeats the request once.
Result<HttpResponse> send_account_request(const AccountSession& session, AccountRequest request,
                                          const ExchangeTexts& texts);
/// The same for the requests that tell whether the service still knows this PC. Here a 403 is a refusal too, and a
/// second refusal fails with `authorization_expired`: the caller then ends the session.
Result<HttpResponse> send_device_request(const AccountSession& session, AccountRequest request,
                                         const ExchangeTexts& texts);

template <class T>
Result<T> request_account_record(const AccountSession& session, AccountRequest request, const ExchangeTexts& texts,
                                 std::size_t max_size = limits::account_response) {
  TRY(auto response, send_account_request(session, std::move(request), texts));
  return read_account_record<T>(response, texts, max_size);
}

/// What the user is told instead of the code, or of a text that speaks of tokens.
std::string localize_account_error(const Failure& failure);

/// For whom a download is made: the paired account, or a guest.
struct DownloadAccountContext {
  Url origin;
  std::optional<AccountSession> session;  // nothing for a guest
};
Result<DownloadAccountContext> resolve_download_account_context(std::stop_token cancelled = {});

}  // namespace hub
