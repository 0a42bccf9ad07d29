#pragma once
// Pairs this PC with an account: the OAuth device authorization grant (RFC 8628) with PKCE (RFC 7636). Pending
// pairings live in memory only, and nothing is stored until a poll receives tokens.

#include "account/commands.hpp"
#include "account/status.hpp"

namespace hub {

struct PairingStartResult {
  std::string device_code, user_code, verification_uri;
  std::optional<std::string> verification_uri_complete;
  std::string expires_at;
  std::uint64_t interval_seconds = 0;
};
BOOST_DESCRIBE_STRUCT(PairingStartResult, (),
                      (device_code, user_code, verification_uri, verification_uri_complete, expires_at,
                       interval_seconds))

struct PairingPollResult {
  std::string status;  // pending, expired, denied or connected
  std::string message;
  std::optional<HubAccountStatus> account;  // when connected
};
BOOST_DESCRIBE_STRUCT(PairingPollResult, (), (status, message, account))

Result<PairingStartResult> begin_hub_pairing(const BeginHubPairingRequest& request);

/// Asks once whether the user has confirmed. A completed pairing replaces any earlier account; a failed request leaves
/// the pairing pending.
Result<PairingPollResult> poll_hub_pairing(const PollHubPairingRequest& request);

/// Never waits for the network or the disk. A poll that is under way then stores nothing, even if it receives tokens.
Result<void> cancel_hub_pairing(const PollHubPairingRequest& request);

/// `expires_at` wins over `expires_in`; with neither, a code lives ten minutes.
Result<Instant> resolve_device_code_expiry(const std::optional<std::string>& expires_at,
                                           std::optional<std::uint64_t> expires_in, Instant current);

/// The state that the token endpoint's error body stands for. A code that is unknown after a lost answer was used up by
/// the poll that it answered.
Result<PairingPollResult> map_device_token_error(const Json& body, bool lost_answer);

}  // namespace hub
