#pragma once
// Pairs a test profile with the local service's account. Needs to run inside `service/with`, with LOCALAPPDATA set to
// the profile, and APPDATA too, which keeps the desktop's keyring out of it.

#include "account/api_client.hpp"
#include "account/pairing.hpp"
#include "support/service_control.hpp"

namespace hub {

/// Starts a pairing in this process, and answers its code on the service: "confirmed", "denied" or "expired".
inline PollHubPairingRequest begin_answered_pairing(std::string_view answer = "confirmed") {
  const auto started = begin_hub_pairing({default_account_origin(), "1.0.12"});
  EXPECT_TRUE(started) << started.error().message;
  if (!started) return {};
  control("POST", "/account/pairings", fmt::format(R"({{"userCode":"{}","answer":"{}"}})", started->user_code, answer));
  return {default_account_origin(), started->device_code};
}

/// Pairs the profile as a new device, also for a hub-call that shares it, and answers the stored account.
inline HubAccountMetadata pair_with_service() {
  const auto polled = poll_hub_pairing(begin_answered_pairing());
  EXPECT_EQ(polled ? polled->status : polled.error().message, "connected");
  return read_hub_account_metadata().value_or(std::nullopt).value_or(HubAccountMetadata());
}

}  // namespace hub
