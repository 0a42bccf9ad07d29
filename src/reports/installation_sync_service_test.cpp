#include "reports/installation_sync.hpp"

#include <future>

#include "base/uuid.hpp"
#include "platform/computer_name.hpp"
#include "platform/jobs.hpp"
#include "registry/registry_updates.hpp"
#include "reports/download_events.hpp"
#include "support/installed_examples.hpp"
#include "support/paired_account.hpp"

namespace hub {
namespace {

class InstallationSync : public AccountTest {
 protected:
  static std::string sync(std::string reason = "scan") {
    const auto result = sync_hub_installations({std::move(reason)});
    return result ? result->status : result.error().message;
  }
  Json device_on_service() const { return *control("GET", "/account").find("devices")->find(account.device_id); }
  std::vector<std::string> reported_addons() const {
    std::vector<std::string> ids;
    const auto device = device_on_service();
    for (const auto& each : *device.find<Json::Array>("installations"))
      ids.push_back(*each.find<std::string>("addonId"));
    return ids;
  }

  InventedSimulator simulator;
  HubAccountMetadata account = pair_with_service();
  const std::string path = account_api("devices/" + account.device_id + "/installations");
};

TEST(InstallationSnapshot, SendsANormalisedSubsetOfTheEntry) {
  NativeRegistryEntry entry{.installation_id = "i",
                            .addon_id = "a",
                            .version = "1",
                            .installed_at = "t1",
                            .checked_at = "t2",
                            .package_name = "private",
                            .source_checksum = " SHA256-" + std::string(64, 'A'),
                            .target_path = "/home/private",
                            .target_token = "token",
                            .simulator_id = "msfs-2024",
                            .creator_addon_id = "{0A1B2C3D-0000-4000-8000-000000000001}",
                            .creator_publication_id = "none",
                            .catalog_id = " main:1 ",
                            .catalog_sequence = 7,
                            .integrity_state = "repair"};
  EXPECT_EQ(write_record(snapshot_entry_of(entry)),
            R"({"installationId":"i","addonId":"a","creatorAddonId":"0a1b2c3d-0000-4000-8000-000000000001",)"
            R"("catalogId":"main:1","catalogSequence":7,"simulatorId":"msfs-2024","targetToken":"token","version":"1",)"
            R"("sourceChecksum":")" +
                std::string(64, 'a') + R"(","integrityState":"repair","installedAt":"t1","checkedAt":"t2"})");
  entry = {.source_checksum = std::string(63, 'a'),
           .catalog_id = "a b",
           .catalog_sequence = 0,
           .integrity_state = "Current"};
  EXPECT_EQ(write_record(snapshot_entry_of(entry)),
            R"({"installationId":"","addonId":"","simulatorId":"unknown","targetToken":"unknown","version":"",)"
            R"("integrityState":"unknown","installedAt":"","checkedAt":""})");
}

TEST_F(InstallationSync, TheServicesListFollowsTheCommunityFolder) {
  simulator.install("airport", {"a.bgl"});
  simulator.install("livery", {"b.dds"});
  EXPECT_EQ(sync("install"), "synced");
  EXPECT_EQ(reported_addons(), (std::vector<std::string>{"addon-airport", "addon-livery"}));
  const auto request = requests_to(path).at(0);
  EXPECT_EQ(*request.find("headers")->find("x-talvena-hub-sync-reason"), Json("install"));
  EXPECT_FALSE(request.find<std::string>("body")->contains(simulator.home.path().string()));
  EXPECT_FALSE(request.find<std::string>("body")->contains("deviceName"));
  EXPECT_EQ(stored_account().last_sync_status, "ok");
  EXPECT_TRUE(stored_account().last_sync_at);

  fs::remove_all(simulator.community / "airport");
  change_answers(path, R"("status":503,"times":1)");
  EXPECT_EQ(sync("uninstall"), "Talvena installation snapshot returned HTTP 503.");
  EXPECT_EQ(requests_to(path).size(), 2u) << "a failed sync is not retried";
  EXPECT_EQ(sync("startup"), "synced");
  EXPECT_EQ(reported_addons(), std::vector<std::string>{"addon-livery"});
}

