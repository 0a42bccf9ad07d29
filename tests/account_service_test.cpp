// The account end to end: commands, HTTPS, and the files that remain.

#include <future>

#include "account/device_identity.hpp"
#include "account/saved_addons.hpp"
#include "base/settings.hpp"
#include "platform/secret_store.hpp"
#include "support/kill_loop.hpp"
#include "support/paired_account.hpp"

namespace hub {
namespace {

constexpr std::string_view staging_only = R"({"error":"Saved add-ons are available on staging only."})";
constexpr std::string_view unverified = "Compte mémorisé sur cet appareil. Vérification en ligne indisponible.";
const std::string token_path = account_api("token");
const std::string addon_id = "0a1b2c3d-0000-4000-8000-000000000001";

HubAccountStatus status_of(HubCall& hub) {
  return read_record<HubAccountStatus>(hub.value("get_hub_account_status")).value();
}

std::string poll(HubCall& hub, const std::string& arguments) {
  return read_record<PairingPollResult>(hub.value("poll_hub_pairing", arguments)).value().status;
}

/// Needs a session, and does nothing else.
std::string use_session(HubCall& hub) { return hub.call("get_saved_addons", R"({"addonIds":[]})"); }

using Account = AccountTest;

TEST_F(Account, IsPairedRememberedAndDisconnected) {
  {
    HubCall hub;
    EXPECT_EQ(status_of(hub).status, "disconnected");
    EXPECT_EQ(status_of(hub).download_policy->tier, "guest");
    for (const auto* const refusal : {"denied", "expired"}) {
      const auto pairing = begin_pairing_through(hub, refusal);
      EXPECT_EQ(poll(hub, pairing), refusal);
      EXPECT_TRUE(hub.call("poll_hub_pairing", pairing).contains("n’est plus active"));
    }
    const auto pairing = begin_pairing_through(hub, "undecided");
    EXPECT_EQ(poll(hub, pairing), "pending");
    EXPECT_FALSE(read_hub_account_metadata().value());
    answer_pairing("", "confirmed");
    EXPECT_EQ(poll(hub, pairing), "connected");
  }
  HubCall restarted;
  const auto status = status_of(restarted);
  EXPECT_EQ(status.message, connected_message);
  EXPECT_EQ(status.user->username, "camille");
  EXPECT_EQ(status.download_policy->tier, "member");
  const auto headers = *requests_to(account_api("devices/" + *status.device_id)).at(0).find("headers");
  EXPECT_EQ(*headers.find("user-agent"), Json(fmt::format("Talvena-Hub/{}", settings::version)));
  EXPECT_EQ(*headers.find("accept"), Json("application/vnd.api+json"));

  EXPECT_TRUE(restarted.call("disconnect_hub_account").contains("a été déconnecté"));
  EXPECT_EQ(*control("GET", "/account").find("devices")->find(*status.device_id)->find("revoked"), Json(true));
  EXPECT_EQ(everything_in(account_folder).size(), 2u) << "only the device key stays";
  EXPECT_TRUE(restarted.call("disconnect_hub_account").contains("Aucun appareil"));
}

TEST_F(Account, RevokedElsewhereMustBePairedAgain) {
  const auto first = pair_with_service();
  revoke_on_site(first.device_id);
  HubCall hub;
  EXPECT_EQ(status_of(hub).message, reconnect_message);

  control("DELETE", "/log");
  const auto status = status_of(hub);
  EXPECT_EQ(status.status, "error");
  EXPECT_FALSE(status.user);
  EXPECT_EQ(status.download_policy->tier, "guest");
  EXPECT_EQ(control("GET", "/log").if_array()->size(), 1u) << "only the guest's policy";

  EXPECT_EQ(poll(hub, begin_pairing_through(hub)), "connected");
  EXPECT_EQ(status_of(hub).message, connected_message);
  EXPECT_EQ(ensure_account_unchanged(first).error().message, authorization_expired);
}

TEST_F(Account, OnlyARefusalThatOutlivesARenewalEndsTheSession) {
  struct Case {
    std::string_view answer;
    std::size_t renewals;
    bool ends;
  };
  for (const auto* const command : {"get_hub_account_status", "sync_hub_installations"})
    for (const auto& [answer, renewals, ends] :
         std::initializer_list<Case>{{R"("status":401,"times":1)", 1, false},
                                     {R"("status":403,"times":1,"body":{"code":"DENIED"})", 1, false},
                                     {R"("status":403,"text":"<html>Blocked by your company</html>")", 0, false},
                                     {R"("status":401,"text":"<html>Maintenance</html>")", 0, false},
                                     {R"("status":401,"text":"\ufeff<html>Saved by an editor</html>")", 0, false},
                                     {R"("status":410,"text":"<html>Maintenance</html>")", 0, false},
                                     {R"("status":401)", 1, true},
                                     {R"("status":401,"text":"")", 1, true},
                                     {R"("status":403,"body":{"code":"DENIED"})", 1, true}}) {
      SCOPED_TRACE(fmt::format("{} {}", command, answer));
      const auto account = pair_with_service();
      control("DELETE", "/log");
      change_answers(account_api("devices/" + account.device_id) + '*', answer);
      HubCall().call(command, R"({"request":["scan"]})");
      EXPECT_EQ(requests_to(token_path).size(), renewals);
      EXPECT_EQ(is_unauthorized(stored_account()), ends);
      control("DELETE", "/switches");
    }
}

TEST_F(Account, WhoeverHasLostTheSessionIsAGuestAndCanForgetTheAccount) {
  const auto tier = [] {
    const auto policy = fetch_download_policy();
    return policy ? policy->download_policy.tier : policy.error().message;
  };
  const auto session_file = account_folder / "session.sealed";
  HubCall hub;
  for (const bool revoked : {true, false}) {
    const auto account = pair_with_service();
    EXPECT_EQ(ensure_account_unchanged(std::nullopt).error().message, authorization_expired);
    if (revoked) {
      revoke_on_site(account.device_id);
      EXPECT_EQ(tier(), authorization_expired) << "the request that finds out";
    } else {
      fs::remove(session_file);
    }
    EXPECT_EQ(tier(), "guest");
    EXPECT_TRUE(hub.call("disconnect_hub_account").contains("Ma bibliothèque"));
    EXPECT_FALSE(read_hub_account_metadata().value());
  }

  revoke_on_site(pair_with_service().device_id);
  EXPECT_TRUE(hub.call("disconnect_hub_account").contains("Ma bibliothèque")) << "which finds out itself";

  const auto account = pair_with_service();
  fs::rename(session_file, profile / "aside");
  fs::create_symlink(session_file, session_file);  // unreadable, like the tokens of a locked keyring
  EXPECT_EQ(tier(), "Secure Hub session is not available in Windows Credential Manager.");
  EXPECT_TRUE(hub.call("disconnect_hub_account").starts_with(R"({"error")"));
  fs::rename(profile / "aside", session_file);
  expire_access_token();
  set_site_connection("refused");
  EXPECT_EQ(tier(), "Unable to refresh the Hub account session: network unavailable.");
  EXPECT_TRUE(hub.call("disconnect_hub_account").starts_with(R"({"error")"));
  EXPECT_FALSE(is_unauthorized(stored_account()));
}

TEST_F(Account, OnlyAPairingReplacesADeviceKeyThatIsLostForGood) {
  pair_with_service();
  const auto key_file = account_folder / "device.key";
  const std::function<void()> losses[] = {[&] { put_file(account_folder / "device.sealed", "damaged"); },
                                          [&] { put_file(key_file, ""); }, [&] { fs::remove(key_file); }};
  for (const auto& lose : losses) {
    lose();
    EXPECT_FALSE(get_reviewer_device_public_key());
    const auto device_id = pair_with_service().device_id;
    EXPECT_EQ(*control("GET", "/account").find("devices")->find(device_id)->find<std::string>("keyId"),
              get_reviewer_device_public_key().value().key_id);
  }

  const auto before = everything_in(account_folder);
  fs::rename(key_file, profile / "aside");
  fs::create_symlink(key_file, key_file);  // ELOOP: unreadable even for root, which may pass
  EXPECT_EQ(begin_hub_pairing({default_account_origin(), "1"}).error().message,
            "Windows could not open the reviewer device identity.");
  fs::rename(profile / "aside", key_file);
  begin_confirmed_pairing();
  EXPECT_EQ(everything_in(account_folder), before);
}

TEST_F(Account, ACancelDuringTheTokenRequestStoresNothing) {
  const auto pairing = begin_confirmed_pairing();
  EXPECT_FALSE(cancel_hub_pairing({fmt::format("https://{}", settings::bare_host), pairing.device_code}));
  change_answers(token_path, R"("hold":true)");
  auto polled = std::async(std::launch::async, poll_hub_pairing, pairing);
  EXPECT_TRUE(eventually([] { return !requests_to(token_path).empty(); }));
  EXPECT_TRUE(cancel_hub_pairing(pairing));
  control("DELETE", "/switches");
  EXPECT_EQ(polled.get()->status, "expired");
  EXPECT_EQ(*requests_to(token_path).at(0).find<std::uint64_t>("status"), 200u);
  EXPECT_EQ(everything_in(account_folder).size(), 2u) << "only the device key";
}

TEST_F(Account, ACodeHasExpiredOnceItsTokensAreLostOnTheWay) {
  const auto pairing = begin_confirmed_pairing();
  change_answers(token_path, R"("cutAfter":0,"times":1)");
  EXPECT_FALSE(poll_hub_pairing(pairing));
  EXPECT_EQ(poll_hub_pairing(pairing)->status, "expired");
}

TEST_F(Account, PairingRefusesForeignPagesAndMoreThan32Codes) {
  HubCall hub;
  const auto begin = [&](std::string_view code, std::string_view page) {
    change_answers(
        account_api("device-authorizations"),
        fmt::format(R"("body":{{"device_code":"{}","user_code":" U ","verification_uri":"{}","interval":45}})", code,
                    page));
    return hub.call("begin_hub_pairing", fmt::format(R"({{"request":["{}/","1"]}})", default_account_origin()));
  };
  EXPECT_EQ(begin("c", "https://example.org/"),
            R"({"error":"verification URI must use an approved Talvena account origin."})");
  EXPECT_EQ(begin(" ", default_account_origin()), R"({"error":"device code is invalid."})");
  for (int i = 0; i < 32; ++i)
    ASSERT_TRUE(begin(std::to_string(i), default_account_origin()).ends_with(R"("intervalSeconds":30}})"));
  EXPECT_TRUE(begin("0", default_account_origin()).contains("Too many device authorizations"));
}

TEST_F(Account, OpensOnlyPagesOfItsSite) {
  const RecordingDesktop desktop;
  HubCall hub;
  for (const auto* const url : {"https://example.org/", "file:///etc/passwd", "https://www.talvena.example.com:8443/"})
    EXPECT_TRUE(hub.call("open_hub_pairing_browser", fmt::format(R"({{"request":["{}"]}})", url)).contains("error"));
  EXPECT_EQ(hub.call("open_hub_korva_browser"), R"({"ok":null})");
  EXPECT_EQ(desktop.opened(1), default_account_origin() + "/fr/more/subscribe-the-korva-plan\n");
}

TEST_F(Account, TwoCallersShareOneRenewal) {
  control("PATCH", "/account", R"({"tokenLifetime":60})");
  pair_with_service();
  control("PATCH", "/account", R"({"tokenLifetime":900})");
  control("DELETE", "/log");
  change_answers(token_path, R"("headDelay":300)");
  auto saved = std::async(std::launch::async, [] { return send_saved_addons_request({}, SavedAddonsMode::query); });
  EXPECT_EQ(get_hub_account_status().message, connected_message);
  EXPECT_TRUE(saved.get().error().message.contains("staging only"));
  EXPECT_EQ(requests_to(token_path).size(), 1u);
}

TEST_F(Account, AFullDiskPostponesTheRenewalInsteadOfLosingIt) {
  pair_with_service();
  expire_access_token();
  set_change_hook([](std::string_view, const fs::path&) { return ENOSPC; });
  EXPECT_EQ(get_hub_account_status().message, unverified);
  set_change_hook(nullptr);
  EXPECT_EQ(get_hub_account_status().message, connected_message);
}

TEST_F(Account, NoSecretStandsInTheClearOrIsReadableByOthers) {
  control("PATCH", "/account", R"({"tokenLifetime":30})");
  std::string output;
  std::set<std::string> secrets;
  const auto mask = umask(0);
  testing::internal::CaptureStderr();
  {
    HubCall hub;
    output += hub.call("poll_hub_pairing", begin_pairing_through(hub));
    for (const auto* const command : {"get_hub_account_status", "sync_hub_installations", "get_saved_addons"}) {
      output += hub.call(command, R"({"addonIds":[],"request":["scan"]})");
      const auto account = control("GET", "/account");
      for (const auto* const kind : {"tokens", "refreshTokens"})
        for (const auto& issued : *account.find<Json::Object>(kind)) secrets.insert(issued.key);
      for (const auto& [name, content] : everything_in(profile.path())) output += content;
    }
  }
  output += testing::internal::GetCapturedStderr();
  umask(mask);
  const auto private_key = read_secret({account_folder, "device"}, "Talvena Hub Reviewer Device Identity v1").value();
  secrets.insert({private_key.substr(7, 32), encode_base64(private_key).substr(12, 32)});

  EXPECT_GE(secrets.size(), 8u);
  for (const auto& secret : secrets) EXPECT_FALSE(output.contains(secret));
  for (const auto& entry : fs::recursive_directory_iterator(profile.path()))
    EXPECT_EQ(entry.status().permissions() & ~fs::perms::owner_all, fs::perms::none) << entry.path();
}

TEST_F(Account, BadAnswersLeaveTheStoredAccountAsItIs) {
  const auto account = pair_with_service();
  const auto device_path = account_api("devices/" + account.device_id);
  const auto tokens = [&](std::string_view members) {
    return fmt::format(R"("body":{{"accessToken":"a","refreshToken":"r","device":["{}","PC"],{}}})", account.device_id,
                       members);
  };
  using Cases = std::vector<std::pair<std::string, std::string_view>>;  // the switch, and the renewal's failure
  Cases cases{
      {R"("bytes":1048577)", "exceeds the size limit"},
      {R"("bytes":50000000,"contentLength":null)", "exceeds the size limit"},
      {R"("bytes":5000,"cutAfter":100)", "Unable to read Talvena account response."},
      {R"("redirect":"https://api.talvena.example.com/stolen","status":307)", "token refresh returned HTTP 307."},
      {R"("status":500)", "token refresh returned HTTP 500."},
      {R"("status":403,"text":"<html></html>")", "token refresh returned HTTP 403."},
      {R"("text":"")", "is invalid JSON: "},
      {R"("text":"{\"data\":")", "is invalid JSON: "},
      {R"("body":{"data":null})", "Token refresh response is invalid: "},
      {tokens(R"("user":[0,"","",""])"), "Talvena account identity is invalid."}};
  HubCall hub;
  auto before = everything_in(account_folder);
  for (const auto& [answer, failure] : cases) {
    SCOPED_TRACE(answer);
    change_answers(device_path, answer);
    const auto status = status_of(hub);
    EXPECT_EQ(status.status, "connected");
    EXPECT_EQ(status.message, unverified);
    EXPECT_TRUE(hub.call("disconnect_hub_account").starts_with(R"({"error")"));
  }
  change_answers(device_path, R"("body":{"status":"revoked","deviceId":"another"})");
  EXPECT_TRUE(hub.call("disconnect_hub_account").contains("inconsistent"));
  EXPECT_EQ(everything_in(account_folder), before);

  expire_access_token();
  before = everything_in(account_folder);
  cases.insert(cases.end(), {{R"("status":401,"text":"<html></html>")", "token refresh returned HTTP 401."},
                             {tokens(R"("access_token":"b")"), "Token refresh response is invalid: "},
                             {tokens(R"("expiresIn":9000000000000000)"), "Token refresh response is invalid: "},
                             {tokens(R"("refreshToken":"a\nb")"), "refresh token is invalid."},
                             {tokens('"' + ("accessToken\":\"" + std::string(3000, 'a')) + '"'), "credential limit"}});
  for (const auto& [answer, failure] : cases) {
    change_answers(token_path, answer);
    const auto answered = use_session(hub);
    EXPECT_TRUE(answered.contains(failure)) << answer << answered;
  }
  EXPECT_EQ(everything_in(account_folder), before);
  EXPECT_TRUE(requests_to("/stolen").empty());
  control("DELETE", "/switches");
  EXPECT_EQ(status_of(hub).message, connected_message);
}

TEST_F(Account, ReadsAnAnswerOfExactlyTheSizeLimitWithOrWithoutItsLength) {
  std::string policy = R"(["hub-download-policy-1",["guest",1500000,1],"guest"])";
  for (const auto* const length : {"", R"(,"contentLength":null)"})
    for (const std::size_t excess : {0, 1}) {
      policy.resize(limits::account_response + excess, ' ');
      change_answers(account_api("download-policy"), R"("text":)" + write_record(policy) + length);
      const auto answer = fetch_download_policy();
      EXPECT_EQ(answer ? "" : answer.error().message, excess ? "Talvena account response exceeds the size limit." : "");
    }
}

TEST_F(Account, AStalledServiceIsGivenUpOnButNotDuringARenewal) {
  pair_with_service();
  expire_access_token();
  change_answers(token_path, R"("headDelay":17000)");
  change_answers(account_api("device-authorizations"), R"("chunkSize":10,"chunkDelay":120000)");
  change_answers(account_api("device-authorizations"), R"("headDelay":120000,"times":1)");
  const auto begin = [] { return begin_hub_pairing({default_account_origin(), "1"}).error().message; };
  auto first = std::async(std::launch::async, begin), second = std::async(std::launch::async, begin);
  EXPECT_TRUE(refresh_hub_account_session());
  EXPECT_EQ((std::set{first.get(), second.get()}),
            (std::set<std::string>{"Unable to read Talvena account response.",
                                   "Unable to request a device code: network unavailable."}));
}

TEST_F(Account, AnAnswerForAnotherDeviceOrUserMarksItUnauthorized) {
  for (const bool renews : {true, false})
    for (const auto* const members :
         {R"("device":["another","PC"])", R"("device":["{}","PC"],"user":[7,"eve","",""])"}) {
      SCOPED_TRACE(members);
      const auto account = pair_with_service();
      if (renews) expire_access_token();
      change_answers(renews ? token_path : account_api("devices/" + account.device_id),
                     fmt::format(R"("times":1,"body":{{"accessToken":"a","refreshToken":"r",{}}})",
                                 fmt::format(fmt::runtime(members), account.device_id)));
      EXPECT_FALSE(renews ? refresh_hub_account_session().has_value() : get_hub_account_status().status != "error");
      EXPECT_TRUE(is_unauthorized(stored_account()));
      EXPECT_NE(read_secure_hub_session(account)->access_token, "a");
    }
}

TEST_F(Account, SavedAddonsAreRefusedForThisProfileButTheExchangeWorks) {
  HubCall hub;
  EXPECT_TRUE(use_session(hub).contains(authorization_expired));
  pair_with_service();
  EXPECT_EQ(hub.call("set_saved_addon", fmt::format(R"({{"addonId":"{}","enabled":true}})", addon_id)), staging_only);
  EXPECT_TRUE(hub.call("get_saved_addons", R"({"addonIds":["../x"]})").contains("Invalid saved add-on identities."));

  const auto exchange = [&](SavedAddonsMode mode) {
    const auto staging = *parse_url(fmt::format("https://{}", settings::staging_host));
    const auto saved = exchange_saved_addons(staging, refresh_hub_account_session().value(), {addon_id}, mode);
    return saved ? std::to_string(saved->size()) : saved.error().message;
  };
  using enum SavedAddonsMode;
  for (const auto& [mode, count] : {std::pair(add, "1"), {query, "1"}, {remove, "0"}, {query, "0"}})
    EXPECT_EQ(exchange(mode), count);
  const auto listing = [](std::string ids) {
    return fmt::format(R"("body":{{"schemaVersion":"hub-saved-addons-1","addonIds":[{}]}})", ids);
  };
  for (const auto& [answer, failure] : std::vector<std::pair<std::string, std::string_view>>{
           {R"("status":401,"times":1)", "1"},
           {R"("status":401)", authorization_expired},
           {R"("status":401,"text":"<html></html>")", "temporarily unavailable"},
           {R"("status":403,"body":{})", "temporarily unavailable"},
           {R"("status":409)", "has reached its limit"},
           {R"("status":500)", "temporarily unavailable"},
           {listing("1"), "Invalid saved add-on response."},
           {listing(fmt::format(R"("{0}","{0}")", addon_id)), "does not match the request"}}) {
    change_answers(account_api("saved-addons"), answer);
    EXPECT_TRUE(exchange(add).contains(failure)) << answer;
  }
  EXPECT_FALSE(is_unauthorized(stored_account()));
}

TEST_F(Account, ATicketAllowsForFiveMinutesOfClockDifference) {
  const auto publication = control("GET", "/catalog").if_array()->front();
  const auto path =
      fmt::format("/api/v2/creator/publications/{}.json", *publication.find<std::string>("publicationId"));
  auto response = send_request({.url = parse_url(default_account_origin())->with_path(path)});
  const auto payload = *read_account_json_body(*response)->find("signedPayload");
  const auto url = parse_url(*payload.find("publishedArtifact")->find<std::string>("publicUrl")).value();
  const auto request = [&] {
    const auto ticket =
        request_download_ticket(url, *payload.find<std::string>("packageSha256"),
                                *payload.find<std::uint64_t>("packageByteSize"), fetch_download_policy().value());
    return ticket ? std::to_string(send_request({.url = ticket->url})->status()) : ticket.error().message.substr(0, 21);
  };
  EXPECT_EQ(request(), "200") << "as a guest";
  pair_with_service();
  for (const int offset : {290, -290, 310, -310}) {
    control("PUT", "/clock", fmt::format(R"({{"offsetSeconds":{}}})", offset));
    EXPECT_EQ(request(), std::abs(offset) < 300 ? "200" : "hub-clock-out-of-sync") << offset;
  }
  change_answers(account_api("download-policy"), R"("body":["hub-download-policy-1",["guest",1500000,1],"guest"])");
  EXPECT_EQ(fetch_download_policy().error().message, "Talvena did not confirm the connected download account.");
}

/// Pairs a profile, prepares `step` and interrupts it everywhere.
void survive_interruptions_of(const std::function<void()>& prepare, const std::function<Result<void>()>& step) {
  survive_every_interruption({
      .prepare =
          [&](const fs::path& folder) {
            setenv("LOCALAPPDATA", folder.c_str(), 1);
            pair_with_service();
            prepare();
          },
      .operation = [&](const fs::path&) { return step(); },
      .recovery = [](const fs::path&) { return Result<void>(); },
      .check =
          [&](const fs::path&, Ending ending) {
            const auto account = stored_account();
            const auto session = read_secure_hub_session(account);
            const auto issued = *control("GET", "/account").find("tokens");
            if (session) {
              EXPECT_EQ(*issued.find(session->access_token)->find("deviceId"), Json(account.device_id));
            }
            HubCall hub;
            const auto status = status_of(hub);
            EXPECT_TRUE(status.message == connected_message ||
                        (status.status == "error" && ending != Ending::succeeded))
                << status.message;
            EXPECT_EQ(status.device_id, account.device_id);
          },
  });
}

TEST_F(Account, SurvivesEveryInterruptionOfASecondPairing) {
  PollHubPairingRequest pairing;
  survive_interruptions_of([&] { pairing = begin_confirmed_pairing(); },
                           [&]() -> Result<void> {
                             TRY(poll_hub_pairing(pairing));
                             return {};
                           });
}

TEST_F(Account, SurvivesEveryInterruptionOfARenewal) {
  survive_interruptions_of(expire_access_token, []() -> Result<void> {
    TRY(refresh_hub_account_session());
    return {};
  });
}

}  // namespace
}  // namespace hub
