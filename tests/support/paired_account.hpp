#pragma once
// Pairs a test profile with the local service's account. Needs to run inside `service/with`, with LOCALAPPDATA set to
// the profile, and APPDATA too, which keeps the desktop's keyring out of it.

#include "account/api_client.hpp"
#include "account/pairing.hpp"
#include "account/secure_session.hpp"
#include "base/settings.hpp"
#include "support/hub_call.hpp"
#include "support/service_control.hpp"

namespace hub {

inline std::string account_api(std::string_view endpoint) { return account_endpoint_url(Url(), endpoint).path; }

inline HubAccountMetadata stored_account() { return read_hub_account_metadata().value().value(); }

/// As the user would on the site: "confirmed", "denied" or "expired".
inline void answer_pairing(std::string_view user_code, std::string_view answer) {
  control("POST", "/account/pairings", fmt::format(R"({{"userCode":"{}","answer":"{}"}})", user_code, answer));
}

/// Starts a pairing in this process and confirms it: the next poll completes it.
inline PollHubPairingRequest begin_confirmed_pairing() {
  const auto started = begin_hub_pairing({default_account_origin(), "1.0.12"}).value();
  answer_pairing(started.user_code, "confirmed");
  return {default_account_origin(), started.device_code};
}

/// Pairs the profile as a new device, also for a hub-call that shares it.
inline HubAccountMetadata pair_with_service() {
  const auto polled = poll_hub_pairing(begin_confirmed_pairing());
  EXPECT_EQ(polled ? polled->status : polled.error().message, "connected");
  return stored_account();
}

/// Starts a pairing through hub-call and answers its code. Returns the arguments for polling or cancelling it.
inline std::string begin_pairing_through(HubCall& hub, std::string_view answer = "confirmed") {
  const auto site = default_account_origin();
  const auto started = read_record<PairingStartResult>(
      hub.value("begin_hub_pairing", fmt::format(R"({{"request":["{}","1.0.12"]}})", site)));
  answer_pairing(started.value().user_code, answer);
  return fmt::format(R"({{"request":["{}","{}"]}})", site, started->device_code);
}

/// The next use of the stored session renews it.
inline void expire_access_token() {
  auto session = read_secure_hub_session(stored_account()).value();
  session.access_token_expires_at = now_rfc3339();
  EXPECT_TRUE(write_secure_hub_session(stored_account(), session));
}

inline void revoke_on_site(std::string_view device_id) {
  control("PATCH", "/account", fmt::format(R"({{"devices":{{"{}":{{"revoked":true}}}}}})", device_id));
}

/// "open", "refused" or "silent", for new connections.
inline void set_site_connection(std::string_view state) {
  control("PUT", fmt::format("/hosts/{}", settings::web_host), fmt::format(R"({{"connect":"{}"}})", state));
}

/// An empty profile, an empty request log, and the service put back afterwards.
class AccountTest : public testing::Test {
 protected:
  AccountTest() { control("DELETE", "/log"); }
  ~AccountTest() override {
    control("DELETE", "/switches");
    control("PUT", "/clock", R"({"offsetSeconds":0})");
    control("PATCH", "/account", R"({"tokenLifetime":900})");
    set_site_connection("open");
  }

  const TemporaryFolder profile;
  const fs::path account_folder = profile / "Talvena Hub/AccountProduction";

 private:
  ScopedVariable local_{"LOCALAPPDATA", profile.path().c_str()}, roaming_{"APPDATA", profile.path().c_str()};
};

}  // namespace hub
