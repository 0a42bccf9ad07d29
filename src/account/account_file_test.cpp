#include "account/account_file.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

class AccountFile : public testing::Test {
 protected:
  static HubAccountMetadata stored() { return read_hub_account_metadata().value().value(); }

  const TemporaryFolder folder;
  const ScopedVariable place{"TALVENA_HUB_ACCOUNT_DIR", folder.path().c_str()};
  const HubAccountMetadata account{
      .base_url = "https://site", .device_id = "d", .user = {{7, "u", "n", "e"}}, .paired_at = "t"};
};

TEST_F(AccountFile, ADamagedFileIsReportedAndKept) {
  const auto file = folder / "account.json";
  for (const auto& damage : damages) {
    if (damage.name == "a link to nothing") continue;  // reads as no account
    fs::remove_all(file);
    damage.done_to(file, write_record(account));
    EXPECT_FALSE(read_hub_account_metadata()) << damage.name;
    EXPECT_FALSE(mark_account_unauthorized(account)) << damage.name;
    EXPECT_TRUE(fs::exists(file));
  }
}

TEST_F(AccountFile, TheWriterRefusesWhatTheReaderWould) {
  ASSERT_TRUE(write_hub_account_metadata(account));
  auto large = account;
  large.device_label.assign(1 << 20, 'x');
  EXPECT_EQ(write_hub_account_metadata(large).error().message, "Hub account metadata exceeds the size limit.");
  EXPECT_EQ(stored().device_label, "");
}

TEST_F(AccountFile, AnAccountIsUnchangedWhilePairingAndUserAre) {
  EXPECT_TRUE(ensure_account_unchanged(std::nullopt));
  EXPECT_FALSE(ensure_account_unchanged(account));
  using Change = void (*)(HubAccountMetadata&);
  for (const auto& [change, is_same] : std::initializer_list<std::pair<Change, bool>>{
           {[](auto& other) { other.user->email = other.device_label = "new"; }, true},
           {[](auto& other) { other.base_url += '/'; }, false},
           {[](auto& other) { other.device_id = "D"; }, false},
           {[](auto& other) { other.paired_at = "later"; }, false},
           {[](auto& other) { other.user->id = 8; }, false},
           {[](auto& other) { other.user.reset(); }, false}}) {
    auto other = account;
    change(other);
    ASSERT_TRUE(write_hub_account_metadata(other));
    EXPECT_EQ(ensure_account_unchanged(account).has_value(), is_same) << write_record(other);
  }
  EXPECT_FALSE(ensure_account_unchanged(std::nullopt));
}

TEST_F(AccountFile, UnauthorizedWinsAMergeButNeverReachesAnotherPairing) {
  auto newer = account;
  newer.paired_at = "later";
  newer.next_sequence = 9;
  ASSERT_TRUE(write_hub_account_metadata(newer));
  auto working = account;
  EXPECT_FALSE(merge_account_metadata_update(working));
  EXPECT_TRUE(mark_account_unauthorized(account));
  EXPECT_FALSE(is_unauthorized(stored()));

  EXPECT_TRUE(mark_account_unauthorized(newer));
  working.paired_at = "later";
  working.last_sync_status = "ok";
  ASSERT_TRUE(merge_account_metadata_update(working));
  EXPECT_TRUE(is_unauthorized(working));
  EXPECT_FALSE(working.user);
  EXPECT_EQ(working.next_sequence, 9u);
}

}  // namespace
}  // namespace hub
