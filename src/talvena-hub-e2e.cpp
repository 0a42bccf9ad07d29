// The Hub for tests of the real window: it allows WebDriver automation, and has a few deliberately misbehaving
// commands.

#include <algorithm>
#include <chrono>
#include <iterator>
#include <stdexcept>
#include <thread>

#include "hub_update/helper.hpp"
#include "shell/application.hpp"
#include "shell/dispatcher.hpp"

namespace {

using namespace hub;

std::vector<Command> test_commands() {
  const auto echo = [](Json value) -> Result<Json> { return value; };
  const auto answer = [](std::uint64_t size) -> Result<std::string> { return std::string(size, 'x'); };
  const auto wait = [](std::uint64_t milliseconds) -> Result<void> {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    return {};
  };
  const auto breaks = []() -> Result<void> { throw std::runtime_error("as the test wanted"); };
  const auto emit = [](std::uint64_t events, const Application& application) -> Result<void> {
    for (std::uint64_t i = 0; i < events; ++i) application.emit("test", std::to_string(i));
    return {};
  };
  return {
      {.name = "test_echo", .in_order = true, .read = reads(echo, Argument<Json>{"value"})},
      {.name = "test_answer", .read = reads(answer, Argument<std::uint64_t>{"size"})},
      {.name = "test_wait", .read = reads(wait, Argument<std::uint64_t>{"milliseconds"})},
      {.name = "test_break", .holds_off_update = true, .exception_text = "Broken: ", .read = reads(breaks)},
      {.name = "test_emit", .read = reads(emit, Argument<std::uint64_t>{"events"})},
  };
}

}  // namespace

int main(int count, char** texts) {
  const std::vector<std::string> arguments(texts, texts + count);
  if (run_update_helper_if_requested(arguments)) return 0;
  auto commands = all_commands();
  std::ranges::move(test_commands(), std::back_inserter(commands));
  run_application(arguments, {.commands = std::move(commands), .automation = true});
}
