#pragma once
// For tests: puts one operation through everything that can interrupt it. The process is killed before its first,
// second, third … change to the disk, the recovery is killed at each of its own changes too, and every change fails
// once. After each of these trials an undisturbed recovery runs, and the check looks at what is left.
//
// The loop itself checks the flushes (flush_audit.hpp), and that nothing goes to quarantine unless a change was made to
// fail. So a scenario's check leaves `_talvena-quarantine` beside the Community folder alone.

#include <sched.h>

#include <gtest/gtest.h>

#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "support/flush_audit.hpp"
#include "support/ordinary_user.hpp"
#include "support/sandbox.hpp"

namespace hub {

enum class Ending { killed, failed, succeeded };

struct CrashScenario {
  // Each gets the same folder in memory, empty before prepare().
  std::function<void(const fs::path&)> prepare;
  std::function<Result<void>(const fs::path&)> operation, recovery;
  std::function<void(const fs::path&, Ending)> check;  // EXPECT_ what must hold
  /// For long operations: of the pairs of an interrupted operation and its interrupted recovery, try one in so many.
  /// With the sanitizers, such an operation is interrupted at every eleventh change only.
  std::size_t one_pair_in = 1;
  /// For an operation whose steps other scenarios interrupt one by one: try one change in so many.
  std::size_t one_change_in = 1;
  bool uses_quarantine = false;  // otherwise only a change that was made to fail may send a folder there
};

namespace kill_loop {

/// With the sanitizers one pair of many is enough.
#ifdef __SANITIZE_ADDRESS__
inline constexpr std::size_t sample = 23;
#else
inline constexpr std::size_t sample = 1;
#endif

using Step = std::function<Result<void>(const fs::path&)>;

enum class Interruption {
  killed,   // in a process of its own, which ends before the change
  stopped,  // the same for the disk, a hundred times cheaper: the step goes on, but no later change gets through
  failing,  // the change fails as on a full disk, and the step may clean up
};

/// One prepared folder, and the steps that run on it one after the other.
class Trial {
 public:
  Trial(const CrashScenario& scenario, fs::path folder) : scenario_(scenario), folder_(std::move(folder)) {
    EXPECT_TRUE(remove_tree(folder_) && create_folder(folder_));
    scenario.prepare(folder_);
  }

  /// Runs the step undisturbed, and names its changes.
  std::vector<std::string> changes_of(const Step& step) {
    std::vector<std::string> changes;
    const auto done = run(step, [&](std::string_view what, const fs::path& path) {
      changes.push_back(fmt::format("{} {}", what, path.native()));
      return 0;
    });
    EXPECT_TRUE(done) << "undisturbed: " << done.error().message;
    return changes;
  }

  Ending interrupt(const Step& step, Interruption how, std::size_t change) {
    if (how == Interruption::killed) return kill(step, change);
    const bool stops = how == Interruption::stopped;
    made_to_fail_ |= !stops;
    std::size_t count = 0;
    const auto done = run(step, [&](std::string_view, const fs::path&) {
      const auto index = count++;
      return index == change || (stops && index > change) ? ENOSPC : 0;
    });
    if (stops && count > change) return Ending::killed;
    if (done) return Ending::succeeded;
    const auto& message = done.error().message;
    EXPECT_TRUE(message.contains("No space left on device") || done.error().system_code == ENOSPC ||
                message.ends_with('.'))
        << "neither the cause nor a fixed text: " << message;
    return Ending::failed;
  }

  void recover_and_check(Ending ending) {
    changes_of(scenario_.recovery);
    scenario_.check(folder_, ending);
  }

 private:
  /// `decide` hears one change at a time, from whichever thread, and answers its errno.
  Result<void> run(const Step& step, const ChangeHook& decide) {
    std::mutex mutex;
    set_change_hook([&](std::string_view what, const fs::path& path) {
      const std::lock_guard hold(mutex);
      const int refusal = what == "move from" || what == "flush folder" ? 0 : decide(what, path);
      if (refusal) return refusal;
      audit_.see(what, path);
      const bool quarantines = what == "move" && path.native().contains("/_talvena-quarantine/");
      EXPECT_TRUE(!quarantines || made_to_fail_ || scenario_.uses_quarantine) << path;
      return 0;
    });
    auto done = step(folder_);
    set_change_hook(nullptr);
    return done;
  }

