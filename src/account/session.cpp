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
                                .refused = "token refresh",
                                .invalid = "Token refresh response is invalid: "};
  TRY(const auto url, account_endpoint_url(account, "token"));
  // A renewal retires the refresh token. On a full disk its successor would be lost, so first see that writing works.
  TRY(write_hub_account_metadata(account));
  const Json body = Json::Object{{"grantType", "refresh_token"}, {"refreshToken", refresh_token}};
  TRY(const auto answer,
      request_account_record<TokenWire>({.method = "POST", .url = url, .body = write_record(body)}, texts));
  if (answer.device.id != account.device_id) return fail_authorization_expired();
  TRY(const auto session, session_of_tokens(answer, texts.invalid));
  TRY(apply_account_user(account, answer.user));
  TRY(persist_account(account, session));
  return AccountSession{std::move(account), session.access_token};
}

Result<AccountSession> renew_if_due(const HubAccountMetadata& account, const CredentialSession& session) {
  if (is_unauthorized(account)) return fail_authorization_expired();
  const auto expiry = parse_rfc3339(session.access_token_expires_at);
  if (!expiry) return fail("Stored account token expiry is invalid.");
  if (*expiry > now() + renewal_margin) return AccountSession{account, session.access_token};

  auto renewed = renew_tokens(account, session.refresh_token);
  if (!renewed && is_authorization_expired(renewed.error())) {
    auto refused = account;  // marked before the lock is released, so that waiting callers do not ask again
    mark_metadata_unauthorized(refused);
    ignore(write_hub_account_metadata(refused), "the service will refuse the next renewal too");
  }
  return renewed;
}

std::expected<AccountSession, SessionFailure> read_or_renew_session() {
  using enum SessionFailure::Cause;
  const std::lock_guard lock(account_session_lock());
  const auto stored = read_hub_account_metadata();
  if (!stored) return std::unexpected(SessionFailure{stored.error(), metadata_unreadable});
  const auto& account = *stored;
  if (!account) return std::unexpected(SessionFailure{fail_authorization_expired().error(), not_paired});

  const auto tokens = read_secure_hub_session(*account);
  if (!tokens) {
    const auto cause = is_session_unreachable(tokens.error()) ? store_unreachable : session_lost;
    return std::unexpected(SessionFailure{tokens.error(), cause, account});
  }
  auto session = renew_if_due(*account, *tokens);
  if (!session) return std::unexpected(SessionFailure{session.error(), renewal_failed, account});
  return *std::move(session);
}

}  // namespace

std::expected<AccountSession, SessionFailure> refresh_hub_account_session(std::stop_token cancelled) {
  if (!cancelled.stop_possible()) return read_or_renew_session();
  std::packaged_task task(read_or_renew_session);
  auto session = task.get_future();
  std::stop_source over;
  const std::stop_callback on_cancel(cancelled, [&] { over.request_stop(); });
  const auto started = start_background_job([task = std::move(task), over]() mutable {
    task();
    over.request_stop();
  });
  if (!started) return read_or_renew_session();
  sleep_until(std::chrono::steady_clock::time_point::max(), over.get_token());
  if (!cancelled.stop_requested()) return session.get();
  return std::unexpected(SessionFailure{{"The account request was interrupted."}, SessionFailure::interrupted});
}

std::string localize_account_error(std::string_view message) {
  if (message == authorization_expired) return "Le compte Talvena doit être reconnecté sur cet appareil.";
  if (ascii_lower(message).contains("token")) return "La session Talvena n’a pas pu être renouvelée.";
  return std::string(message);
}

Result<DownloadAccountContext> resolve_download_account_context(std::stop_token cancelled) {
  constexpr std::string_view label = "Download account origin";
  auto session = refresh_hub_account_session(cancelled);
  if (!session && session.error().cause == SessionFailure::not_paired) {
    TRY(auto origin, parse_approved_account_origin(default_account_origin(), label));
    return DownloadAccountContext{std::move(origin)};
  }
  if (!session && session.error().has_no_tokens()) return fail_authorization_expired();
  TRY(auto account, std::move(session));
  TRY(auto origin, parse_approved_account_origin(account.metadata.base_url, label));
  if (!is_production_web_host(origin)) return fail("Reconnectez ce compte au site Talvena choisi.");
  return DownloadAccountContext{std::move(origin), std::move(account.metadata), std::move(account.access_token)};
}

}  // namespace hub
