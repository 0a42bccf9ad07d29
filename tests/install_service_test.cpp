// From the service's catalogue to the Community folder.

#include <gmock/gmock.h>

#include <future>

#include "base/uuid.hpp"
#include "catalog/client.hpp"
#include "shell/dispatcher.hpp"
#include "support/catalog_install.hpp"
#include "support/flush_audit.hpp"
#include "support/install_examples.hpp"
#include "support/installed_examples.hpp"
#include "support/ordinary_user.hpp"
#include "support/steam_profile.hpp"

namespace hub {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// An add-on that no other test has. Version 2 of a bundle retires the package "-old" and brings "-new".
struct TestAddon {
  std::string publish(const std::string& version) const {
    auto members = fmt::format(R"("profile":"{}")", profile);
    if (is_bundle())
      members +=
          fmt::format(R"(,"manuals":true,"folders":[{{"folder":"{0}","size":9}},{{"folder":"{0}-{1}","size":9}}])",
                      slug, version == "1.0.0" ? "old" : "new");
    return publish_addon(slug, version, members);
  }
  bool is_bundle() const { return profile.ends_with('2'); }

  std::string profile;
  std::string slug = "test-" + format_uuid(random_uuid()).substr(0, 8);
};

std::string adopt_through(HubCall& hub, const InstallAddonRequest& like) {
  return hub.call("adopt_existing_addon",
                  as_request(AdoptAddonRequest{like.addon_id, like.name, like.version, like.author, like.package_name,
                                               like.checksum, like.catalog_trust_id, like.download_url,
                                               like.format_version, like.target_simulator_id, like.target_token}));
}

/// "package version state" of each listed installation.
std::vector<std::string> listing(HubCall& hub) {
  std::vector<std::string> lines;
  const auto listed = hub.value("get_installed_addons");
  for (const auto& entry : *listed.if_array())
    lines.push_back(fmt::format("{} {} {}", *entry.find<std::string>("packageName"),
                                *entry.find<std::string>("version"), *entry.find<std::string>("integrityState")));
  return lines;
}

/// All files, but for the content of the install manifests, which differs from one install to the next.
Files files_in(const fs::path& folder) {
  auto files = everything_in(folder);
  std::erase_if(files, [](const auto& file) { return file.second == "(folder)"; });
  for (auto& [path, content] : files)
    if (path.ends_with(install_manifest_name)) content.clear();
  return files;
}

/// The versions of the add-on whose manuals are in the store.
std::vector<std::string> manuals_of(const InstallAddonRequest& request) {
  std::vector<std::string> versions;
  const auto folder = documentation_root_folder().value() / request.addon_id;
  for (const auto& entry : list_folder(folder).value_or(std::vector<FolderEntry>())) versions.push_back(entry.name);
  return versions;
}

void live_through_all_operations(const TestAddon& addon, const std::string& simulator_id, const fs::path& community) {
  const auto token = compute_community_target_token(simulator_id, community.native());
  const auto& slug = addon.slug;
  const auto expect_installed = [&](HubCall& hub, const InstallAddonRequest& request, std::string_view sibling) {
    std::vector<std::string> expected{fmt::format("{} {} current", slug, request.version)};
    if (addon.is_bundle()) expected.push_back(fmt::format("{}-{} {} current", slug, sibling, request.version));
    EXPECT_EQ(listing(hub), expected);
    EXPECT_EQ(manuals_of(request), std::vector<std::string>(addon.is_bundle(), request.version));
    EXPECT_THAT(files_in(community)[slug + "/manifest.json"], HasSubstr(request.version));
  };
  HubCall hub;

  addon.publish("1.0.0");
  const auto first = catalog_request(hub, slug, token);
  const auto answer = install_through(hub, first);
  ASSERT_EQ(error_of(answer), "");
  EXPECT_THAT(answer, testing::Not(HasSubstr("targetPath")));
  expect_installed(hub, first, "old");
  Files own{{slug + "/mine/notes.txt", "mine"}};
  if (addon.is_bundle()) own[slug + "-old/livery.dds"] = "mine too";
  for (const auto& [path, content] : own) put_file(community / path, content);

  addon.publish("2.0.0");
  const auto second = catalog_request(hub, slug, token);
  ASSERT_EQ(error_of(install_through(hub, second)), "");
  expect_installed(hub, second, "new");
  const auto updated = files_in(community);
  EXPECT_THAT(updated, testing::IsSupersetOf(own));

  put_file(community / slug / "manifest.json", "damaged");
  fs::remove(community / slug / "layout.json");
  EXPECT_THAT(install_through(hub, second), HasSubstr(R"("cacheHit":true)"));
  EXPECT_EQ(files_in(community), updated);

  ASSERT_EQ(error_of(uninstall_through(hub, second)), "");
  EXPECT_EQ(files_in(community), own);
  EXPECT_THAT(listing(hub), IsEmpty());
  EXPECT_THAT(manuals_of(second), IsEmpty());

  auto by_hand = updated;
  std::erase_if(by_hand, [](const auto& file) { return file.first.ends_with(install_manifest_name); });
  for (const auto& [path, content] : by_hand) put_file(community / path, content);
  ASSERT_EQ(error_of(adopt_through(hub, second)), "");
  EXPECT_THAT(listing(hub), ElementsAre(slug + " 2.0.0 unknown"));
  ASSERT_EQ(error_of(uninstall_through(hub, second)), "");
  EXPECT_EQ(files_in(community), by_hand);

  ASSERT_EQ(error_of(adopt_through(hub, second)), "");
  ASSERT_EQ(error_of(install_through(hub, second)), "");
  EXPECT_EQ(files_in(community), updated);
  ASSERT_EQ(error_of(uninstall_through(hub, second)), "");
  EXPECT_EQ(files_in(community), own);
}

TEST(Install, EveryOperationInEveryProfileAndSimulatorUnderProton) {
  as_ordinary_user([] {
    for (const auto* profile : {"tvpkg-1", "install-recipe-1", "tvpkg-2", "install-recipe-2"})
      for (const auto& [id, game] : {std::pair("msfs-2020", msfs_2020), {"msfs-2024", msfs_2024}}) {
        SCOPED_TRACE(fmt::format("{} in {}", profile, id));
        const SteamHome home(memory_folder(install_room));
        live_through_all_operations({profile}, id,
                                    home.add_simulator(game).set_packages("C:\\Packages", "drive_c/Packages"));
      }
  });
}

TEST(Install, AnUpdateRemovesTheOldVersionElsewhereOrNamesItsFolder) {
  as_ordinary_user([] {
    const InventedSimulator simulator(memory_folder(install_room));
    const auto community_2024 = simulator.community.parent_path() / "Community2024";
    fs::create_directory(community_2024);
    const TestAddon addon{"tvpkg-2"};
    const auto& slug = addon.slug;
    HubCall hub;
    const auto install = [&](const fs::path& community) {
      const auto token = compute_community_target_token("msfs-2024", community.native());
      return install_through(hub, catalog_request(hub, slug, token));
    };
    addon.publish("1.0.0");
    ASSERT_EQ(error_of(install(simulator.community)), "");
    simulator.write(slug + "-old/mine.txt", "mine");

    publish_addon(slug, "2.0.0");  // no longer a bundle
    ASSERT_EQ(error_of(install(simulator.community)), "");
    EXPECT_THAT(listing(hub), ElementsAre(slug + " 2.0.0 current"));

    publish_addon(slug, "3.0.0", R"("targets":["msfs-2024-community2024"])");
    auto other = hold_as_another_hub(simulator.community);
    EXPECT_THAT(install(community_2024), HasSubstr(fmt::format(R"("remainingFolders":["Community/{}"])", slug)));
    other = Descriptor();
    EXPECT_THAT(listing(hub), testing::UnorderedElementsAre(slug + " 2.0.0 current", slug + " 3.0.0 current"));
    EXPECT_THAT(install(community_2024), testing::Not(HasSubstr("remainingFolders")));
    EXPECT_THAT(listing(hub), ElementsAre(slug + " 3.0.0 current"));
    EXPECT_EQ(files_in(simulator.community), (Files{{slug + "-old/mine.txt", "mine"}}));
  });
}

/// Version 1 is installed and holds a file of the user's; `request` is for version 2.
class Update : public testing::TestWithParam<const char*> {
 protected:
  void SetUp() override {
    addon.publish("1.0.0");
    ASSERT_EQ(error_of(install_through(hub, catalog_request(hub, addon.slug, simulator.token))), "");
    simulator.write(addon.slug + "/mine.txt", "mine");
    publication_id = addon.publish("2.0.0");
    request = catalog_request(hub, addon.slug, simulator.token);
    request.operation_id = "update";
    before = state();
  }

