#include "operations/package_recovery.hpp"

#include <gmock/gmock.h>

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
  TRY(const auto lock, acquire_operation_lock(package.state, "recovery"));
  return recover_interrupted_operation(package.community, "P", package.state);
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

TEST(PackageRecovery, OnlyThePackagesOwnStagingGoes) {
  const TemporaryFolder data(memory_folder());
  const std::string stamp = "20260115100000250";
  const struct {
    std::string name;
    bool stale;
  } cases[] = {
      {".talvena-installing-P-" + stamp + "-7", true},    {".talvena-installing-P-" + stamp + "-99", true},
      {".talvena-installing-P-" + stamp + "-07", false},  {".talvena-installing-P-" + stamp + "-100", false},
      {".talvena-installing-P-2-" + stamp + "-0", false}, {".talvena-installing-P-2026-0", false},
      {".talvena-backup-P-" + stamp + "-0", false},
  };
  for (const auto& [name, stale] : cases) fs::create_directory(data / name);
  EXPECT_TRUE(remove_stale_install_staging(data.path(), "P"));
  for (const auto& [name, stale] : cases) EXPECT_EQ(is_present(data / name), !stale) << name;
}

}  // namespace
}  // namespace hub
