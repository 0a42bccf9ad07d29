#include "platform/file_lock.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

TEST(FileLock, HoldersInOneProcessExcludeEachOther) {
  const TemporaryFolder folder;
  const auto file = folder / "lock";
  {
    const auto first = FileLock::try_now(file, LockMode::shared);
    const auto second = FileLock::try_now(file, LockMode::shared);
    EXPECT_TRUE(first && second);
    EXPECT_TRUE(is_locked_elsewhere(FileLock::try_now(file, LockMode::exclusive).error()));
  }
  EXPECT_TRUE(FileLock::try_now(file, LockMode::exclusive));
  fs::create_symlink(file, folder / "link");
  EXPECT_EQ(FileLock::wait(folder / "link", LockMode::shared).error().system_code, ELOOP);
}

// The file manager or a web process that the Hub started may live longer than the Hub.
TEST(FileLock, AChildProcessDoesNotKeepIt) {
  const TemporaryFolder folder;
  std::optional held = FileLock::try_now(folder / "lock", LockMode::exclusive);
  ASSERT_TRUE(*held);
  const BackgroundProgram sleeping("/bin/sleep", {"sleep", "60"});
  held.reset();
  EXPECT_TRUE(FileLock::try_now(folder / "lock", LockMode::exclusive));
}

TEST(FileLock, AChildBetweenForkAndExecDoesNotKeepIt) {
  const TemporaryFolder folder;
  std::optional held = FileLock::try_now(folder / "lock", LockMode::exclusive);
  ASSERT_TRUE(*held);
  const pid_t starting = fork();
  if (starting == 0) {
    pause();
    _exit(0);
  }
  held.reset();
  EXPECT_TRUE(FileLock::try_now(folder / "lock", LockMode::exclusive));
  kill(starting, SIGKILL);
  waitpid(starting, nullptr, 0);
}

}  // namespace
}  // namespace hub
