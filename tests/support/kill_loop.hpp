#pragma once
// For tests: puts one operation through everything that can interrupt it. The process is killed before its first,
// second, third … change to the disk, the recovery is killed at each of its own changes too, and every change fails
// once. After each of these trials an undisturbed recovery runs, and the check looks at what is left.

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "support/sandbox.hpp"

namespace hub {

enum class Ending { killed, failed, succeeded };

struct CrashScenario {
  // Each gets the same folder in memory, empty before prepare().
  std::function<void(const fs::path&)> prepare;
  std::function<Result<void>(const fs::path&)> operation, recovery;
  std::function<void(const fs::path&, Ending)> check;  // EXPECT_ what must hold
};

namespace kill_loop {

/// With the sanitizers one trial of many is enough.
#ifdef __SANITIZE_ADDRESS__
inline constexpr std::size_t sample = 23;
#else
inline constexpr std::size_t sample = 1;
#endif

using Step = std::function<Result<void>(const fs::path&)>;

inline std::vector<std::string> changes_of(const Step& step, const fs::path& folder) {
  std::vector<std::string> changes;
  set_change_hook([&](std::string_view what, const fs::path& path) {
    changes.push_back(fmt::format("{} {}", what, path.lexically_relative(folder).string()));
    return 0;
  });
  const auto done = step(folder);
  set_change_hook(nullptr);
  EXPECT_TRUE(done) << "undisturbed: " << done.error().message;
  return changes;
}

/// In a process of its own, which ends before the given change.
inline Ending killed_at(std::size_t change, const Step& step, const fs::path& folder) {
  const pid_t child = fork();
  if (child == 0) {
    std::atomic<std::size_t> next = 0;
    set_change_hook([&](std::string_view, const fs::path&) {
      if (next++ == change) _exit(1);
      return 0;
    });
    _exit(step(folder) ? 0 : 2);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFEXITED(status)) << "crashed";
  return WEXITSTATUS(status) == 0 ? Ending::succeeded : WEXITSTATUS(status) == 1 ? Ending::killed : Ending::failed;
}

/// The same for the disk, a hundred times cheaper: this process goes on, but the step is left there and then, and no
/// later change gets through.
inline Ending stopped_at(std::size_t change, const Step& step, const fs::path& folder) {
  struct Stopped {};
  std::atomic<std::size_t> next = 0;
  set_change_hook([&](std::string_view, const fs::path&) -> int {
    if (next++ >= change) throw Stopped();
    return 0;
  });
  auto ending = Ending::killed;
  try {
    ending = step(folder) ? Ending::succeeded : Ending::failed;
  } catch (const Stopped&) {
  }
  set_change_hook(nullptr);
  return ending;
}

/// The change fails as on a full disk, and the step may clean up.
inline Ending failing_at(std::size_t change, const Step& step, const fs::path& folder) {
  std::atomic<std::size_t> next = 0;
  set_change_hook([&](std::string_view, const fs::path&) { return next++ == change ? ENOSPC : 0; });
  const auto done = step(folder);
  set_change_hook(nullptr);
  EXPECT_TRUE(done || done.error().message.contains("No space left on device")) << done.error().message;
  return done ? Ending::succeeded : Ending::failed;
}

using Interruption = Ending (*)(std::size_t, const Step&, const fs::path&);

struct Trial {
  const CrashScenario& scenario;
  const fs::path folder;

  Ending interrupt(Interruption interruption, std::size_t change) const {
    EXPECT_TRUE(remove_tree(folder) && create_folder(folder));
    scenario.prepare(folder);
    return interruption(change, scenario.operation, folder);
  }
  void recover_and_check(Ending ending) const {
    const auto done = scenario.recovery(folder);
    EXPECT_TRUE(done) << "recovery: " << done.error().message;
    scenario.check(folder, ending);
  }
  /// The operation is interrupted at one change, then the recovery at each of its own.
  void disturb_recovery(Interruption interruption, std::size_t change) const {
    interrupt(interruption, change);
    const auto steps = changes_of(scenario.recovery, folder);
    for (std::size_t at = 0; at < steps.size() && !testing::Test::HasFailure(); ++at) {
      if ((change + at) % sample != 0) continue;
      for (const auto disturbance : {stopped_at, failing_at}) {
        const testing::ScopedTrace trace(__FILE__, __LINE__,
                                         fmt::format("then the recovery {} before change {}: {}",
                                                     disturbance == stopped_at ? "killed" : "failing", at, steps[at]));
        const auto ending = interrupt(interruption, change);
        disturbance(at, scenario.recovery, folder);
        recover_and_check(ending);
      }
    }
  }
};

}  // namespace kill_loop

/// On all cores, each in a process of its own. Stops at the first fault.
inline void survive_every_interruption(const CrashScenario& scenario) {
  using namespace kill_loop;
  const TemporaryFolder first(memory_folder());
  scenario.prepare(first.path());
  const auto changes = changes_of(scenario.operation, first.path());
  scenario.check(first.path(), Ending::succeeded);
  ASSERT_FALSE(testing::Test::HasFailure());
  ASSERT_FALSE(changes.empty());

  const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
  std::vector<pid_t> workers;
  std::fflush(nullptr);  // each worker would print it again
  for (std::size_t worker = 0; worker < cores; ++worker) {
    workers.push_back(fork());
    if (workers.back() != 0) continue;
    {
      const TemporaryFolder own(memory_folder());
      const Trial trial{scenario, own / "trial"};
      for (std::size_t at = worker; at < changes.size() && !testing::Test::HasFailure(); at += cores) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, fmt::format("before change {}: {}", at, changes[at]));
        for (const auto interruption : {killed_at, failing_at})
          trial.recover_and_check(trial.interrupt(interruption, at));
        for (const auto interruption : {stopped_at, failing_at}) trial.disturb_recovery(interruption, at);
      }
    }
    std::fflush(nullptr);
    _exit(testing::Test::HasFailure() ? 1 : 0);
  }
  for (const pid_t worker : workers) {
    int status = 1;
    waitpid(worker, &status, 0);
    EXPECT_EQ(status, 0);
  }
}

}  // namespace hub
