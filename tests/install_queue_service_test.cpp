// The account's install list: claims, the install engine's gate, and outcomes that must reach the service.

#include <gmock/gmock.h>

#include <future>

#include "base/uuid.hpp"
#include "catalog/client.hpp"
#include "install_queue/claim_gate.hpp"
#include "install_queue/claims.hpp"
#include "install_queue/refresh.hpp"
#include "platform/jobs.hpp"
#include "platform/user_folders.hpp"
#include "support/catalog_install.hpp"
#include "support/installed_examples.hpp"
#include "support/kill_loop.hpp"
#include "support/paired_account.hpp"

namespace hub {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr auto expired = "Queue claim or destination expired.", offline = "Installation list is unavailable offline.",
               refused = "Installation list changed. Refresh it before continuing.",
               cut_short = "Unable to read Talvena account response.";

std::string list_path(std::string_view suffix = "") { return account_api(fmt::format("install-queue{}", suffix)); }

void change_on_site(const std::string& id, std::string_view change) {
  control("PUT", "/account/list/" + id, fmt::format(R"({{"change":"{}"}})", change));
}

/// "status" or "status reason", as the service has it.
std::string status_on_site(const std::string& id) {
  const auto account = control("GET", "/account");
  for (const auto& item : *account.find<Json::Array>("list")) {
    if (*item.find<std::string>("id") != id) continue;
    const auto* const reason = item.find<std::string>("reasonCode");
    return *item.find<std::string>("status") + (reason ? " " + *reason : "");
  }
  return "removed";
}

/// A paired PC with MSFS 2024, which is the list's primary PC.
class InstallList : public testing::Test {
 protected:
  InstallList() {
    control("PATCH", "/account", R"({"list":[]})");
    devices.push_back(pair_with_service().device_id);
    EXPECT_EQ(prefer({in_2024}), "");
    control("DELETE", "/log");
  }
  ~InstallList() override {
    control("DELETE", "/switches");
    control("PUT", "/clock", R"({"offsetSeconds":0})");
    for (const auto& id : devices) revoke_on_site(id);
  }

  std::string prefer(std::vector<QueueTarget> targets) {
    return error_of(hub.call("set_hub_install_queue_preferences", as_request(QueuePreferences{.targets = targets})));
  }

  /// Publishes a new add-on and puts it on the list. Returns the request that the page would send for it.
  InstallAddonRequest queue_addon(std::string_view members = "") {
    const auto slug = "queued-" + format_uuid(random_uuid()).substr(0, 8);
    publish_addon(slug, "1.0.0", members);
    auto request = catalog_request(hub, slug, simulator.token);
    request.queue_item_id = add_to_list(slug);
    return request;
  }
  static std::string add_to_list(std::string_view slug) {
    return *control("POST", "/account/list", fmt::format(R"({{"slug":"{}"}})", slug)).find<std::string>("id");
  }

  std::string ask(std::string_view command, const std::string& id, std::string_view more = "") {
    return answers.emplace_back(hub.call(command, fmt::format(R"({{"id":"{}"{}}})", id, more)));
  }
  std::string claim(const std::string& id, std::string_view tokens = "null") {
    return ask("claim_hub_install_queue", id, fmt::format(R"(,"targetTokens":{})", tokens));
  }
  std::string report(const QueueStatus& status) {
    return error_of(answers.emplace_back(hub.call("update_hub_install_queue", as_request(status))));
  }
  QueueState list() {
    const auto& answer = answers.emplace_back(hub.call("get_hub_install_queue"));
    return read_record<QueueState>(*parse_json(answer).value().find("ok")).value();
  }
  std::map<std::string, LocalClaim> claims() { return read_local_queue(stored_account()).value().claims; }

  QueueTarget add_msfs_2020() const {
    const auto folder = simulator.home / "roaming/Microsoft Flight Simulator/Packages/Community";
    fs::create_directories(folder);
    return {"msfs2020", compute_community_target_token("msfs-2020", folder.native())};
  }

