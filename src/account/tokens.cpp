#include "account/tokens.hpp"

#include <condition_variable>

#include "account/fields.hpp"
#include "base/text.hpp"

namespace hub {
namespace {

constexpr std::uint64_t default_token_lifetime = 900;
constexpr std::size_t max_token_size = 8192;

Result<void> validate_token_user(const HubAccountUser& user) {
  const auto is_plain = [](const std::string& text) { return text.size() <= 512 && !has_control_character(text); };
  if (user.id == 0 || !is_plain(user.username) || !is_plain(user.name) || !is_plain(user.email))
    return fail("Talvena account identity is invalid.");
  return {};
}

struct Exchanges {
  std::mutex mutex;
  std::condition_variable changed;
  int under_way = 0;
  bool ending = false;
};

Exchanges& exchanges() {
  static auto& exchanges = *new Exchanges;
  return exchanges;
}

}  // namespace

TokenExchange::TokenExchange() {
  auto& all = exchanges();
  std::unique_lock lock(all.mutex);
  all.changed.wait(lock, [&] { return !all.ending; });
  ++all.under_way;
}

TokenExchange::~TokenExchange() {
  auto& all = exchanges();
  const std::lock_guard lock(all.mutex);
  --all.under_way;
  all.changed.notify_all();
}

void finish_token_exchanges(std::chrono::seconds timeout) {
  auto& all = exchanges();
  std::unique_lock lock(all.mutex);
  all.ending = true;
  all.changed.wait_for(lock, timeout, [&] { return all.under_way == 0; });
}

Result<CredentialSession> session_of_tokens(const TokenWire& answer, std::string_view invalid) {
  TRY(auto access_token, validate_bounded_text_field(answer.access_token, "access token", max_token_size));
  TRY(auto refresh_token, validate_bounded_text_field(answer.refresh_token, "refresh token", max_token_size));
  const auto expiry = seconds_after(now(), answer.expires_in.value_or(default_token_lifetime));
  if (!expiry) return fail("{}expiresIn is out of range", invalid);
  return CredentialSession{std::move(access_token), std::move(refresh_token), format_rfc3339(*expiry)};
}

Result<void> apply_account_user(HubAccountMetadata& metadata, const std::optional<HubAccountUser>& user) {
  if (!user) return {};
  TRY(validate_token_user(*user));
  if (metadata.user && metadata.user->id != user->id) return fail_authorization_expired();
  metadata.user = user;
  return {};
}

}  // namespace hub
