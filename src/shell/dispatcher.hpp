#pragma once
// Command dispatch: from a name and arguments to exactly one answer. The window and hub-call use the same.
//
//   Dispatcher dispatcher(all_commands(), application, start_up);
//   dispatcher.call("get_installed_addons", arguments, [](std::string answer) { ... });
//
// Calls are accepted in the order in which they come, on a thread of the dispatcher's own. There the commands that run
// in order also do their work; every other one gets a thread for itself, since a paused download may hold it for hours.

#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "base/command.hpp"

namespace hub {

/// The commands of all layers.
std::vector<Command> all_commands();

/// {"error": value}
std::string error_answer(const auto& value) { return fmt::format("{{\"error\":{}}}", write_record(value)); }

class Dispatcher {
 public:
  /// Gets {"ok": value} or {"error": value} as JSON text, once, on a thread of the dispatcher's.
  using Respond = std::move_only_function<void(std::string answer)>;

  /// `start_up` runs before the first command, while the caller goes on. When it fails, the application is aborted
  /// and no command ever runs.
  Dispatcher(std::vector<Command> commands, Application application, std::function<Result<void>()> start_up = {});
  /// Waits until every call is answered. The window's program leaves without it.
  ~Dispatcher();
  Dispatcher(const Dispatcher&) = delete;

  /// Never waits and never fails; any thread may call. `arguments` is the call's object as it was parsed.
  void call(std::string command, Json arguments, Respond respond);

 private:
  struct Call {
    std::string command;
    Json arguments;
    Respond respond;
  };

  void run(const std::function<Result<void>()>& start_up);
  void accept(Call call);
  void start_job(const Command& command, Work work, Respond respond);

  const std::map<std::string_view, Command> commands_;
  const Application application_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Call> calls_;
  int jobs_ = 0;
  bool ending_ = false;
  std::thread thread_;
};

}  // namespace hub
