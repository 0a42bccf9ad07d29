#include "account/session.hpp"

#include <future>

#include "account/tokens.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "platform/jobs.hpp"

namespace hub {
namespace {

constexpr std::chrono::seconds renewal_margin{60};

Result<AccountSession> renew_tokens(HubAccountMetadata account, const std::string& refresh_token) {
  constexpr ExchangeTexts texts{.unanswered = "Unable to refresh the Hub account session",
                                .expires = false,
                                .refused = "token refresh",
                                .invalid = "Token refresh response is invalid: "};
  TRY(const auto url, account_endpoint_url(account, "token"));
  const TokenExchange exchange;
  // A renewal retires the refresh token. On a full disk its successor would be lost, so first see that writing works.
  TRY(write_hub_account_metadata(account));
  const Json body = Json::Object{{"grantType", "refresh_token"}, {"refreshToken", refresh_token}};
  TRY(auto response, send_account_request(
                         {.method = "POST", .url = url, .body = write_record(body), .timeout = token_timeout}, texts));
  if (is_session_refused(response)) return fail_authorization_expired();
  TRY(const auto answer, read_account_record<TokenWire>(response, texts));
  if (answer.device.id != account.device_id) return fail_authorization_expired();
  TRY(const auto session, session_of_tokens(answer, texts.invalid));
  TRY(apply_account_user(account, answer.user));
  TRY(persist_account(account, session));
  return AccountSession{std::move(account), session.access_token};
}

/// Stored before the session lock is released, so that waiting callers do not ask again.
void end_session(HubAccountMetadata account) {
  mark_metadata_unauthorized(account);
  ignore(write_hub_account_metadata(account), "the next use of the session ends like this one");
}

Result<AccountSession> renew_if_due(const HubAccountMetadata& account, const CredentialSession& session,
                                    std::string_view refused_token) {
  if (is_unauthorized(account)) return fail_authorization_expired();
  const auto expiry = parse_rfc3339(session.access_token_expires_at);
  if (!expiry) return fail("Stored account token expiry is invalid.");
  if (*expiry > now() + renewal_margin && session.access_token != refused_token)
    return AccountSession{account, session.access_token};

  auto renewed = renew_tokens(account, session.refresh_token);
  if (!renewed && is_authorization_expired(renewed.error())) end_session(account);
  return renewed;
}

std::expected<AccountSession, SessionFailure> read_or_renew_session(std::string_view refused_token) {
  using enum SessionFailure::Cause;
  const std::lock_guard lock(account_session_lock());
  const auto stored = read_hub_account_metadata();
  if (!stored) return std::unexpected(SessionFailure{stored.error(), metadata_unreadable});
  const auto& account = *stored;
  if (!account) return std::unexpected(SessionFailure{fail_authorization_expired().error(), not_paired});

  const auto tokens = read_secure_hub_session(*account);
  if (!tokens) {
    const auto cause = is_session_unreachable(tokens.error()) ? store_unreachable : session_lost;
    if (cause == session_lost && !is_unauthorized(*account)) end_session(*account);
    return std::unexpected(SessionFailure{tokens.error(), cause, account});
  }
  auto session = renew_if_due(*account, *tokens, refused_token);
  if (!session) return std::unexpected(SessionFailure{session.error(), renewal_failed, account});
  return *std::move(session);
}

Result<AccountSession> renew_refused_session(const AccountSession& session, std::stop_token cancelled) {
  TRY(auto renewed, refresh_hub_account_session(cancelled, session.access_token));
  if (!same_account_binding(renewed.metadata, session.metadata)) return fail_authorization_expired();
  return renewed;
}

}  // namespace

std::expected<AccountSession, SessionFailure> refresh_hub_account_session(std::stop_token cancelled,
                                                                          std::string_view refused_token) {
  if (!cancelled.stop_possible()) return read_or_renew_session(refused_token);
  std::packaged_task task([token = std::string(refused_token)] { return read_or_renew_session(token); });
  auto session = task.get_future();
  std::stop_source over;
  const std::stop_callback on_cancel(cancelled, [&] { over.request_stop(); });
  const auto started = start_background_job([task = std::move(task), over]() mutable {
    task();
    over.request_stop();
  });
  if (!started) return read_or_renew_session(refused_token);
  sleep_until(std::chrono::steady_clock::time_point::max(), over.get_token());
  if (!cancelled.stop_requested()) return session.get();
  return std::unexpected(SessionFailure{{"The account request was interrupted."}, SessionFailure::interrupted});
}

Result<HttpResponse> send_account_request(const AccountSession& session, AccountRequest request,
                                          const ExchangeTexts& texts) {
  request.access_token = session.access_token;
  auto response = send_account_request(request, texts);
  if (!response || response->status() != 401) return response;
  const auto renewed = renew_refused_session(session, request.cancelled);
  if (!renewed) return response;
  request.access_token = renewed->access_token;
  return send_account_request(std::move(request), texts);
}

Result<HttpResponse> send_device_request(const AccountSession& session, AccountRequest request,
                                         const ExchangeTexts& texts) {
  request.access_token = session.access_token;
  TRY(auto response, send_account_request(request, texts));
  if (!is_session_refused(response)) return response;
  TRY(const auto renewed, renew_refused_session(session, request.cancelled));
  request.access_token = renewed.access_token;
  TRY(auto repeated, send_account_request(std::move(request), texts));
  if (is_session_refused(repeated)) return fail_authorization_expired();
  return repeated;
}

std::string localize_account_error(const Failure& failure) {
  if (is_authorization_expired(failure)) return "Le compte Talvena doit être reconnecté sur cet appareil.";
  if (ascii_lower(failure.message).contains("token")) return "La session Talvena n’a pas pu être renouvelée.";
  return failure.message;
}

Result<DownloadAccountContext> resolve_download_account_context(std::stop_token cancelled) {
  constexpr std::string_view label = "Download account origin";
  auto session = refresh_hub_account_session(cancelled);
  if (!session && session.error().leaves_a_guest()) {
    TRY(auto origin, parse_approved_account_origin(default_account_origin(), label));
    return DownloadAccountContext{std::move(origin)};
  }
  TRY(auto account, std::move(session));
  TRY(auto origin, parse_approved_account_origin(account.metadata.base_url, label));
  if (!is_production_web_host(origin)) return fail("Reconnectez ce compte au site Talvena choisi.");
  return DownloadAccountContext{std::move(origin), std::move(account)};
}

}  // namespace hub
