#pragma once
// What the token endpoint answers, to a pairing and to a renewal alike, and the rule for the user that it names.

#include <chrono>

#include "account/secure_session.hpp"

namespace hub {

struct TokenDeviceWire {
  std::string id, display_name;
  static constexpr RecordRules rules{.array_form = true};
};
BOOST_DESCRIBE_STRUCT(TokenDeviceWire, (), (id, display_name))

struct TokenWire {
  std::string access_token, refresh_token;
  std::optional<std::uint64_t> expires_in;  // seconds
  TokenDeviceWire device;
  std::optional<HubAccountUser> user;
  static constexpr RecordRules rules{
      .array_form = true,
      .may_be_missing = {"user"},
      .also = {{{"access_token", "access_token"}, {"refresh_token", "refresh_token"}, {"expires_in", "expires_in"}}}};
};
BOOST_DESCRIBE_STRUCT(TokenWire, (), (access_token, refresh_token, expires_in, device, user))

/// For requests to the token endpoint. The service has retired the old refresh token or the device code before it
/// answers, so whoever gives up early has to pair again.
inline constexpr std::chrono::seconds token_timeout{120};

/// Held from a request to the token endpoint until its answer is stored: the service retires the stored refresh token
/// as it answers, so ending the process in between would unpair the PC.
class TokenExchange {
 public:
  TokenExchange();
  ~TokenExchange();
  TokenExchange(const TokenExchange&) = delete;
};
/// Call this before the process ends. Waits for the exchange that is under way; later ones never begin.
void finish_token_exchanges(std::chrono::seconds timeout);

/// The checked tokens with their expiry. `invalid` opens the failure for a lifetime beyond the calendar.
Result<CredentialSession> session_of_tokens(const TokenWire& answer, std::string_view invalid);

/// Takes over the user that the service named, if it named one. Fails with `authorization_expired` for another user
/// than the stored one: a device never changes hands silently.
Result<void> apply_account_user(HubAccountMetadata& metadata, const std::optional<HubAccountUser>& user);

}  // namespace hub
