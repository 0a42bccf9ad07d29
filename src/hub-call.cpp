// The Hub without its window, for development and tests: one call a line in, one answer or event a line out.
//
//   {"id": 1, "command": "get_installed_addons", "args": {}}      {"id":1,"ok":[...]}     {"id":1,"error":"..."}
//                                                                 {"event":"...","payload":{...}}
//
// Several calls may run at once. At the end of input it waits for the last answers. With --no-start it leaves out the
// work that the program does at its start.

#include <cstdio>
#include <iostream>
#include <mutex>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

#include "hub_update/helper.hpp"
#include "platform/jobs.hpp"
#include "platform/user_folders.hpp"
#include "shell/dispatcher.hpp"
#include "shell/start_up.hpp"

using namespace hub;

namespace {

void print_line(const std::string& line) {
  static std::mutex one_at_a_time;
  const std::lock_guard lock(one_at_a_time);
  fmt::print("{}\n", line);
  std::fflush(stdout);
}

std::string text_of(const Json* value) {
  std::string text;
  write_json(text, value ? *value : Json());
  return text;
}

void call(Dispatcher& dispatcher, std::string_view line) {
  const auto parsed = parse_json(line);
  const auto* command = parsed ? parsed->find<std::string>("command") : nullptr;
  if (!command) return print_line(R"({"id":null,"error":"This line is no call."})");
  const auto* arguments = parsed->find("args");
  dispatcher.call(*command, arguments ? *arguments : Json(Json::Object()),
                  [id = text_of(parsed->find("id"))](const std::string& answer) {
                    print_line(fmt::format("{{\"id\":{},{}", id, answer.substr(1)));
                  });
}

}  // namespace

int main(int count, char** arguments) {
  if (run_update_helper_if_requested({arguments, arguments + count})) return 0;
  set_default_data_folders();
  const bool starts = count < 2 || arguments[1] != std::string_view("--no-start");
  const Application application{
      .emit =
          [](std::string_view event, const std::string& payload) {
            print_line(fmt::format("{{\"event\":{},\"payload\":{}}}", write_record(std::string(event)), payload));
          },
      .exit = [](int status) { std::_Exit(status); },
      .abort =
          [](const Failure& why) {
            std::fputs((why.message + '\n').c_str(), stderr);
            std::_Exit(1);
          }};
  {
    Dispatcher dispatcher(all_commands(), application, starts ? start_up : nullptr);
    for (std::string line; std::getline(std::cin, line);) call(dispatcher, line);
  }
  wait_for_background_jobs();
  // As in the Hub, no static destructor runs: detached threads, such as the simulator watcher, still use the statics.
#ifdef __SANITIZE_ADDRESS__
  __lsan_do_leak_check();  // otherwise an exit handler
#endif
  std::_Exit(0);
}
