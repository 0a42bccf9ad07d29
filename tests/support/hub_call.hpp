#pragma once
// Runs hub-call: commands go in as the page would send them, answers come out. Its data folders are those of the test's
// environment, so set LOCALAPPDATA and its like first.

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include <fmt/core.h>

#include "base/json.hpp"
#include "base/text.hpp"

namespace hub {

class HubCall {
 public:
  static fs::path built_program() { return fs::canonical("/proc/self/exe").parent_path() / "hub-call"; }

  explicit HubCall(std::vector<std::string> arguments = {}, const fs::path& program = built_program()) {
    std::vector<char*> command{const_cast<char*>(program.c_str())};
    for (auto& argument : arguments) command.push_back(argument.data());
    command.push_back(nullptr);
    int input[2], output[2];
    if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0) std::abort();
    posix_spawn_file_actions_t streams;
    posix_spawn_file_actions_init(&streams);
    posix_spawn_file_actions_adddup2(&streams, input[0], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&streams, output[1], STDOUT_FILENO);
    if (posix_spawn(&process_, program.c_str(), &streams, nullptr, command.data(), environ) != 0) std::abort();
    posix_spawn_file_actions_destroy(&streams);
    close(input[0]);
    close(output[1]);
    to_ = fdopen(input[1], "w");
    from_ = fdopen(output[0], "r");
  }
  HubCall(const HubCall&) = delete;
  ~HubCall() { end(); }

  /// The answer alone: {"ok":...} or {"error":...}; empty when the program ended. Events on the way are kept.
  std::string call(std::string_view command, std::string_view arguments = "{}") {
    return answer_to(send(command, arguments));
  }

  /// The two halves of call(). An answer that comes while another is awaited is kept among the events.
  int send(std::string_view command, std::string_view arguments = "{}") {
    const int id = ++calls_;
    fmt::print(to_, "{{\"id\":{},\"command\":\"{}\",\"args\":{}}}\n", id, command, arguments);
    std::fflush(to_);
    return id;
  }
  std::string answer_to(int id) {
    const auto start = fmt::format("{{\"id\":{},", id);
    for (const auto& line : events)
      if (line.starts_with(start)) return "{" + line.substr(start.size());
    for (std::string line; !(line = read_line()).empty();) {
      if (line.starts_with(start)) return "{" + line.substr(start.size());
      events.push_back(std::move(line));
    }
    return {};
  }

  /// What a successful call answered; the null value after a failure.
  Json value(std::string_view command, std::string_view arguments = "{}") {
    const auto answer = parse_json(call(command, arguments));
    const auto* value = answer ? answer->find("ok") : nullptr;
    return value ? *value : Json();
  }

  /// Closes its input, waits for it and returns its exit status.
  int end() {
    if (!process_) return 0;
    std::fclose(to_);
    int status = 0;
    waitpid(std::exchange(process_, 0), &status, 0);
    std::fclose(from_);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }

  pid_t process() const { return process_; }

  std::vector<std::string> events;

 private:
  std::string read_line() {
    std::string line;
    for (int c; (c = std::fgetc(from_)) != EOF && c != '\n';) line += static_cast<char>(c);
    return line;
  }

  pid_t process_ = 0;
  std::FILE* to_ = nullptr;
  std::FILE* from_ = nullptr;
  int calls_ = 0;
};

}  // namespace hub