  const InventedSimulator simulator{memory_folder()};
  const QueueTarget in_2024{"msfs2024", simulator.token};
  const fs::path queue_file = resolve_hub_account_folder().value() / "install-queue.json";
  HubCall hub;
  std::vector<std::string> devices, answers;
};

TEST_F(InstallList, CompletesAnItemOnlyOnceEveryConfirmedDestinationHoldsIt) {
  const auto in_2020 = add_msfs_2020();
  ASSERT_EQ(prefer({in_2024, in_2020}), "");
  auto request = queue_addon();
  const auto id = *request.queue_item_id;
  EXPECT_THAT(ask("preview_hub_install_queue_targets", id),
              HasSubstr(R"("requiresConfirmation":true,"resumed":false)"));
  EXPECT_EQ(error_of(claim(id)), "Confirm the simulators for this add-on before installation.");
  for (const auto& tokens : {Json::Array{}, {"other"}, {simulator.token, simulator.token}})
    EXPECT_EQ(error_of(claim(id, write_record(Json(tokens)))),
              "The confirmed simulators no longer match this installation. Choose again.");
  EXPECT_THAT(requests_to(list_path("/claim")), IsEmpty());

  ASSERT_EQ(error_of(claim(id, write_record(std::vector{in_2020.target_token, simulator.token}))), "");
  for (const auto& token : {simulator.token, in_2020.target_token}) {
    EXPECT_EQ(report({id, "completed"}), "The native registry has not confirmed this exact installation.");
    EXPECT_EQ(ask("check_hub_install_queue_target", id), R"({"ok":false})");
    request.target_token = token;
    ASSERT_EQ(error_of(install_through(hub, request)), "");
    EXPECT_EQ(ask("check_hub_install_queue_target", id, fmt::format(R"(,"targetToken":"{}")", token)),
              R"({"ok":true})");
  }
  const auto lease_token = claims().at(id).lease_token;
  EXPECT_EQ(report({id, "completed"}), "");
  EXPECT_EQ(status_on_site(id), "completed");

  // Queued again, it needs no confirmation, and such a claim admits no install.
  request.queue_item_id = add_to_list(request.package_name);
  EXPECT_EQ(error_of(claim(*request.queue_item_id)), "");
  EXPECT_THAT(error_of(install_through(hub, request)), HasSubstr(expired));
  EXPECT_EQ(report({*request.queue_item_id, "completed"}), "");

  list();
  for (const auto& texts : {answers, hub.events}) EXPECT_THAT(texts, testing::Each(Not(HasSubstr(lease_token))));
}

TEST_F(InstallList, DeploysNothingThatTheSiteTookAwayDuringTheDownload) {
  const std::pair<std::string, std::string> cases[] = {{"cancel", expired}, {"retry", refused}, {"remove", refused}};
  for (const std::string profile : {"tvpkg-1", "tvpkg-2"}) {
    auto request = queue_addon(fmt::format(R"("profile":"{}")", profile));
    for (const auto& [change, refusal] : cases) {
      const auto id = *(request.queue_item_id = add_to_list(request.package_name));
      ASSERT_EQ(error_of(claim(id)), "");
      change_on_site(id, change);  // the gate before the download asks no service, so this happens on the way
      hub.events.clear();
      EXPECT_THAT(error_of(install_through(hub, request)), HasSubstr(refusal)) << profile << change;
      EXPECT_THAT(hub.events, testing::Contains(HasSubstr(R"("stage":"deploy")")));
      EXPECT_THAT(everything_in(simulator.community), IsEmpty());
    }
  }
}

TEST_F(InstallList, DeploysOnlyWithTheServicesAnswerAndWaitsForItAsLongAsTheLeaseRuns) {
  const auto request = queue_addon();
  const auto id = *request.queue_item_id;
  ASSERT_EQ(error_of(claim(id)), "");
  change_answers(list_path("/" + id + "/status"), R"("status":503)");
  control("PUT", "/clock", R"({"offsetSeconds":200})");  // the first answer shows that the lease has run out
  EXPECT_THAT(error_of(install_through(hub, request)), HasSubstr(expired));
  EXPECT_THAT(everything_in(simulator.community), IsEmpty());
  EXPECT_EQ(report({id, "downloading"}), expired);

  control("DELETE", "/switches");
  ASSERT_EQ(error_of(claim(id)), "");
  change_answers(list_path("/" + id + "/status"), R"("cutAfter":1,"times":2)");
  EXPECT_EQ(report({id, "downloading"}), cut_short);
  EXPECT_EQ(error_of(install_through(hub, request)), "");
}

TEST_F(InstallList, ACancelledInstallWaitsForNoTokenNorForTheListThatWaitsForOne) {
  const auto request = queue_addon();
  const auto id = *request.queue_item_id;
  ASSERT_EQ(error_of(claim(id)), "");
  const auto item = claims().at(id).item;
  const QueueClaimCheck check{id, item.addon_id, item.publication_id, item.addon_version_id, simulator.token, true};
  const auto renews = [] { return eventually([] { return !requests_to(account_api("token")).empty(); }); };
  for (const bool by_list : {false, true}) {
    expire_access_token();
    control("DELETE", "/log");
    change_answers(account_api("token"), R"("hold":true)");
    std::future<Result<QueueState>> reading;
    if (by_list) reading = std::async(std::launch::async, get_hub_install_queue);
    EXPECT_TRUE(!by_list || renews());
    std::stop_source cancelled;
    auto confirmation = std::async(std::launch::async, confirm_queue_claim_for_install, check, cancelled.get_token());
    EXPECT_TRUE(renews());
    cancelled.request_stop();
    EXPECT_EQ(confirmation.wait_for(std::chrono::seconds(3)), std::future_status::ready) << by_list;
    control("DELETE", "/switches");
    wait_for_background_jobs();
  }
}

TEST_F(InstallList, ALeaseGoesByTheServicesClock) {
  control("PUT", "/clock", R"({"offsetSeconds":-180})");  // a lease lasts 120 s
  const auto request = queue_addon();
  ASSERT_EQ(error_of(claim(*request.queue_item_id)), "");
  EXPECT_EQ(error_of(install_through(hub, request)), "");
}

TEST_F(InstallList, AClaimWhoseAnswerIsLostIsMadeAgainForTheSameFolder) {
  ASSERT_EQ(prefer({in_2024, add_msfs_2020()}), "");
  const auto request = queue_addon();
  const auto id = *request.queue_item_id;
  change_answers(list_path("/claim"), R"("cutAfter":1,"times":1)");
  EXPECT_EQ(error_of(claim(id, write_record(std::vector{simulator.token}))), cut_short);
  EXPECT_EQ(status_on_site(id), "claimed");
  EXPECT_THAT(error_of(install_through(hub, request)), HasSubstr(expired)) << "without a lease";

  EXPECT_THAT(list().local_resume_ids, ElementsAre(id));
  EXPECT_THAT(ask("preview_hub_install_queue_targets", id), HasSubstr(R"("resumed":true)"));
  ASSERT_EQ(error_of(claim(id)), "");
  EXPECT_EQ(claims().at(id).targets.size(), 1u);
  EXPECT_EQ(error_of(install_through(hub, request)), "");
}

TEST_F(InstallList, OneInstallServesTwoSimulatorsThatShareTheirFolder) {
  const auto packages = simulator.home / "roaming/Microsoft Flight Simulator/Packages";
  fs::create_directories(packages);
  fs::create_directory_symlink(simulator.community, packages / "Community");
  const QueueTarget in_2020{"msfs2020", compute_community_target_token("msfs-2020", simulator.community.native())};
  ASSERT_EQ(prefer({in_2024, in_2020}), "");
  for (const auto& token : {simulator.token, in_2020.target_token}) {
    auto request = queue_addon();
    const auto id = *request.queue_item_id;
    request.target_token = token;
    ASSERT_EQ(error_of(claim(id, write_record(std::vector{simulator.token, in_2020.target_token}))), "");
    ASSERT_EQ(error_of(install_through(hub, request)), "");
    EXPECT_EQ(claims().at(id).targets.size(), 2u);
    EXPECT_EQ(report({id, "completed"}), "") << token;
  }
}

TEST_F(InstallList, AClaimAdmitsOnlyItsPublicationItsFolderAndAFreshLease) {
  const auto request = queue_addon(), other = queue_addon();
  const auto id = *request.queue_item_id;
  ASSERT_EQ(error_of(claim(id)), "");
  const auto refusal_of = [&](InstallAddonRequest changed, const std::string& item, const std::string& token) {
    changed.queue_item_id = item;
    changed.target_token = token;
    return error_of(install_through(hub, changed));
  };
  EXPECT_THAT(refusal_of(other, id, simulator.token),
              HasSubstr("Queued publication changed. Add this version again from the website."));
  EXPECT_THAT(refusal_of(request, id, add_msfs_2020().target_token), HasSubstr(expired));
  for (const auto& item : {*other.queue_item_id, "../" + id})
    EXPECT_THAT(refusal_of(other, item, simulator.token), HasSubstr("Queue claim unavailable"));

  auto queue = read_local_queue(stored_account()).value();
  queue.claims.at(id).item.lease_expires_at = format_rfc3339(now() + std::chrono::seconds(4));
  put_file(queue_file, write_record(queue));
  EXPECT_THAT(refusal_of(request, id, simulator.token), HasSubstr(expired));
  EXPECT_THAT(hub.events, testing::Each(Not(HasSubstr(R"("stage":"cache")"))));
}

TEST_F(InstallList, BlocksWhatCannotBeInstalledHereWithItsReason) {
  const auto revoked = queue_addon(), for_2020 = queue_addon(R"("targets":["msfs-2020-community"])");
  control("DELETE", "/catalog/publications/" + *catalog_line(revoked.package_name).find<std::string>("publicationId"));
  publish_addon(revoked.package_name, "2.0.0");  // other tests expect the newest publication to be good
  for (const auto& [id, reason] : {std::pair{*revoked.queue_item_id, "addon_unavailable"},
                                   std::pair{*for_2020.queue_item_id, "simulator_mismatch"}}) {
    EXPECT_THAT(ask("preview_hub_install_queue_targets", id), HasSubstr(R"("targets":[])"));
    EXPECT_THAT(claim(id), HasSubstr(R"("status":"blocked")"));
    EXPECT_EQ(status_on_site(id), fmt::format("blocked {}", reason));
  }
}

TEST_F(InstallList, ClaimsNothingWhileTheSimulatorRunsOrAnotherPcIsPrimary) {
  const auto id = *queue_addon().queue_item_id;
  {
    const StandInSimulator running;
    EXPECT_EQ(error_of(claim(id)), "simulator_running: Close Microsoft Flight Simulator before installation.");
  }
  devices.push_back(pair_with_service().device_id);
  EXPECT_EQ(prefer({in_2024}), "Installation destinations were not confirmed by the server.");
  EXPECT_TRUE(list().device.has_other_primary);
  EXPECT_EQ(error_of(claim(id)), "Choose valid installation destinations on the primary PC.");
  EXPECT_THAT(requests_to(list_path("/claim")), IsEmpty());

  revoke_on_site(devices.front());  // the pending choice now makes this PC the primary one
  EXPECT_EQ(error_of(claim(id)), "");
}

TEST_F(InstallList, ResumesALapsedClaimIntoTheFolderFirstChosen) {
  const auto request = queue_addon();
  const auto id = *request.queue_item_id;
  ASSERT_EQ(error_of(claim(id)), "");
  change_on_site(id, "lapse");
  ASSERT_EQ(prefer({add_msfs_2020()}), "");
  EXPECT_THAT(list().local_resume_ids, ElementsAre(id));
  EXPECT_THAT(ask("preview_hub_install_queue_targets", id), HasSubstr(simulator.token));
  EXPECT_THAT(claim(id), HasSubstr(simulator.token));
  EXPECT_EQ(error_of(install_through(hub, request)), "");

  change_on_site(id, "retry");
  EXPECT_THAT(list().local_resume_ids, IsEmpty());
  EXPECT_THAT(claims(), IsEmpty());
}

TEST_F(InstallList, KeepsAnOutcomeUntilTheServiceHasIt) {
  const auto request = queue_addon();
  const auto id = *request.queue_item_id;
  ASSERT_EQ(error_of(claim(id)), "");
  EXPECT_EQ(report({id, "blocked", "invented"}), "A blocked installation needs a supported reason.");
  change_answers(list_path("/" + id + "/status"), R"("status":503)");
  EXPECT_EQ(report({id, "blocked", "download_failed"}), "Installation list is temporarily unavailable.");

  EXPECT_EQ(list().items.at(0).reason_code, "download_failed");
  EXPECT_THAT(claim(id), HasSubstr(R"("status":"blocked")"));
  EXPECT_EQ(report({id, "cancelled"}), "This installation already has an outcome awaiting synchronization.");
  EXPECT_EQ(report({id, "installing"}), "This installation has an outcome awaiting synchronization.");
  EXPECT_THAT(error_of(install_through(hub, request)), HasSubstr(expired));
  EXPECT_EQ(status_on_site(id), "claimed");

  // After a long outage the service may refuse the old lease.
  change_on_site(id, "lapse");
  control("DELETE", "/switches");
  change_answers(list_path("/" + id + "/status"), R"("status":409,"times":1)");
  list();
  EXPECT_EQ(status_on_site(id), "blocked download_failed");
}

TEST_F(InstallList, AnOutcomeIsVoidOnceAnotherPcHasTheItem) {
  const auto id = *queue_addon().queue_item_id;
  ASSERT_EQ(error_of(claim(id)), "");
  change_answers(list_path("/" + id + "/status"), R"("status":503)");
  EXPECT_NE(report({id, "cancelled"}), "");
  const auto account = control("GET", "/account");
  auto item = account.find<Json::Array>("list")->front();
  item.if_object()->push_back({"owner", "another-pc"});
  control("PATCH", "/account", write_record(Json(Json::Object{{"list", Json::Array{sorted_by_key(item)}}})));
  EXPECT_EQ(list().items.at(0).status, "claimed");
  EXPECT_THAT(claims(), IsEmpty());
}

TEST_F(InstallList, AnItemThatEndsBeforeItsOutcomeArrivesCanBePutBackOnTheList) {
  const auto ended = *queue_addon().queue_item_id, other = *queue_addon().queue_item_id;
  for (const auto& id : {ended, other}) ASSERT_EQ(error_of(claim(id)), "");
  change_answers(list_path("/*"), R"("status":503)");
  for (const auto& id : {ended, other}) EXPECT_NE(report({id, "cancelled"}), "");
  control("DELETE", "/switches");
  change_answers(list_path("/" + ended + "/status"), R"("status":409,"hold":true,"times":1)");
  auto reading = std::async(std::launch::async, [&] { return hub.call("get_hub_install_queue"); });
  ASSERT_TRUE(
      eventually([] { return *control("GET", "/switches").if_array()->at(0).find<std::uint64_t>("used") > 0; }));
  change_on_site(ended, "cancel");  // the service then answers a claim without a lease
  control("DELETE", "/switches");
  EXPECT_EQ(error_of(reading.get()), "");

  change_on_site(ended, "retry");
  list();
  EXPECT_EQ(error_of(claim(ended)), "");
  EXPECT_EQ(status_on_site(ended), "claimed");
}

TEST_F(InstallList, AtTheLimitExpiredClaimsOfRemovedItemsAreDropped) {
  const auto request = queue_addon();
  const auto listed = *request.queue_item_id, next = add_to_list(request.package_name);
  ASSERT_EQ(error_of(claim(listed)), "");
  auto queue = read_local_queue(stored_account()).value();
  queue.claims.at(listed).pending_terminal = {"blocked", "download_failed"};
  change_answers(list_path("/" + listed + "/status"), R"("status":503)");  // so that its outcome stays unsent
  for (auto removed = queue.claims.at(listed); queue.claims.size() <= 100;) {
    removed.item.id = format_uuid(random_uuid());
    queue.claims[removed.item.id] = removed;
  }
  put_file(queue_file, write_record(queue));
  EXPECT_EQ(error_of(claim(next)), "Too many local claims.");
  EXPECT_EQ(status_on_site(next), "pending");

  for (auto& [id, held] : queue.claims) held.item.lease_expires_at = "2020-01-01T00:00:00Z";
  put_file(queue_file, write_record(queue));
  EXPECT_EQ(error_of(claim(next)), "");
  EXPECT_THAT(claims(), testing::UnorderedElementsAre(testing::Key(listed), testing::Key(next)));
}

TEST_F(InstallList, SurvivesEveryInterruptionOfPreferencesClaimAndReport) {
  const auto slug = queue_addon().package_name;
  const auto account = stored_account();
  const auto paired = queue_file.parent_path();
  fs::remove(queue_file);
  const ScopedVariable account_folder("TALVENA_HUB_ACCOUNT_DIR", paired.c_str());
  change_answers("*", R"("headers":{"connection":"close"})");  // forked trials must not share a TLS connection
  std::string id;
  survive_every_interruption({
      .prepare =
          [&](const fs::path& folder) {
            fs::copy(paired, folder);
            setenv("TALVENA_HUB_ACCOUNT_DIR", folder.c_str(), 1);
            id = add_to_list(slug);
            EXPECT_TRUE(check_queue_item_in_compact_catalog(account.base_url, {}, {}));  // stores the sequence
          },
      .operation = [&](const fs::path&) -> Result<void> {
        TRY(set_hub_install_queue_preferences({.targets = std::vector{in_2024}}));
        TRY(claim_hub_install_queue(id, std::nullopt));
        TRY(update_hub_install_queue({id, "cancelled"}));
        return {};
      },
      .recovery = [](const fs::path&) -> Result<void> {
        TRY(get_hub_install_queue());
        return {};
      },
      .check =
          [&](const fs::path&, Ending ending) {
            const auto status = status_on_site(id);
            if (const auto held = claims(); held.contains(id)) {
              EXPECT_FALSE(held.at(id).pending_terminal);
              if (status != "pending") {
                EXPECT_THAT(status, testing::StartsWith(held.at(id).item.status));
              }
              if (!is_final_queue_status(held.at(id).item.status)) {
                EXPECT_TRUE(claim_hub_install_queue(id, std::nullopt)) << status;
              }
            } else {
              EXPECT_EQ(status, "pending");
            }
            EXPECT_TRUE(ending != Ending::succeeded || status == "cancelled cancelled_by_user") << status;
            change_on_site(id, "remove");
          },
  });
}

TEST_F(InstallList, StoresNoClaimFromAHostileService) {
  const auto id = *queue_addon().queue_item_id;
  const auto state = list();
  const auto answer_with = [](const Json& data) { return R"("body":{"data":)" + write_record(data) + "}"; };
  const auto listed = [&](auto change) {
    auto changed = state;
    change(changed);
    return answer_with(parse_json(write_record(changed)).value());
  };
  const auto granted = [&](auto change, std::size_t token_size = 32) {
    auto item = state.items.at(0);
    item.status = "claimed";
    change(item);
    auto members = *parse_json(write_record(item)).value().if_object();
    members.push_back({"leaseToken", std::string(token_size, 't')});
    return answer_with(Json::Object{{"schemaVersion", state.schema_version}, {"item", members}});
  };
  const auto stranger = format_uuid(random_uuid());
  const struct {
    std::string suffix, answer, refusal;
  } cases[] = {
      {"", listed([](QueueState& s) { s.items.resize(101, s.items[0]); }), "Invalid installation list device."},
      {"", listed([](QueueState& s) { s.device.id = "another"; }), "Invalid installation list device."},
      {"", listed([](QueueState& s) { s.items[0].id = "../token"; }), "Invalid installation list item."},
      {"", listed([](QueueState& s) { s.device.simulator_ids = {{"msfs-2024"}}; }),
       "Invalid installation list simulators."},
      {"", listed([](QueueState& s) { s.schema_version += "0"; }), "Unsupported installation list response."},
      {"", R"("status":401,"times":2)", std::string(authorization_expired)},
      {"/claim", granted([&](QueueItem& i) { i.publication_id = stranger; }), "Queue publication identity changed."},
      {"/claim", granted([&](QueueItem& i) { i.id = stranger; }), "Claim identity mismatch."},
      {"/claim", granted([](QueueItem&) {}, 31), "Invalid claim lease"},
      {"/claim", granted([](QueueItem& i) { i.status = "completed"; }),
       "Claim does not match the requested active item."},
      {"/claim", R"("bytes":1048577)", "Talvena account response exceeds the size limit."},
      {"/claim", R"("redirect":"https://elsewhere.example/")", "Installation list is temporarily unavailable."},
      {"/claim", R"("text":"{}","headDelay":60000)", offline},
  };
  for (const auto& [suffix, answer, refusal] : cases) {
    change_answers(list_path(suffix), R"("times":1,)" + answer);
    EXPECT_EQ(error_of(claim(id)), refusal);
    for (const auto& [key, held] : claims()) EXPECT_EQ(held.lease_token, "") << refusal;
  }
  EXPECT_EQ(error_of(claim(id)), "");  // the account is still connected
}

TEST_F(InstallList, WritesNothingWhenThePcIsPairedAnewDuringAnAnswer) {
  const auto id = *queue_addon().queue_item_id;
  const auto pairing = begin_confirmed_pairing();
  change_answers(list_path("/claim"), R"("hold":true)");
  auto answer = std::async(std::launch::async, [&] { return claim(id); });
  ASSERT_TRUE(eventually([&] { return status_on_site(id) == "claimed"; }));
  const auto before = read_file(queue_file, 4096).value();
  ASSERT_TRUE(poll_hub_pairing(pairing));
  control("DELETE", "/switches");
  devices.push_back(stored_account().device_id);
  EXPECT_EQ(error_of(answer.get()), authorization_expired);
  EXPECT_EQ(read_file(queue_file, 4096).value(), before);
  EXPECT_TRUE(list().local_selection_missing);
}

TEST_F(InstallList, SetsADamagedFileAsideAndSendsNoIdOfItUnchecked) {
  const auto id = *queue_addon().queue_item_id;
  ASSERT_EQ(error_of(claim(id)), "");
  const auto sound = read_local_queue(stored_account()).value();
  const auto with_claim = [&](auto change) {
    auto queue = sound;
    change(queue.claims.at(id));
    return write_record(queue);
  };
  const std::string cases[] = {write_record(sound).substr(1), write_record(sound) + std::string(1 << 20, ' '),
                               with_claim([](LocalClaim& c) { c.pending_terminal = {"cancelled"}; }),
                               with_claim([](LocalClaim& c) { c.targets[0].simulator_id = "msfs-2024"; })};
  for (const auto& content : cases) {
    put_file(queue_file, content);
    EXPECT_TRUE(list().local_selection_missing);
    EXPECT_EQ(read_file(fs::path(queue_file) += ".damaged", 2 << 20).value(), content);
    EXPECT_EQ(prefer({in_2024}), "");
    EXPECT_EQ(error_of(claim(*queue_addon().queue_item_id)), "");
  }
  put_file(queue_file, with_claim([](LocalClaim& c) { c.item.id = "../../token"; }));
  EXPECT_EQ(report({id, "installing"}), "Invalid installation list item.");
  EXPECT_EQ(report({id + "/..", "installing"}), "Invalid installation list status.");
  EXPECT_EQ(error_of(claim(id + "/..")), "Invalid installation item.");

  fs::remove(queue_file);
  fs::create_symlink(queue_file, queue_file);  // ELOOP: unreadable even for root
  EXPECT_EQ(prefer({in_2024}), "Queue state unavailable");
  EXPECT_TRUE(fs::is_symlink(queue_file));
}

}  // namespace
}  // namespace hub