  Ending kill(const Step& step, std::size_t change) {
    constexpr int first_status = 70;  // sanitizers end a process with 1, 23 or 66
    const pid_t child = fork();
    if (child == 0) {
      const auto end = [](Ending ending) { _exit(first_status + static_cast<int>(ending)); };
      std::size_t count = 0;
      const auto done = run(step, [&](std::string_view, const fs::path&) {
        if (count++ == change) end(Ending::killed);
        return 0;
      });
      end(done ? Ending::succeeded : Ending::failed);
    }
    int status = 0;
    waitpid(child, &status, 0);
    const bool orderly = WIFEXITED(status) && WEXITSTATUS(status) >= first_status;
    EXPECT_TRUE(orderly) << "crashed with wait status " << status;
    return orderly ? static_cast<Ending>(WEXITSTATUS(status) - first_status) : Ending::killed;
  }

  const CrashScenario& scenario_;
  const fs::path folder_;
  FlushAudit audit_;
  bool made_to_fail_ = false;
};

/// The operation is interrupted at one change, then the recovery at each of its own.
inline void disturb_recovery(const CrashScenario& scenario, const fs::path& folder, Interruption how,
                             std::size_t change) {
  Trial first(scenario, folder);
  const auto ending = first.interrupt(scenario.operation, how, change);
  const auto steps = first.changes_of(scenario.recovery);
  scenario.check(folder, ending);
  for (std::size_t at = 0; at < steps.size() && !testing::Test::HasFailure(); ++at) {
    if ((change + at) % (sample * scenario.one_pair_in) != 0) continue;
    for (const auto disturbance : {Interruption::stopped, Interruption::failing}) {
      SCOPED_TRACE(fmt::format("then the recovery {} at change {}: {}",
                               disturbance == Interruption::stopped ? "killed" : "failing", at, steps[at]));
      Trial trial(scenario, folder);
      const auto interrupted = trial.interrupt(scenario.operation, how, change);
      trial.interrupt(scenario.recovery, disturbance, at);
      trial.recover_and_check(interrupted);
    }
  }
}

inline void try_change(const CrashScenario& scenario, const fs::path& folder, std::size_t change) {
  Trial trial(scenario, folder);
  trial.recover_and_check(trial.interrupt(scenario.operation, Interruption::killed, change));
  for (const auto how : {Interruption::stopped, Interruption::failing}) {
    SCOPED_TRACE(how == Interruption::stopped ? "killed" : "failing");
    disturb_recovery(scenario, folder, how, change);
  }
}

/// From one change that is tried to the next.
inline std::size_t stride_of(const CrashScenario& scenario) {
  return scenario.one_change_in * (sample > 1 && scenario.one_pair_in > 1 ? 11 : 1);
}

/// A mask for each core that this process may use.
inline std::vector<cpu_set_t> single_cores() {
  cpu_set_t allowed{};
  EXPECT_EQ(sched_getaffinity(0, sizeof allowed, &allowed), 0);
  std::vector<cpu_set_t> cores;
  for (int core = 0; core < CPU_SETSIZE; ++core)
    if (CPU_ISSET(core, &allowed)) {
      auto& mask = cores.emplace_back();
      CPU_SET(core, &mask);
    }
  return cores;
}

}  // namespace kill_loop

/// One process for each core, and pinned to it: on_all_cores() then starts no threads, which would cost more than the
/// trials' own work. Stops at the first fault.
inline void survive_every_interruption(const CrashScenario& scenario) {
  const TemporaryFolder first(memory_folder());
  const auto changes = kill_loop::Trial(scenario, first / "trial").changes_of(scenario.operation);
  scenario.check(first / "trial", Ending::succeeded);
  ASSERT_FALSE(testing::Test::HasFailure());
  ASSERT_FALSE(changes.empty());

  const auto stride = kill_loop::stride_of(scenario);
  const auto cores = kill_loop::single_cores();
  std::vector<pid_t> workers;
  for (std::size_t worker = 0; worker < cores.size(); ++worker)
    workers.push_back(start_test_process([&] {
      sched_setaffinity(0, sizeof(cpu_set_t), &cores[worker]);
      const TemporaryFolder own(memory_folder());
      for (auto at = worker * stride; at < changes.size() && !testing::Test::HasFailure();
           at += cores.size() * stride) {
        SCOPED_TRACE(fmt::format("at change {}: {}", at, changes[at]));
        kill_loop::try_change(scenario, own / "trial", at);
      }
    }));
  for (const pid_t worker : workers) expect_passed(worker);
}

}  // namespace hub
