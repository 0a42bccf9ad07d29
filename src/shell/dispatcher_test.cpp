#include "shell/dispatcher.hpp"

#include <future>
#include <latch>

#include <gtest/gtest.h>

#include "operations/activity_gate.hpp"
#include "operations/progress.hpp"
#include "operations/quarantine_folder.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

std::future<std::string> call(Dispatcher& dispatcher, std::string command, std::string_view arguments = "{}") {
  auto answer = std::make_shared<std::promise<std::string>>();
  dispatcher.call(std::move(command), *parse_json(arguments),
                  [answer](std::string text) { answer->set_value(std::move(text)); });
  return answer->get_future();
}

TEST(Dispatcher, IsNotHeldUpByBlockedJobs) {
  std::latch released(1);
  const auto wait = [&]() -> Result<void> {
    released.wait();
    return {};
  };
  Dispatcher dispatcher(
      {{.name = "wait", .read = reads(wait)},
       {.name = "short", .read = reads([] { return Result<bool>(true); })},
       {.name = "short_in_order", .in_order = true, .read = reads([] { return Result<bool>(true); })}},
      {});
  std::vector<std::future<std::string>> blocked;
  for (int i = 0; i < 100; ++i) blocked.push_back(call(dispatcher, "wait"));
  EXPECT_EQ(call(dispatcher, "short").get(), R"({"ok":true})");
  EXPECT_EQ(call(dispatcher, "short_in_order").get(), R"({"ok":true})");
  for (auto& job : blocked) EXPECT_EQ(job.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
  released.count_down();
  for (auto& job : blocked) EXPECT_EQ(job.get(), R"({"ok":null})");
}

TEST(Dispatcher, AnswersAnExceptionAndReleasesTheGate) {
  const auto breaks = []() -> Result<void> { throw std::runtime_error("out of \"luck\""); };
  Dispatcher dispatcher({{.name = "plain", .holds_off_update = true, .read = reads(breaks)},
                         {.name = "told", .exception_text = "Worker failed: ", .read = reads(breaks)},
                         {.name = "coded",
                          .holds_off_update = true,
                          .coded_errors = true,
                          .exception_text = "Lost.",
                          .read = reads(breaks)},
                         {.name = "own_code",
                          .coded_errors = true,
                          .exception_text = "Lost.",
                          .exception_code = "own",
                          .read = reads(breaks)},
                         {.name = "in_order", .in_order = true, .exception_text = "Lost.", .read = reads(breaks)}},
                        {});
  for (const auto& [command, answer] : std::initializer_list<std::pair<std::string, std::string_view>>{
           {"plain", R"("L’opération a été interrompue. Relancez le Hub pour vérifier son état avant de réessayer.")"},
           {"told", R"("Worker failed: out of \"luck\"")"},
           {"coded", R"({"code":"native_operation_failed","message":"Lost."})"},
           {"own_code", R"({"code":"own","message":"Lost."})"},
           {"in_order", R"("Lost.")"}})
    EXPECT_EQ(call(dispatcher, command).get(), fmt::format("{{\"error\":{}}}", answer));
  EXPECT_TRUE(HubUpdateActivity::begin());
}

TEST(Dispatcher, NamesTheFoldersThatACommandHasSetAsideWhateverItsOutcome) {
  const TemporaryFolder data(memory_folder());
  const auto set_aside = [&](bool fails) -> Result<void> {
    put_file(data / "Community/P/tuned");
    TRY(move_folder_to_quarantine(data / "Community", "P"));
    return fails ? fail("Failed.") : Result<void>();
  };
  Dispatcher dispatcher({{.name = "set_aside", .in_order = true, .read = reads(set_aside, Argument<bool>{"fails"})},
                         {.name = "next", .in_order = true, .read = reads([] { return Result<bool>(true); })}},
                        {});
  for (const auto& [fails, outcome] : {std::pair(true, R"({"error":"Failed.")"), {false, R"({"ok":null)"}}) {
    const auto answer = call(dispatcher, "set_aside", fmt::format(R"({{"fails":{}}})", fails)).get();
    EXPECT_TRUE(
        answer.starts_with(fmt::format(R"({},"quarantinePaths":["{}/_talvena-)", outcome, data.path().native())))
        << answer;
    EXPECT_EQ(call(dispatcher, "next").get(), R"({"ok":true})");
  }
}

TEST(Dispatcher, LetsNoOperationBeginWhileAnUpdateStarts) {
  std::latch released(1);
  const auto wait = [&](const std::vector<std::string>&) -> Result<void> {
    released.wait();
    return {};
  };
  const Argument<std::vector<std::string>> ids{"ids"};
  Dispatcher dispatcher({{.name = "plain", .holds_off_update = true, .read = reads(wait, ids)},
                         {.name = "coded", .holds_off_update = true, .coded_errors = true, .read = reads(wait, ids)},
                         {.name = "free", .read = reads(wait, ids)}},
                        {});
  auto running = call(dispatcher, "plain", R"({"ids":[]})");
  EXPECT_EQ(call(dispatcher, "plain").get(),
            R"({"error":"invalid args `ids` for command `plain`: command plain missing required key ids"})");
  EXPECT_FALSE(HubUpdateActivity::begin());
  released.count_down();
  running.wait();

  const auto update = HubUpdateActivity::begin();
  ASSERT_TRUE(update);
  constexpr std::string_view refusal =
      "La mise à jour du Hub va démarrer. Attendez sa fin avant de lancer une opération.";
  EXPECT_EQ(call(dispatcher, "plain", R"({"ids":[]})").get(), fmt::format(R"({{"error":"{}"}})", refusal));
  EXPECT_EQ(call(dispatcher, "coded", R"({"ids":[]})").get(),
            fmt::format(R"({{"error":{{"code":"native_operation_failed","message":"{}"}}}})", refusal));
  EXPECT_EQ(call(dispatcher, "coded").get(),
            R"({"error":"invalid args `ids` for command `coded`: command coded missing required key ids"})");
  EXPECT_EQ(call(dispatcher, "free", R"({"ids":[]})").get(), R"({"ok":null})");
}

struct NamedOperation {
  std::optional<std::string> operation_id;
};
BOOST_DESCRIBE_STRUCT(NamedOperation, (), (operation_id))

TEST(Dispatcher, ForgetsACancelFromBeforeTheOperation) {
  std::latch released(1);
  const auto is_cancelled = [&](const NamedOperation& operation) -> Result<bool> {
    released.wait();
    return InstallProgressReporter(nullptr, *operation.operation_id, "", "").stop_token().stop_requested();
  };
  const auto cancel = [](const NamedOperation& operation) { return cancel_install_operation(*operation.operation_id); };
  Dispatcher dispatcher({{.name = "install", .read = reads(is_cancelled, request_as<NamedOperation>)},
                         {.name = "cancel", .in_order = true, .read = reads(cancel, request_as<NamedOperation>)}},
                        {});
  constexpr std::string_view a = R"({"request":{"operationId":"a"}})", b = R"({"request":{"operationId":"b"}})";
  call(dispatcher, "cancel", a);
  call(dispatcher, "cancel", b);
  auto first = call(dispatcher, "install", a), second = call(dispatcher, "install", b);
  call(dispatcher, "cancel", b).wait();
  released.count_down();
  EXPECT_EQ(first.get(), R"({"ok":false})");
  EXPECT_EQ(second.get(), R"({"ok":true})");
  forget_cancelled_operation("b");
}

TEST(Dispatcher, StartsBeforeTheFirstCommandOrNotAtAll) {
  std::string log;
  const auto append = [&](std::string_view text) -> Result<void> {
    log += text;
    return {};
  };
  const std::vector<Command> tell{{.name = "tell", .in_order = true, .read = reads([&] { return append(" told"); })}};
  {
    Dispatcher dispatcher(tell, {}, [&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      return append("started");
    });
    call(dispatcher, "tell").get();
  }
  EXPECT_EQ(log, "started told");

  log.clear();
  {
    Dispatcher dispatcher(tell, {.abort = [&](const Failure& why) { log += why.message; }},
                          []() -> Result<void> { return fail("The journal is broken."); });
    call(dispatcher, "tell");
  }
  EXPECT_EQ(log, "The journal is broken.");
}

}  // namespace
}  // namespace hub
