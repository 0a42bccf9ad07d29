#include "operations/package_recovery.hpp"

#include <gmock/gmock.h>

#include <map>

#include "operations/operation_journal.hpp"
#include "operations/operation_lock.hpp"
#include "operations/quarantine_folder.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

struct Package {
  explicit Package(const fs::path& data) : community(data / "Community"), state(data / "state/P") {}
  fs::path community, state, folder = community / "P";
};

Result<void> recover(const fs::path& data) {
  const Package package(data);
  std::vector<LockedPackage> locked;
  TRY(auto lock, acquire_operation_lock(package.state, "recovery"));
  locked.push_back({"P", package.state, std::move(lock)});
  return recover_packages(package.community, locked);
}

TEST(PackageRecovery, WhatAnotherProgramPutInPlaceIsKept) {
  for (const auto* foreign : {"foreign.txt", "talvena-install.json"}) {  // the second: copied from another simulator
    const TemporaryFolder data(memory_folder());
    const Package package(data.path());
    put_file(package.community / ".talvena-backup-P-1/notes.txt", "the user's");
    put_file(package.community / ".talvena-installing-P-1/talvena-install.json", "new");
    put_file(package.folder / foreign, "foreign");
    ASSERT_TRUE(write_operation_journal(package.state, {.operation_kind = "install",
                                                        .package_name = "P",
                                                        .stage = "backup-created",
                                                        .staging_name = ".talvena-installing-P-1",
                                                        .backup_name = ".talvena-backup-P-1"}));
    EXPECT_TRUE(recover(data.path()));
    ASSERT_TRUE(is_file(package.folder / "notes.txt")) << foreign;
    const auto kept = list_folder(data / "_talvena-quarantine").value();
    ASSERT_EQ(kept.size(), 1u);
    EXPECT_TRUE(is_file(data / "_talvena-quarantine" / kept[0].name / foreign));
  }
}

TEST(PackageRecovery, AnInterruptedUninstallDoesNotBlockAPackageThatWasCopiedInSince) {
  const TemporaryFolder data(memory_folder());
  const Package package(data.path());
  const std::string aside = ".talvena-uninstall-P-1";
  for (const auto* name : {"a", "talvena-install.json", "z"}) put_file(package.community / aside / name, "1");
  put_file(package.folder / "z", "2");
  const auto copied_in = everything_in(package.folder);
  ASSERT_TRUE(write_operation_journal(
      package.state,
      {.operation_kind = "uninstall", .package_name = "P", .stage = "moving-managed-files", .backup_name = aside}));
  EXPECT_TRUE(recover(data.path()));
  EXPECT_FALSE(is_present(package.state / "journal.json"));
  EXPECT_EQ(everything_in(package.folder), copied_in);
  EXPECT_FALSE(is_present(package.community / aside));
  EXPECT_EQ(list_folder(data / "_talvena-quarantine")->size(), 1u);
}

TEST(PackageRecovery, ADamagedJournalChangesNothing) {
  const auto sound = write_record(DurableOperationJournal{
      .operation_kind = "install", .package_name = "P", .stage = "deploying", .backup_name = ".talvena-backup-P-1"});
  for (const auto& damage : damages) {
    if (damage.name == "a link to nothing") continue;  // no journal
    const TemporaryFolder data(memory_folder());
    const Package package(data.path());
    put_file(package.community / ".talvena-backup-P-1/file");
    fs::create_directories(package.state);
    damage.done_to(package.state / "journal.json", sound);
    const auto recovered = recover(data.path());
    ASSERT_FALSE(recovered) << damage.name;
    EXPECT_THAT(recovered.error().message, testing::HasSubstr("nterrupted operation journal")) << damage.name;
    EXPECT_TRUE(is_present(package.community / ".talvena-backup-P-1/file")) << damage.name;
  }
}