TEST_F(InstallationSync, TheSequenceNeverGoesBackAndIsConsumedByAFailure) {
  account.next_sequence = unix_milliseconds() + 86'400'000;  // as after the clock was set back
  account.device_label = " Talvena Hub Windows ";
  ASSERT_TRUE(write_hub_account_metadata(account));
  change_answers(path, R"("body":{"status":"accepted","sequence":1},"times":1)");
  EXPECT_EQ(sync(), "Talvena returned an inconsistent installation snapshot acknowledgement.");
  EXPECT_FALSE(stored_account().last_sync_status);
  EXPECT_EQ(sync_hub_installations({"scan"})->sequence, account.next_sequence + 1);
  EXPECT_EQ(*parse_json(*requests_to(path).at(1).find<std::string>("body"))->find("deviceName"), Json(computer_name()));

  account.next_sequence = UINT64_MAX;
  ASSERT_TRUE(write_hub_account_metadata(account));
  EXPECT_EQ(sync(), "Installation synchronization sequence is exhausted.");
}

TEST_F(InstallationSync, UploadsTheHistoryFirstAndStopsOnlyForReceipts) {
  const auto id = format_uuid(random_uuid());
  const std::string sha256(64, 'a');
  const SignedInstallAuthorization authorization{.catalog_sequence = 1,
                                                 .package_byte_size = 9,
                                                 .publication_id = id,
                                                 .addon_version_id = id,
                                                 .catalog_id = "test"};
  const auto starts = account_api("devices/" + account.device_id + "/download-starts");
  change_answers(account_api("devices/*"), R"("method":"POST","status":503)");
  auto recorder = derive_download_identity(account, "operation", id, authorization, sha256).value().value();
  ASSERT_TRUE(record_download_start(recorder));
  wait_for_background_jobs();
  EXPECT_EQ(sync(), "synced");
  EXPECT_EQ(requests_to(starts).size(), 2u);

  ASSERT_TRUE(record_download_receipt(account, "operation", id, authorization, sha256, 9, false));
  wait_for_background_jobs();
  EXPECT_EQ(sync(), "Talvena download history returned HTTP 503.");
  EXPECT_EQ(requests_to(path).size(), 1u);
}

TEST_F(InstallationSync, ATokenThatExpiresOnTheWayDoesNotUnpairTheAccount) {
  expire_access_token();
  control("DELETE", "/log");
  std::future<std::string> synced;
  EXPECT_TRUE(change_native_registry([&](const NativeRegistry&) {  // keeps the sync waiting after its renewal
    synced = std::async(std::launch::async, sync, "scan");
    EXPECT_TRUE(eventually([] { return !requests_to(account_api("token")).empty(); }));
    const std::lock_guard renewed(account_session_lock());
    control("PUT", "/clock", R"({"offsetSeconds":901})");
    expire_access_token();
    return false;
  }));
  EXPECT_EQ(synced.get(), "synced");
}

TEST_F(InstallationSync, StoresWhyItFailed) {
  EXPECT_EQ(sync("Startup"), "Installation synchronization reason is invalid.");
  set_site_connection("refused");
  EXPECT_EQ(sync(), "offline");
  EXPECT_EQ(stored_account().last_sync_status, "offline");
  set_site_connection("open");

  revoke_on_site(account.device_id);
  EXPECT_EQ(sync(), "unauthorized");
  EXPECT_TRUE(is_unauthorized(stored_account()));

  pair_with_service();
  ASSERT_TRUE(delete_secure_hub_session());
  EXPECT_EQ(sync(), "unauthorized");
  EXPECT_TRUE(is_unauthorized(stored_account()));
  ASSERT_TRUE(remove_local_account());
  EXPECT_EQ(sync(), "disconnected");
}

}  // namespace
}  // namespace hub
