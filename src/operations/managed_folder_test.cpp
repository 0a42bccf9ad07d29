#include "operations/managed_folder.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

std::string outcome(const auto& result) { return result ? "" : result.error().message; }

TEST(ManagedFolder, OnlyRealFoldersLeadIntoACommunityFolder) {
  const TemporaryFolder data;
  const auto community = data / "Community";
  fs::create_directories(community / "real/inner");
  fs::create_directories(data / "elsewhere/inner");
  fs::create_directory_symlink(data / "elsewhere", community / "link");
  put_file(community / "file");
  const std::string not_real = "Community subdirectory must be a real directory, not a link or reparse point.";
  const struct {
    fs::path folder;
    std::string refusal;
  } cases[] = {
      {community, ""},
      {community / "./real//inner", ""},
      {community / "link", not_real},
      {community / "link/inner", not_real},
      {community / "file", not_real},
      {community / "gone", "Unable to inspect Community subdirectory: No such file or directory (os error 2)"},
      {community / "real/../real", "Unsafe directory component under Community."},
      {data / "elsewhere", "Directory escaped the Community target."},
      {data / "Community2", "Directory escaped the Community target."},
  };
  for (const auto& [folder, refusal] : cases)
    EXPECT_EQ(outcome(resolve_community_subdirectory(community, folder)), refusal) << folder;

  EXPECT_TRUE(resolve_existing_package_folder(community, "real"));
  EXPECT_EQ(outcome(resolve_existing_package_folder(community, "link")), not_real);
  EXPECT_EQ(outcome(resolve_existing_package_folder(community, "file")), "Package target is not a folder.");
  EXPECT_EQ(outcome(resolve_existing_package_folder(community, "gone")), "Package folder does not exist.");
}

TEST(ManagedFolder, NothingIsCreatedThroughALink) {
  const TemporaryFolder data;
  fs::create_directories(data / "root");
  fs::create_directories(data / "elsewhere");
  fs::create_directory_symlink(data / "elsewhere", data / "root/link");
  EXPECT_TRUE(create_managed_directory(data / "root", data / "root/a/b"));
  EXPECT_TRUE(is_folder(data / "root/a/b"));
  EXPECT_EQ(outcome(create_managed_directory(data / "root", data / "root/link/b")),
            "managed directory must be a real directory, not a link or reparse point.");
  EXPECT_TRUE(fs::is_empty(data / "elsewhere"));
  EXPECT_EQ(outcome(create_managed_directory(data / "root", data / "Root/a")), "Managed directory escaped its root.");
}

TEST(ManagedFolder, NamesThatAJournalMayHold) {
  const std::string_view prefix = ".talvena-backup";
  for (const std::string_view name : {".talvena-backup-P-20260115100000250-0", ".talvena-backup"})
    EXPECT_TRUE(journal_child_path("/c", name, prefix)) << name;
  for (const std::string_view name : {"", "x.talvena-backup", ".talvena-Backup-P", ".talvena-backup/x",
                                      ".talvena-backup\\x", ".talvena-backup..", "package"})
    EXPECT_EQ(outcome(journal_child_path("/c", name, prefix)), "Unsafe path in interrupted operation journal.");
}

}  // namespace
}  // namespace hub
