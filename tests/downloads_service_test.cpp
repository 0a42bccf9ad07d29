// Package downloads against the service: whatever happens on the way, the signed file arrives or none does.

#include <future>
#include <random>
#include <set>

#include <gmock/gmock.h>

#include "account/session.hpp"
#include "base/settings.hpp"
#include "base/uuid.hpp"
#include "catalog/client.hpp"
#include "operations/download_controls.hpp"
#include "platform/jobs.hpp"
#include "platform/user_folders.hpp"
#include "reports/download_events.hpp"
#include "reports/event_upload.hpp"
#include "support/hub_call.hpp"
#include "support/paired_account.hpp"
#include "support/progress_log.hpp"
#include "support/served_archive.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;
using Clock = std::chrono::steady_clock;

/// Sends 1000 bytes, then nothing for longer than any test runs.
constexpr std::string_view goes_silent = R"("chunkSize": 1000, "chunkDelay": 600000)";
/// Far below the time limits of the requests, so that only an interruption can be the reason.
constexpr auto promptly = 5s;

class Downloads : public AccountTest {
 protected:
  void SetUp() override { serve(100'000); }
  void TearDown() override {
    wait_for_background_jobs();
    control("PATCH", "/account", fmt::format(R"({{"tier": "{}"}})", tier));
  }

  void serve(std::size_t size) {
    content.resize(size);
    std::ranges::generate(content, [&] { return static_cast<char>(random()); });
    content.replace(0, 4, "PK\x03\x04");  // as every ZIP archive begins
    put_file(profile / "served", content);
    fetch = serve_as_package(profile / "served");
    partial = resolve_package_cache_folder().value() / fetch.package_name / (fetch.expected_sha256 + ".download");
    control("DELETE", "/log");
  }

  /// Changes the package host's next answers.
  static void answer(std::string_view members, int times = 1) {
    control("POST", "/switches",
            fmt::format(R"({{"host": "{}", "times": {}, {}}})", settings::packages_host, times, members));
  }

  /// Where each request to the package host began, since the last call.
  static std::vector<std::uint64_t> offsets() {
    std::vector<std::uint64_t> found;
    for (const auto log = control("GET", "/log"); const auto& request : *log.if_array()) {
      if (*request.find<std::string>("host") != settings::packages_host) continue;
      const auto* range = request.find("headers")->find<std::string>("range");
      found.push_back(range ? std::stoull(range->substr(std::size("bytes"))) : 0);
    }
    control("DELETE", "/log");
    return found;
  }

  /// "signed file", or the failure.
  std::string outcome(const PackageFetch& asked, LoggedOperation& running) const {
    const auto archive = fetch_package_through_cache(asked, running.reporter);
    if (!archive) return archive.error().message;
    return read_file(archive->path, content.size()).value_or("") == content ? "signed file" : "another file";
  }
  std::string outcome() { return outcome(fetch, operation); }
  std::future<std::string> start(const PackageFetch& asked, LoggedOperation& running) const {
    return std::async(std::launch::async, [this, asked, &running] { return outcome(asked, running); });
  }

  std::uint64_t held() const { return inspect(partial).value_or(EntryStatus()).size; }
  bool holds_at_least(std::uint64_t size) const {
    return eventually([&] { return held() >= size; });
  }
  bool is_queued(LoggedOperation& running) const {
    return eventually(
        [&] { return running.messages() == std::vector<std::string>{"En attente d'une place de telechargement"}; });
  }
  PackageFetch as_other_package() const {
    auto other = fetch;
    other.package_name = "other-package";
    return other;
  }
  static bool switch_gets_used() {
    return eventually([] { return *control("GET", "/switches").if_array()->front().find<std::uint64_t>("used") > 0; });
  }
  static void pause(bool paused) { EXPECT_TRUE(set_download_control_paused("test-operation", paused)); }

  const std::string tier = *control("GET", "/account").find<std::string>("tier");
  std::mt19937 random{static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed())};
  std::string content;
  PackageFetch fetch;
  fs::path partial;
  LoggedOperation operation;
};

TEST_F(Downloads, AHitMakesNoRequestAndADamagedArchiveIsDownloadedAgain) {
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_THAT(offsets(), ElementsAre(0));
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_EQ(control("GET", "/log"), Json(Json::Array()));
  put_file(fs::path(partial).replace_extension(".zip"), content.substr(1) + "x");
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_THAT(offsets(), ElementsAre(0));
}

TEST_F(Downloads, ThreeCutBodiesFailTheFetchAndTheNextOneResumes) {
  const std::uint64_t cuts[] = {1 + random() % 30'000, 1 + random() % 30'000, 1 + random() % 30'000};
  for (const int i : {2, 1, 0}) answer(fmt::format(R"("cutAfter": {})", cuts[i]));
  EXPECT_EQ(outcome(), "Unable to read package download: the package connection was interrupted.");
  EXPECT_THAT(operation.messages(), Contains("Retry telechargement").Times(2));
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_THAT(offsets(), ElementsAre(0, cuts[0], cuts[0] + cuts[1], cuts[0] + cuts[1] + cuts[2]));
}

/// Not a test: the process that the next one kills.
TEST(DownloadProcess, DISABLED_Fetches) {
  InstallProgressReporter reporter(nullptr, "killed", "", "");
  EXPECT_TRUE(
      fetch_package_through_cache(serve_as_package(fs::path(std::getenv("LOCALAPPDATA")) / "served"), reporter));
}

TEST_F(Downloads, AKilledProcessLosesNothing) {
  serve(2'000'000);
  std::vector<std::uint64_t> expected{0};
  for (int round = 0; round < 4; ++round) {
    answer(R"("chunkSize": 300000, "chunkDelay": 600000)");  // so that it cannot finish, however late the kill
    {
      const BackgroundProgram process("/proc/self/exe", {"hub-service-tests", "--gtest_filter=DownloadProcess.*",
                                                         "--gtest_also_run_disabled_tests", "--gtest_brief=1"});
      ASSERT_TRUE(holds_at_least(expected.back() + 1 + random() % 250'000));
    }
    expected.push_back(held());
  }
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_EQ(offsets(), expected);
}

TEST_F(Downloads, OnlyAServerThatCannotResumeCostsThePartialFile) {
  for (const auto& [members, expected] : std::vector<std::pair<std::string_view, std::vector<std::uint64_t>>>{
           {R"("ignoreRange": true)", {500}},
           {R"("status": 416)", {500, 0}},
           {R"("headers": {"Content-Range": "bytes 0-99499/100000"})", {500, 0}},
           {R"("status": 503)", {500, 500}},
           {R"("text": "Please sign in to this network")", {500, 500}},
           {R"("text": "Please sign in to this network", "contentLength": null)", {500, 500}},
           {R"("contentLength": null, "cutAfter": 200)", {500, 700}},
       }) {
    fs::remove_all(partial.parent_path());
    put_file(partial, content.substr(0, 500));
    answer(members);
    EXPECT_EQ(outcome(), "signed file") << members;
    EXPECT_EQ(offsets(), expected) << members;
  }
}

TEST_F(Downloads, NoOtherPageStandsAtTheHeadOfTheArchive) {
  answer(R"("text": "Please sign in to this network", "contentLength": null)");
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_THAT(offsets(), ElementsAre(0, 0));
}

TEST_F(Downloads, AnAccountThatIsLinkedMeanwhileGivesTheNextAttemptItsPolicy) {
  answer(R"("chunkSize": 1000, "chunkDelay": 2000, "cutAfter": 1500)");
  auto download = start(fetch, operation);
  EXPECT_TRUE(holds_at_least(1000));
  pair_with_service();
  EXPECT_EQ(download.get(), "signed file");
  EXPECT_THAT(offsets(), ElementsAre(0, 1500));
}

TEST_F(Downloads, ABusyServerCostsNoAttempt) {
  answer(R"("status": 429, "headers": {"Retry-After": "0"})", 3);
  const auto begun = Clock::now();
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_GE(Clock::now() - begun, 3s);
  EXPECT_THAT(offsets(), ElementsAre(0, 0, 0, 0));
}

TEST_F(Downloads, ACompletePartialFileNeedsNoRequest) {
  put_file(partial, content);
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_EQ(control("GET", "/log"), Json(Json::Array()));
}

TEST_F(Downloads, AnArchiveThatChangesOnTheServerIsNeverServed) {
  put_file(partial, content.substr(0, 500));
  put_file(profile / "served", std::string(content.size(), 'x'));
  EXPECT_THAT(outcome(), StartsWith("Package checksum mismatch. Expected " + fetch.expected_sha256));
  EXPECT_TRUE(fs::is_empty(partial.parent_path()));
  put_file(profile / "served", content);
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_THAT(offsets(), ElementsAre(500, 0));
}

TEST_F(Downloads, ASiteUnderMaintenanceIsNoExpiredAccount) {
  for (const auto* path : {"/hub-broker/*", "/api/index.php/v1/talvena-hub/download-policy"}) {
    control("POST", "/switches", fmt::format(R"({{"path": "{}", "status": 401, "text": "<html></html>"}})", path));
    EXPECT_THAT(outcome(), EndsWith("returned a web page.")) << path;
    control("DELETE", "/switches");
  }
}

TEST_F(Downloads, AnExpiredTicketEndsTheFetchAndKeepsThePartialFile) {
  put_file(partial, content.substr(0, 500));
  const auto ticket = request_download_ticket(parse_url(fetch.source).value(), fetch.expected_sha256, content.size(),
                                              fetch_download_policy().value());
  control("PUT", "/clock", R"({"offsetSeconds": 200})");
  // With this PC's date the ticket still looks valid here; only the package host knows better.
  control(
      "POST", "/switches",
      fmt::format(
          R"({{"path": "/hub-broker/*", "times": 1, "status": 307, "redirect": "{}", "headers": {{"Date": "{}"}}}})",
          ticket.value().url.text(), format_http_date(now())));
  EXPECT_EQ(outcome(), "Public package authorization was refused: HTTP 403.");
  EXPECT_EQ(outcome(), "signed file");
  EXPECT_THAT(offsets(), ElementsAre(500, 500));
}

TEST_F(Downloads, APauseFreesTheSlotCostsNoAttemptAndOutlastsItsTicket) {
  answer(goes_silent, 3);
  auto download = start(fetch, operation);
  for (const std::uint64_t round : {1, 2, 3}) {
    EXPECT_TRUE(holds_at_least(round * 1000));
    const auto paused = Clock::now();
    pause(true);
    EXPECT_TRUE(eventually([] { return try_acquire_transfer_slot("account:guest").has_value(); }));
    EXPECT_LT(Clock::now() - paused, promptly);
    if (round == 3) control("PUT", "/clock", R"({"offsetSeconds": 200})");
    pause(false);
  }
  EXPECT_EQ(download.get(), "signed file");
  EXPECT_THAT(offsets(), ElementsAre(0, 1000, 2000, 3000));
}

TEST_F(Downloads, ACancellationEndsEveryWait) {
  const auto package_host = fmt::format(R"("host": "{}")", settings::packages_host);
  for (const auto& [members, paused] : std::vector<std::pair<std::string, bool>>{
           {R"("path": "/api/index.php/v1/talvena-hub/download-policy", "headDelay": 600000)", false},
           {R"("path": "/hub-broker/*", "headDelay": 600000)", false},
           {package_host + R"(, "headDelay": 600000)", false},
           {package_host + R"(, "status": 429, "headers": {"Retry-After": "30"})", false},
           {package_host + ", " + std::string(goes_silent), false},
           {package_host + ", " + std::string(goes_silent), true},
       }) {
    control("POST", "/switches", "{" + members + "}");
    LoggedOperation cancelled("cancelled");
    auto download = start(fetch, cancelled);
    EXPECT_TRUE(switch_gets_used());
    if (paused) {
      EXPECT_TRUE(set_download_control_paused("cancelled", true));
    }
    cancelled.cancel();
    EXPECT_EQ(download.wait_for(promptly), std::future_status::ready) << members;
    EXPECT_EQ(download.get(), "Operation cancelled by user.") << members;
    EXPECT_EQ(cancelled.messages().back(), "Operation annulee");
    control("DELETE", "/switches");
  }
}

TEST_F(Downloads, ACancellationDoesNotWaitForATokenRenewalNorLoseIt) {
  pair_with_service();
  expire_access_token();
  control("DELETE", "/log");
  std::unique_lock busy(account_session_lock());  // as during a request on a silent connection
  auto download = start(fetch, operation);
  EXPECT_TRUE(eventually([&] { return is_present(partial.parent_path()); }));
  operation.cancel();
  EXPECT_EQ(download.wait_for(promptly), std::future_status::ready);
  busy.unlock();
  EXPECT_EQ(download.get(), "Operation cancelled by user.");
  wait_for_background_jobs();
  EXPECT_EQ(requests_to(account_api("token")).size(), 1u);
  EXPECT_EQ(get_hub_account_status().message, connected_message);
}

TEST_F(Downloads, ACancellationEndsTheCatalogueRefresh) {
  const auto index =
      load_compact_catalog_index(fmt::format("https://{}/api/v2/creator/catalog-index.json", settings::api_host));
  control("POST", "/switches", R"({"headDelay": 600000})");
  auto refresh = std::async(std::launch::async, [&] {
    return refresh_signed_catalog_before_install({index.value().trust.trust_id}, operation.reporter.stop_token());
  });
  EXPECT_TRUE(switch_gets_used());
  operation.cancel();
  EXPECT_EQ(refresh.wait_for(promptly), std::future_status::ready);
}

TEST_F(Downloads, AGuestDownloadsOneAtATimeAndAtItsRate) {
  serve(750'000);
  answer(goes_silent);
  auto first = start(fetch, operation);
  EXPECT_TRUE(holds_at_least(1000));
  LoggedOperation other("other");
  auto second = start(as_other_package(), other);
  EXPECT_TRUE(is_queued(other));
  EXPECT_EQ(second.wait_for(200ms), std::future_status::timeout);
  EXPECT_THAT(offsets(), ElementsAre(0));

  const auto freed = Clock::now();
  operation.cancel();
  EXPECT_EQ(second.get(), "signed file");
  EXPECT_GE(Clock::now() - freed, 500ms);
}

TEST_F(Downloads, AWaitingDownloadFollowsAChangedPolicy) {
  pair_with_service();
  control("PATCH", "/account", R"({"tier": "member"})");
  auto slot = std::optional(acquire_account_download_slot(operation.reporter).value());
  LoggedOperation other("other");
  auto waiting = std::async(std::launch::async, [&] { return acquire_account_download_slot(other.reporter); });
  EXPECT_TRUE(is_queued(other));
  control("PATCH", "/account", R"({"tier": "korva"})");
  slot.reset();
  const auto unlimited = waiting.get().value();
  EXPECT_EQ(unlimited.policy.download_policy.tier, "korva");
  EXPECT_EQ(outcome(), "signed file") << "runs beside the holder";
}

TEST_F(Downloads, GoOnWhenAnAccountIsLinkedOrLostMeanwhile) {
  for (const bool links : {true, false}) {
    serve(100'000);
    answer(R"("hold": true, "cutAfter": 1000)");
    auto fetched = start(fetch, operation);
    EXPECT_TRUE(switch_gets_used());
    if (links) pair_with_service();
    else revoke_on_site(stored_account().device_id);
    control("DELETE", "/switches");
    EXPECT_EQ(fetched.get(), "signed file");
  }
  EXPECT_TRUE(is_unauthorized(stored_account()));
}

TEST_F(Downloads, EventsSurviveAnOutageAndARestart) {
  pair_with_service();
  const auto account = resolve_download_history_account().value();
  const auto id = format_uuid(random_uuid());
  const SignedInstallAuthorization authorization{.catalog_sequence = 1,
                                                 .package_byte_size = content.size(),
                                                 .publication_id = id,
                                                 .addon_version_id = id,
                                                 .catalog_id = "test"};
  const auto install = [&](const std::string& operation_id) {
    auto recorder = derive_download_identity(account, operation_id, id, authorization, fetch.expected_sha256).value();
    fetch.history = &recorder.value();
    const auto archive = fetch_package_through_cache(fetch, operation.reporter).value();
    EXPECT_TRUE(record_download_receipt(account, operation_id, id, authorization, archive.sha256, archive.size_bytes,
                                        archive.cache_hit));
    wait_for_background_jobs();
  };
  const auto received = [&] {
    std::multiset<std::string> kinds;
    for (const auto known = control("GET", "/account"); const auto& [name, event] : *known.find<Json::Object>("events"))
      if (*event.find<std::string>("addonId") == id) kinds.insert(name.substr(0, name.find(' ')));
    return kinds;
  };
  const auto pending = [&](EventKind kind) { return list_pending_download_events(*account, kind).value().size(); };

  control("POST", "/switches", R"({"path": "/api/index.php/v1/talvena-hub/devices/*", "status": 503})");
  answer(R"("cutAfter": 1000)");
  install("transferred");
  EXPECT_THAT(received(), ElementsAre());
  EXPECT_EQ(pending(EventKind::start), 1);

  control("POST", "/switches", R"({"path": "/api/index.php/v1/talvena-hub/devices/*", "body":
      {"schemaVersion": "hub-download-start-1", "accepted": ["other"], "rejected": [], "acceptedAt": "now"}})");
  EXPECT_EQ(upload_download_starts(refresh_hub_account_session().value()).error().message,
            "Talvena returned an inconsistent download history acknowledgement.");

  control("DELETE", "/switches");
  install("cached");
  EXPECT_THAT(received(), ElementsAre("receipts", "receipts"));
  EXPECT_THAT(HubCall().call("sync_hub_installations", R"({"request": ["startup"]})"), StartsWith(R"({"ok":)"));
  EXPECT_THAT(received(), ElementsAre("receipts", "receipts", "starts"));
  EXPECT_EQ(pending(EventKind::start) + pending(EventKind::receipt), 0);
}

}  // namespace
}  // namespace hub
