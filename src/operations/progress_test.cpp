#include "operations/progress.hpp"

#include <atomic>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "operations/download_controls.hpp"

namespace hub {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

struct Listener {
  std::vector<std::string> events;
  Application application{.emit = [this](std::string_view, std::string payload) { events.push_back(payload); }};
};

TEST(Progress, EveryEventHasAllItsKeysInOrder) {
  Listener listener;
  InstallProgressReporter reporter(&listener.application, "op", "addon", "package");
  emit_install_progress(reporter, {.stage = "cache", .progress = 250, .message = "Texte", .cache_hit = false});
  EXPECT_THAT(
      listener.events,
      ElementsAre(R"({"operationId":"op","addonId":"addon","packageName":"package","stage":"cache","progress":100,)"
                  R"("message":"Texte","bytesProcessed":null,"totalBytes":null,"filesProcessed":null,)"
                  R"("totalFiles":null,"cacheHit":false,"bytesPerSecond":null,"elapsedSeconds":null,)"
                  R"("estimatedSecondsRemaining":null})"));
}

TEST(Progress, AFloodBecomesAFewEventsAndKeepsTheLastOfEachStage) {
  Listener listener;
  {
    InstallProgressReporter reporter(&listener.application, "op", "addon", "package");
    for (const std::string stage : {"extract", "verify"})
      for (std::uint64_t i = 1; i <= 50000; ++i)
        emit_install_progress(reporter, {.stage = stage, .files_processed = i, .total_files = 50000});
  }
  EXPECT_LT(listener.events.size(), 60);
  const auto next_stage =
      std::ranges::find_if(listener.events, [](const std::string& event) { return event.contains("verify"); });
  EXPECT_THAT(*(next_stage - 1), HasSubstr(R"("filesProcessed":50000)"));
  EXPECT_THAT(*next_stage, HasSubstr(R"("filesProcessed":1,)"));
  EXPECT_THAT(listener.events.back(), HasSubstr(R"("filesProcessed":50000)"));
}

TEST(Progress, ACancelledOperationStopsAtItsNextCheck) {
  Listener listener;
  InstallProgressReporter reporter(&listener.application, "op", "addon", "package");
  EXPECT_EQ(cancel_install_operation(" \t ").error().message, "Missing operation id.");
  ASSERT_TRUE(cancel_install_operation(" op"));
  EXPECT_TRUE(stop_if_operation_cancelled(reporter));
  ASSERT_TRUE(cancel_install_operation("op"));
  EXPECT_EQ(stop_if_operation_cancelled(reporter).error().message, "Operation cancelled by user.");
  EXPECT_THAT(listener.events,
              ElementsAre(HasSubstr(R"("stage":"cancelled","progress":100,"message":"Operation annulee")")));
  const auto starts_cancelled = [] {
    return InstallProgressReporter(nullptr, "op", "", "").stop_token().stop_requested();
  };
  EXPECT_TRUE(starts_cancelled());
  forget_cancelled_operation("op");
  EXPECT_FALSE(starts_cancelled());
  EXPECT_TRUE(reporter.stop_token().stop_requested());
}

TEST(DownloadControls, RefuseAnInvalidIdAndMoreThan32) {
  for (const std::string& id : {std::string(), std::string("a/b"), std::string("a b"), std::string(257, 'a')})
    EXPECT_EQ(register_download_control(id).error().message, "Invalid download operation identity.");
  std::vector<DownloadControlHandle> running;
  for (int i = 0; i < 32; ++i) running.push_back(register_download_control(fmt::format("op:{}", i)).value());
  constexpr auto refusal = "A download control is already active or the limit was reached.";
  EXPECT_EQ(register_download_control("op:32").error().message, refusal);
  running.pop_back();
  EXPECT_EQ(register_download_control("op:0").error().message, refusal);
  EXPECT_TRUE(register_download_control("op:32"));
  running.clear();
  EXPECT_EQ(set_download_control_paused("op:0", true).error().message,
            "This operation is no longer in its download phase.");
}

TEST(DownloadControls, APausedDownloadWaitsUntilItIsResumedOrCancelled) {
  Listener listener;
  InstallProgressReporter reporter(&listener.application, "paused", "addon", "package");
  EXPECT_TRUE(check_cancelled_or_wait_while_paused(reporter)) << "without a download nothing waits";
  const auto running = register_download_control("paused").value();
  for (const bool cancelled : {false, true}) {
    EXPECT_TRUE(set_download_control_paused("paused", true).value());
    std::atomic<bool> woken = false;
    const std::jthread waker([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(130));
      woken = true;
      if (cancelled) ignore(cancel_install_operation("paused"), "its id is not empty");
      else EXPECT_FALSE(set_download_control_paused("paused", false).value());
    });
    EXPECT_EQ(check_cancelled_or_wait_while_paused(reporter).has_value(), !cancelled);
    EXPECT_TRUE(woken);
  }
  EXPECT_THAT(listener.events, SizeIs(1));
  forget_cancelled_operation("paused");
}

}  // namespace
}  // namespace hub
