#include "platform/single_instance.hpp"

#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include <gtest/gtest.h>

#include "support/ordinary_user.hpp"

namespace hub {
namespace {

// As when its window was closed while much was still to be written to a slow disk.
TEST(SingleInstance, WaitsForAnExitedHubThatIsBlockedInDiskIo) {
  const TemporaryFolder folder;
  const auto lock = folder / "instance.lock";
  const auto first = fork();
  if (first == 0) {
    const auto instance = SingleInstance::begin(lock, {});
    std::thread([] {
      std::this_thread::sleep_for(std::chrono::milliseconds(10'500));
      _exit(0);
    }).detach();
    syscall(SYS_exit, 0);  // ends this thread alone
  }
  while (read_file(lock, 64).value_or("").empty()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  const auto second = SingleInstance::begin(lock, {});
  waitpid(first, nullptr, 0);
  ASSERT_TRUE(second) << second.error().message;
  EXPECT_TRUE(*second);
}

TEST(SingleInstance, TakesLaterLaunchesOnAFullDisk) {
  const TemporaryFolder folder;
  as_ordinary_user([&] {
    SmallDisk disk(folder.path());
    disk.fill();
    auto first = SingleInstance::begin(folder / "instance.lock", {});
    ASSERT_TRUE(first && *first);
    std::move(**first).listen([](const Launch&) { return true; });
    const auto second = SingleInstance::begin(folder / "instance.lock", {});
    ASSERT_TRUE(second) << second.error().message;
    EXPECT_FALSE(*second);
  });
}

}  // namespace
}  // namespace hub
