#include "reports/download_events.hpp"

#include <gtest/gtest.h>

#include "account/api_client.hpp"
#include "base/settings.hpp"
#include "platform/user_folders.hpp"
#include "support/kill_loop.hpp"

namespace hub {
namespace {

class DownloadEvents : public testing::Test {
 protected:
  DownloadEvents() { EXPECT_TRUE(write_hub_account_metadata(account)); }

  Result<std::optional<DownloadStartRecorder>> derive(std::string_view operation_id = "install-1") const {
    return derive_download_identity(account, operation_id, id, authorization, sha256);
  }
  DownloadEvent start(std::string_view operation_id = "install-1") const {
    auto event = derive(operation_id).value().value().start;
    event.started_at = "2026-01-15T10:00:00Z";
    return event;
  }
  std::string stored(const DownloadEvent& event) const {
    const auto done = store_download_event(account, EventKind::start, event);
    return done ? "stored" : done.error().message;
  }
  Result<std::vector<DownloadEvent>> pending() const { return list_pending_download_events(account, EventKind::start); }

  const TemporaryFolder folder{memory_folder()};
  const ScopedVariable variable{"LOCALAPPDATA", folder.path().c_str()};
  HubAccountMetadata account{.base_url = default_account_origin(), .device_id = "device", .user = HubAccountUser{42}};
  const fs::path starts =
      resolve_hub_account_folder().value() / "DownloadStarts" /
      sha256_lower_hex(fmt::format("talvena-download-scope-1{0}{1}{0}device{0}42", '\0', account.base_url));
  const std::string id = "a14e665b-9a07-5953-b008-58dc11fed8a7";
  std::string sha256 = std::string(64, 'a');
  SignedInstallAuthorization authorization{.catalog_sequence = 1,
                                           .package_byte_size = 5,
                                           .publication_id = id,
                                           .addon_version_id = id,
                                           .catalog_id = "test"};
};

TEST_F(DownloadEvents, AStartIsStoredInItsFileFormat) {
  const auto key = sha256_lower_hex(fmt::format("talvena-hub-download-operation-1{}install-1", '\0'));
  const auto event_id =
      sha256_lower_hex(fmt::format("talvena-hub-download-event-1{0}{1}{0}{2}{0}{3}{0}transfer", '\0', key, id, sha256));
  EXPECT_EQ(stored(start()), "stored");
  EXPECT_EQ(
      everything_in(starts),
      (std::map<std::string, std::string>{
          {event_id + ".pending.json",
           fmt::format(
               R"({{"eventId":"{0}","operationKey":"{1}","addonId":"{2}","addonVersionId":"{2}","publicationId":"{2}",)"
               R"("packageSha256":"{3}","byteSize":5,"startedAt":"2026-01-15T10:00:00Z"}})",
               event_id, key, id, sha256)}}));
}

TEST_F(DownloadEvents, AreKeptOnlyForCatalogueInstallsOfAUserOnTheWebHost) {
  EXPECT_TRUE(resolve_download_history_account().value());
  for (const auto& other :
       {HubAccountMetadata{.base_url = account.base_url, .device_id = "device"},
        {.base_url = fmt::format("https://{}", settings::bare_host), .device_id = "device", .user = account.user}}) {
    EXPECT_TRUE(write_hub_account_metadata(other));
    EXPECT_FALSE(resolve_download_history_account().value());
  }
  for (const auto& operation_id : {std::string(), std::string("a\tb"), std::string(513, 'a')})
    EXPECT_EQ(derive(operation_id).error().message, "Verified download history identity is invalid.");
  EXPECT_FALSE(record_download_receipt(account, "install-1", id, authorization, sha256, 6, false))
      << "not the signed size";
  authorization.catalog_id.reset();
  EXPECT_FALSE(derive("").value());
}

TEST_F(DownloadEvents, AnEventIsStoredOnceAndNeverContradicted) {
  auto event = start();
  EXPECT_EQ(stored(event), "stored");
  for (int upload = 0; upload < 2; ++upload)
    EXPECT_TRUE(file_download_events(account, EventKind::start, {event}, {event.event_id}));
  event.started_at = "later";
  EXPECT_EQ(stored(event), "stored");
  EXPECT_EQ(everything_in(starts).size(), 1);
  EXPECT_TRUE(is_file(starts / (event.event_id + ".ack.json")));
  ++event.byte_size;
  EXPECT_EQ(stored(event), "Download history event identity conflicts with retained evidence.");
  EXPECT_EQ(file_download_events(account, EventKind::start, {event}, {event.event_id}).error().message,
            "Download history acknowledgement conflicts.");
}

TEST_F(DownloadEvents, AnAccountThatIsGoneGetsNoneAndAnInstallGoesOnUnlessAnotherIsPaired) {
  auto recorder = derive().value().value();
  const auto receipt = [&] {
    return record_download_receipt(account, "install-1", id, authorization, sha256, 5, false);
  };
  EXPECT_TRUE(mark_account_unauthorized(account));
  EXPECT_FALSE(record_download_start(recorder));
  EXPECT_TRUE(receipt());
  auto other = account;
  other.paired_at = "later";
  EXPECT_TRUE(write_hub_account_metadata(other));
  EXPECT_EQ(receipt().error().message, authorization_expired);
  fs::remove(resolve_hub_account_folder().value() / "account.json");
  EXPECT_TRUE(receipt());
  EXPECT_FALSE(is_present(starts.parent_path()));
}

TEST_F(DownloadEvents, GoInBatchesOfAHundredUntilTheFolderIsFull) {
  for (int i = 0; i < 130; ++i) EXPECT_EQ(stored(start(std::to_string(i))), "stored");
  EXPECT_TRUE(file_download_events(account, EventKind::start, pending().value(), {}));
  EXPECT_EQ(pending().value().size(), 30);
  for (int i = 130; i < 9999; ++i) put_file(starts / std::to_string(i));
  EXPECT_EQ(stored(start("last")), "stored");
  EXPECT_EQ(stored(start()), "Download history storage limit reached. Contact Talvena support.");
  EXPECT_TRUE(pending());
}

TEST_F(DownloadEvents, TheOldestFiledOnesMakeRoomForNewOnes) {
  EXPECT_EQ(stored(start()), "stored");
  for (int i = 0; i < 9997; ++i) put_file(starts / fmt::format("{}.{}.json", i, i % 2 ? "ack" : "rejected"));
  put_file(starts / "killed.tmp");
  put_file(starts / "0.ack.json");
  ASSERT_TRUE(set_modified(starts / "0.ack.json", Instant() + std::chrono::hours(1)));
  EXPECT_EQ(stored(start("next")), "stored");
  EXPECT_EQ(pending().value().size(), 2);
  EXPECT_EQ(everything_in(starts).size(), 5002);
  EXPECT_TRUE(is_file(starts / "9996.rejected.json"));
  EXPECT_FALSE(is_present(starts / "0.ack.json") || is_present(starts / "killed.tmp"));
}

TEST_F(DownloadEvents, ADamagedPendingFileIsNotSent) {
  const auto text = write_record(start());
  for (const auto& [content, failure] : std::vector<std::pair<std::string, std::string>>{
           {text + "\n", "Download history filename is invalid."},
           {text + std::string(4096, ' '), "Download history file exceeds the size limit."},
           {R"({"cacheHit":true,)" + text.substr(1), "Download history file is invalid."},
           {text.substr(0, 100), "Download history file is invalid."}}) {
    put_file(starts / "renamed.pending.json", content);
    EXPECT_EQ(pending().error().message, failure);
  }
}

TEST_F(DownloadEvents, AnInterruptedWriteLeavesTheWholeEventOrNone) {
  const auto store = [&](const fs::path& root) {
    const ScopedVariable own("LOCALAPPDATA", root.c_str());
    return store_download_event(account, EventKind::start, start());
  };
  survive_every_interruption(
      {.prepare = [&](const fs::path& root) { fs::copy(folder.path(), root, fs::copy_options::recursive); },
       .operation = store,
       .recovery = store,
       .check =
           [&](const fs::path& root, Ending) {
             const ScopedVariable own("LOCALAPPDATA", root.c_str());
             EXPECT_TRUE(pending().value() == std::vector{start()});
           }});
}

}  // namespace
}  // namespace hub
