#include "platform/held_folder.hpp"

#include <gtest/gtest.h>

#include "platform/file_lock.hpp"
#include "support/ordinary_user.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

TEST(HeldFolder, ExcludesOtherProcessesUntilItsLastHolderEnds) {
  const TemporaryFolder folder;
  std::optional first = HeldFolder::try_now(folder.path()), second = HeldFolder::try_now(folder.path());
  EXPECT_TRUE(*first && *second);
  first.reset();
  EXPECT_TRUE(is_held(folder.path()));
  const pid_t starting = fork();  // a program between fork and exec shares the descriptor
  if (starting == 0) {
    pause();
    _exit(0);
  }
  second.reset();
  EXPECT_FALSE(is_held(folder.path()));
  kill(starting, SIGKILL);
  waitpid(starting, nullptr, 0);

  const auto other = hold_as_another_hub(folder.path());
  EXPECT_TRUE(is_locked_elsewhere(HeldFolder::try_now(folder.path()).error()));
}

TEST(HeldFolder, IsOneFolderUnderTheTwoPathsOfABindMount) {
  const TemporaryFolder folder;
  as_ordinary_user([&] {
    ASSERT_TRUE(create_folder(folder / "a"));
    const Mount again(folder / "a", folder / "b");
    std::optional first = HeldFolder::try_now(folder / "a"), second = HeldFolder::try_now(folder / "b");
    EXPECT_TRUE(*first && *second);
    first.reset();
    EXPECT_TRUE(is_held(folder / "a"));
    second.reset();
    EXPECT_FALSE(is_held(folder / "a"));
  });
}

TEST(HeldFolder, KeepsItsDiskMounted) {
  const TemporaryFolder folder;
  as_ordinary_user([&] {
    ordinary_user::allow_mounting(true);
    ASSERT_EQ(mount("tmpfs", folder.path().c_str(), "tmpfs", 0, ""), 0);
    ASSERT_TRUE(create_folder(folder / "Community"));
    std::optional held = HeldFolder::try_now(folder / "Community");
    EXPECT_EQ(umount2(folder.path().c_str(), 0), -1);
    EXPECT_EQ(errno, EBUSY);
    held.reset();
    EXPECT_EQ(umount2(folder.path().c_str(), 0), 0);
  });
}

// Another user may write into a shared Community folder at any moment.
TEST(HeldFolder, NoChangeInItGoesThroughALink) {
  const TemporaryFolder folder;
  const auto community = folder / "Community", secrets = folder / "secrets";
  put_file(secrets / "key", "secret");
  put_file(community / "mine", "mine");
  fs::create_directory_symlink(secrets, community / "package");
  const auto held = HeldFolder::try_now(community, {"quarantine"});
  ASSERT_TRUE(held);
  fs::create_directory_symlink(secrets, folder / "quarantine");

  const auto before = everything_in(folder.path());
  const auto linked = community / "package/key";
  EXPECT_FALSE(move_no_replace_unflushed(linked, community / "taken"));
  EXPECT_FALSE(move_no_replace(community / "mine", community / "package/new"));
  EXPECT_FALSE(move_no_replace(community / "mine", folder / "quarantine/new"));
  EXPECT_FALSE(copy_file_to_free_place(linked, community / "copy"));
  EXPECT_FALSE(link_file(linked, community / "copy"));
  EXPECT_FALSE(replace_file_write_through(community / "mine", linked));
  EXPECT_FALSE(FileWriter::open(linked, Opening::replace));
  EXPECT_FALSE(create_folder(community / "package/new"));
  EXPECT_FALSE(remove_file(linked));
  EXPECT_FALSE(remove_tree(linked));
  EXPECT_EQ(everything_in(folder.path()), before);
  EXPECT_TRUE(is_file(linked)) << "looking still follows links, as the simulator does";
}

TEST(HeldFolder, IsMeantWhateverTakesItsPlace) {
  const TemporaryFolder folder;
  put_file(folder / "Community/package/file", "mine");
  put_file(folder / "Community2024/file", "beside it");
  std::optional held = HeldFolder::try_now(folder / "Community");
  EXPECT_TRUE(is_file(folder / "Community2024/file"));
  fs::rename(folder / "Community", folder / "renamed");
  fs::create_directory(folder / "Community");
  EXPECT_TRUE(is_file(folder / "Community/package/file"));
  EXPECT_TRUE(move_no_replace(folder / "Community/package", folder / "Community/moved"));
  EXPECT_TRUE(is_locked_elsewhere(HeldFolder::try_now(folder / "Community").error())) << "one path, two folders";
  held.reset();
  EXPECT_TRUE(fs::exists(folder / "renamed/moved/file"));
  EXPECT_TRUE(fs::is_empty(folder / "Community"));
}

// NFS refuses flock() on a folder, and ntfs-3g has no RENAME_NOREPLACE. Some containers forbid openat2().
TEST(HeldFolder, NeedsNoSupportFromTheFileSystem) {
  const TemporaryFolder folder;
  put_file(folder / "package/a", "a");
  put_file(folder / "package/b", "b");
  as_ordinary_user([&] {
    fail_system_call(SYS_flock, EBADF);
    fail_system_call(SYS_renameat2, EINVAL);
    fail_system_call(SYS_openat2, ENOSYS);
    const auto held = HeldFolder::try_now(folder.path());
    ASSERT_TRUE(held);
    EXPECT_EQ(move_no_replace(folder / "package/a", folder / "package/b").error().system_code, EEXIST);
    EXPECT_TRUE(move_no_replace(folder / "package/a", folder / "c"));
    EXPECT_TRUE(is_file(folder / "c") && is_file(folder / "package/b"));
  });
}

}  // namespace
}  // namespace hub