  using State = std::tuple<Files, std::vector<std::string>, std::vector<std::string>>;
  State state() { return {everything_in(simulator.community), listing(hub), manuals_of(request)}; }

  /// Runs the command in this process, so that the application can act while the install waits for it.
  std::string update(const Application& application) {
    request.catalog_trust_id = load_compact_catalog_index(catalog_index_address).value().trust.trust_id;
    std::promise<std::string> answer;
    Dispatcher(all_commands(), application)
        .call(std::string(install_command(request)), parse_json(as_request(request)).value(),
              [&](std::string text) { answer.set_value(std::move(text)); });
    return error_of(answer.get_future().get());
  }

  void expect_refused(const std::string& error, std::string_view expected) {
    EXPECT_EQ(error, expected);
    EXPECT_EQ(state(), before) << expected;
  }

  const InventedSimulator simulator{memory_folder(install_room)};
  const TestAddon addon{GetParam()};
  HubCall hub;
  std::string publication_id;
  InstallAddonRequest request;
  State before;
};
INSTANTIATE_TEST_SUITE_P(SingleAndBundle, Update, testing::Values("tvpkg-1", "tvpkg-2"));

TEST_P(Update, StopsForASimulatorThatStartsMeanwhileOrRuns) {
  constexpr auto refusal =
      "native_operation_failed: simulator_running: Close Microsoft Flight Simulator before installation.";
  std::optional<StandInSimulator> running;
  expect_refused(update(on_stage("deploy", [&] { running.emplace(); })), refusal);
  hub.events.clear();
  expect_refused(error_of(install_through(hub, request)), refusal);
  EXPECT_THAT(hub.events, IsEmpty());
}

TEST_P(Update, StopsWhenItsPublicationChangesOrIsRevokedMeanwhile) {
  const auto path = "/catalog/publications/" + publication_id;
  const auto sign_a_conflict = [&] {
    control(
        "PUT", path,
        R"({"payload":{"installation":{"conflicts":[{"packageName":"x","label":"X","severity":"warning","note":"N"}]}}})");
  };
  expect_refused(update(on_stage("deploy", sign_a_conflict)),
                 "native_operation_failed: The signed installation changed during preparation; refresh the catalog "
                 "and retry.");
  addon.publish("2.0.0");
  expect_refused(update(on_stage("deploy", [&] { control("DELETE", path); })),
                 "native_operation_failed: This Creator publication has been revoked.");
  addon.publish("3.0.0");  // other tests expect the newest publication to be good
}

TEST_P(Update, GoesOnWhenTheCatalogMovesOnAndKeepsASecondHubOut) {
  const auto meanwhile = [&] {
    constexpr std::string_view locked = "Another operation is already running in this Community folder.";
    EXPECT_EQ(error_of(install_through(hub, request)), fmt::format("operation_locked: {}", locked));
    EXPECT_EQ(error_of(uninstall_through(hub, request)), locked);
    EXPECT_EQ(error_of(adopt_through(hub, request)), locked);
    EXPECT_EQ(HubCall().end(), 0);  // its start leaves the staging folders alone
    addon.publish("3.0.0");
  };
  EXPECT_EQ(update(on_stage("deploy", meanwhile)), "");
  EXPECT_THAT(listing(hub), testing::Contains(addon.slug + " 2.0.0 current"));
}

// The kill loop audits the form with a handed-in authorisation, which has no preflight to overlap with.
TEST_P(Update, FlushesBesideItsLastPreflight) {
  FlushAudit audit;
  std::mutex mutex;
  set_change_hook([&](std::string_view what, const fs::path& path) {
    const std::lock_guard hold(mutex);
    audit.see(what, path);
    return 0;
  });
  EXPECT_EQ(update(on_stage("none", {})), "");
  set_change_hook(nullptr);
}

TEST_P(Update, CanBeCancelledAtEachStageBeforeTheJournal) {
  std::vector<std::string> stages{"prepare", "cache", "download", "verify", "extract", "deploy"};
  if (!addon.is_bundle()) stages.push_back("manifest");
  for (const auto& stage : stages) {
    SCOPED_TRACE(stage);
    const auto cancel = on_stage(stage, [] { EXPECT_TRUE(cancel_install_operation("update")); });
    std::string last_event;
    expect_refused(update({.emit = [&](auto name, std::string event) { cancel.emit(name, last_event = event); }}),
                   "operation_cancelled: Operation cancelled by user.");
    EXPECT_THAT(last_event, HasSubstr(R"("stage":"cancelled","progress":100)"));
  }

  std::vector<std::string> seen;
  const auto note = [&](auto, std::string event) {
    const auto stage = *parse_json(event).value().find<std::string>("stage");
    if (stage != "cache" && (seen.empty() || seen.back() != stage)) seen.push_back(stage);
  };
  EXPECT_EQ(update({.emit = note}), "");
  if (addon.is_bundle()) EXPECT_THAT(seen, ElementsAre("prepare", "extract", "deploy", "done"));
  else EXPECT_THAT(seen, ElementsAre("prepare", "extract", "verify", "manifest", "deploy", "done"));
}

TEST_P(Update, InstallsNothingThatDiffersFromWhatWasSigned) {
  constexpr auto differs = "trust_refused: Install request does not match the native verified catalog binding.",
                 unknown = "native_operation_failed: Addon is not installable in the refreshed catalog.";
  const TestAddon another{"tvpkg-1"};
  another.publish("1.0.0");
  const auto other = catalog_request(hub, another.slug, simulator.token);
  const auto unsigned_target = simulator.community.parent_path() / "Community2024";
  fs::create_directory(unsigned_target);
  using Request = InstallAddonRequest;
  const std::pair<std::function<void(Request&)>, std::string_view> cases[] = {
      {[&](Request& r) { r.addon_id = other.addon_id; }, unknown},
      {[](Request& r) { r.version = "2.0.1"; }, unknown},
      {[](Request& r) { r.version = "1.0.0"; }, differs},
      {[&](Request& r) { r.package_name = other.package_name; }, differs},
      {[&](Request& r) { r.sha256 = other.sha256; }, differs},
      {[&](Request& r) { std::tie(r.sha256, r.checksum) = std::tuple(std::nullopt, other.checksum); }, differs},
      {[&](Request& r) { r.download_url = other.download_url; }, differs},
      {[](Request& r) { r.download_url = "/tmp/local.zip"; }, differs},
      {[](Request& r) { r.format_version->replace(0, 5, "install-recipe"); }, differs},
      {[](Request& r) { r.catalog_trust_id.reset(); },
       "native_operation_failed: Installation requires a natively verified signed catalog."},
      {[](Request& r) { r.catalog_trust_id = "invented"; },
       "trust_refused: Catalog trust proof is missing; refresh the catalog before installing."},
      {[&](Request& r) { r.target_token = compute_community_target_token("msfs-2024", unsigned_target.native()); },
       "native_operation_failed: Package is not signed for the selected simulator target."},
      {[](Request& r) { r.target_simulator_id = "msfs-2020"; },
       "native_operation_failed: The selected Community target is no longer available or does not match the "
       "simulator."},
      {[](Request& r) { r.queue_item_id = "unclaimed"; }, "native_operation_failed: Queue claim unavailable"},
  };
  for (const auto& [change, refusal] : cases) {
    auto changed = request;
    change(changed);
    expect_refused(error_of(install_through(hub, changed)), refusal);
  }
  EXPECT_THAT(everything_in(unsigned_target), IsEmpty());

  request.checksum = other.checksum;
  expect_refused(error_of(adopt_through(hub, request)), std::string_view(differs).substr(15));
}

TEST_P(Update, EveryCommandAsksTheReviewersGuard) {
  constexpr auto refusal = "The reviewer recovery state is unreadable or incompatible.";
  const auto stray_state = resolve_package_cache_folder().value() / ".reviewer-state/stray.json";
  EXPECT_THAT(update(on_stage("prepare", [&] { put_file(stray_state); })), HasSubstr(refusal));
  hub.events.clear();
  for (const auto command : {install_through, uninstall_through, adopt_through})
    EXPECT_THAT(error_of(command(hub, request)), HasSubstr(refusal));
  EXPECT_THAT(hub.events, IsEmpty());
  EXPECT_EQ(state(), before);
}

TEST(Install, ReportsPrerequisitesAndFetchesTheirPublicationOnce) {
  const InventedSimulator simulator;
  const TestAddon addon;
  const auto id = publish_addon(
      addon.slug, "1.0.0",
      R"("dependencies":[{"id":"fs-base-forests","label":"Forests","kind":"sim-content","required":true,"note":"N"}])");
  const auto line = catalog_line(addon.slug);
  HubCall hub;
  const auto request =
      as_request(InspectInstallPrerequisitesRequest{load_catalog(hub), id, *line.find<std::string>("addonId"),
                                                    *line.find<std::string>("addonVersionId"), simulator.token});
  for (const bool fetches : {true, false}) {
    control("DELETE", "/log");
    EXPECT_THAT(hub.call("inspect_install_prerequisites", request),
                testing::AllOf(HasSubstr(R"("simulatorId":"msfs-2024","logicalTarget":"msfs-2024-community")"),
                               HasSubstr(R"("items":[{"id":"fs-base-forests")")));
    EXPECT_EQ(control("GET", "/log").if_array()->empty(), !fetches);
  }
}

}  // namespace
}  // namespace hub