// Their journals were lost, or lie with another user's Hub.
TEST(PackageRecovery, WorkFoldersThatNoJournalNamesLoseNothing) {
  const std::string first = "-20260115100000250-7", second = "-20260115100000251-99", staging = ".talvena-installing-P",
                    backup = ".talvena-backup-P", uninstalled = ".talvena-uninstall-P",
                    manifest = R"({"managedFiles":["P/a","P/talvena-install.json"]})";
  const struct {
    std::string_view what;
    std::map<std::string, std::string> before,
        after;  // what is missing afterwards lies in quarantine, but for staging folders
  } cases[] = {
      {"an interrupted update", {{staging + first + "/a", "2"}, {backup + second + "/a", "1"}}, {{"P/a", "1"}}},
      {"a backup without an update", {{backup + first + "/a", "1"}}, {}},
      {"an update that began later", {{staging + second + "/a", "2"}, {backup + first + "/a", "1"}}, {}},
      {"a place that is taken",
       {{staging + first + "/a", "2"}, {backup + second + "/a", "1"}, {"p/a", "3"}},
       {{"p/a", "3"}}},
      {"a backup of which the user had shortened a file",
       {{backup + first + "/a", "1"}, {"P/a", "12"}},
       {{"P/a", "12"}}},
      {"an interrupted uninstall",
       {{uninstalled + first + "/a", "1"}, {"P/talvena-install.json", manifest}},
       {{"P/a", "1"}, {"P/talvena-install.json", manifest}}},
      {"an uninstall before another install",
       {{uninstalled + first + "/a", "1"}, {"P/a", "2"}, {"P/talvena-install.json", manifest}},
       {{"P/a", "2"}, {"P/talvena-install.json", manifest}}},
      {"an uninstall of other files",
       {{uninstalled + first + "/b", "1"}, {"P/talvena-install.json", manifest}},
       {{"P/talvena-install.json", manifest}}},
      {"names of others",
       {{backup + "-20260115100000250-07/a", "1"}, {backup + "-2026-0/a", "1"}, {backup + "-2" + first + "/a", "1"}},
       {{backup + "-20260115100000250-07/a", "1"}, {backup + "-2026-0/a", "1"}, {backup + "-2" + first + "/a", "1"}}},
  };
  for (const auto& [what, before, after] : cases) {
    SCOPED_TRACE(what);
    const TemporaryFolder data(memory_folder());
    const Package package(data.path());
    std::size_t kept = 0;
    for (const auto& [path, content] : before) {
      put_file(package.community / path, content);
      kept += !path.starts_with(staging);
    }
    const auto recovered = recover(data.path());
    EXPECT_TRUE(recovered) << recovered.error().message;
    fs::create_directory(data / "_talvena-quarantine");
    auto found = everything_in(package.community), quarantined = everything_in(data / "_talvena-quarantine");
    for (auto* files : {&found, &quarantined})
      std::erase_if(*files, [](const auto& file) { return file.second == "(folder)"; });
    EXPECT_EQ(found, after);
    EXPECT_EQ(found.size() + quarantined.size(), kept);
  }
}

TEST(PackageRecovery, AJournalThatWasSetAsideHidesNothing) {
  const TemporaryFolder data(memory_folder());
  const Package package(data.path());
  const auto folder = package.community / ".talvena-uninstall-P-20260115100000250-7";
  fs::create_directory(package.community);
  ASSERT_TRUE(write_operation_journal(package.state, {.operation_kind = "uninstall",
                                                      .package_name = "P",
                                                      .stage = "moving-managed-files",
                                                      .backup_name = folder.filename()}));
  EXPECT_TRUE(recover(data.path()));
  EXPECT_FALSE(is_present(package.state / "journal.json"));
  EXPECT_EQ(list_set_aside_journals(package.state).size(), 1u);
  put_file(folder / "a", "1");
  put_file(package.folder / "a", "changed since");
  EXPECT_TRUE(recover(data.path()));
  EXPECT_FALSE(is_present(folder));
  EXPECT_EQ(list_folder(data / "_talvena-quarantine")->size(), 1u);
  EXPECT_TRUE(list_set_aside_journals(package.state).empty());
}

TEST(PackageRecovery, AnUnreadableJournalProtectsTheFoldersThatItMightName) {
  const TemporaryFolder data(memory_folder());
  const Package package(data.path());
  const auto folder = package.community / ".talvena-backup-P-20260115100000250-7";
  put_file(folder / "a");
  for (const auto* journal : {"_bundles/any/bundle-journal.json", "_bundles/any/set-aside-1", "P/set-aside-1"}) {
    put_file(data / "state" / journal, "{");
    EXPECT_TRUE(recover(data.path()));
    EXPECT_TRUE(is_present(folder / "a")) << journal;
    fs::remove(data / "state" / journal);
  }
  put_file(data / "state/P/set-aside-1.tmp", "{");  // an interrupted write
  EXPECT_TRUE(recover(data.path()));
  EXPECT_FALSE(is_present(folder));
}

}  // namespace
}  // namespace hub
