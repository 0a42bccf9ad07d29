#include "operations/quarantine_folder.hpp"

#include <gtest/gtest.h>

#include "support/ordinary_user.hpp"

namespace hub {
namespace {

// rename() cannot cross a mount point.
TEST(QuarantineFolder, LiesInACommunityFolderThatIsADiskOfItsOwn) {
  const TemporaryFolder data;
  as_ordinary_user([&] {
    const SmallDisk disk(data / "Community");
    put_file(data / "Community/P/file", "kept");
    const auto place = move_folder_to_quarantine(data / "Community", "P");
    ASSERT_TRUE(place) << place.error().message;
    EXPECT_EQ(place->parent_path(), data / "Community/_talvena-quarantine");
    EXPECT_EQ(read_file(*place / "file", 9).value(), "kept");
  });
}

// The user may have mounted another disk there.
TEST(QuarantineFolder, NothingIsDeletedInAFolderThatIsMountedInside) {
  as_ordinary_user([] {
    const TemporaryFolder data(memory_folder());
    const auto backup = data / "Community/.talvena-backup-P-20260115100000250-0";
    for (const auto& folder : {backup, data / "Community/P"}) put_file(folder / "inner/file", "the same in both");
    const Mount mount(backup / "inner");
    quarantine_paths().clear();
    EXPECT_TRUE(discard_backups(data / "Community", {{backup, data / "Community/P"}}));
    ASSERT_EQ(quarantine_paths().size(), 1u);
    EXPECT_TRUE(is_file(fs::path(quarantine_paths()[0]) / "inner/file"));
  });
}

// A shared or read-only folder, the latter with a copy of the user's own.
TEST(QuarantineFolder, TakesAFolderWithItsMode) {
  as_ordinary_user([] {
    for (const auto& [mode, manifest] : {std::pair(0775, "{}"), {0555, R"({"package_version":"1"})"}}) {
      const TemporaryFolder data(memory_folder());
      const auto backup = data / "Community/.talvena-backup-P-20260115100000250-0";
      put_file(backup / "manifest.json", manifest);
      put_file(backup / "talvena-install.json", "{}");
      fs::permissions(backup, fs::perms(mode));
      quarantine_paths().clear();
      EXPECT_TRUE(discard_backups(data / "Community", {{backup, data / "Community/P"}}));
      ASSERT_EQ(quarantine_paths().size(), 1u);
      EXPECT_EQ(fs::status(quarantine_paths()[0]).permissions(), fs::perms(mode));
      fs::permissions(quarantine_paths()[0], fs::perms::owner_all);
    }
  });
}

TEST(QuarantineFolder, TakesABackupWholeWhenItsSuccessorCannotBeFlushed) {
  const TemporaryFolder data(memory_folder());
  const auto backup = data / "Community/.talvena-backup-P-20260115100000250-0";
  put_file(backup / "file", "kept");
  set_change_hook([](std::string_view what, const fs::path&) { return what == "flush" ? EIO : 0; });
  EXPECT_TRUE(discard_backups(data / "Community", {{backup}}));
  set_change_hook(nullptr);
  const auto kept = list_folder(data / "_talvena-quarantine").value();
  ASSERT_EQ(kept.size(), 1u);
  EXPECT_TRUE(kept[0].name.starts_with("P-"));
  EXPECT_TRUE(is_file(data / "_talvena-quarantine" / kept[0].name / "file"));
}

}  // namespace
}  // namespace hub
