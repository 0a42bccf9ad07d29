#pragma once
// Starts other programs, and watches the one that started this one. No shell and no PATH search is involved. A child
// gets a session of its own, default signal handling, /dev/null as its streams and none of this process's other
// descriptors, so it inherits no lock and outlives this process.

#include <chrono>

#include "platform/files.hpp"

namespace hub {

class ChildProcess {
 public:
  struct Options {
    /// Runs this open file, whatever the program's path names by now. It stays open in the child, where a script's
    /// interpreter reads it.
    const FileReader* image = nullptr;
    bool pipes_output = false;
    bool keeps_errors = false;
  };
  static Result<ChildProcess> start(const fs::path& program, std::vector<std::string> arguments, Options options);

  /// The first line of the piped output, or what came before its end or the timeout.
  std::string read_line(std::chrono::milliseconds timeout);
  /// The beginning of what it has written to its standard error, if that is kept.
  std::string errors() const;
  /// The exit code. An end by a signal is a failure.
  Result<int> wait();
  /// SIGKILL, then waits.
  void kill();

 private:
  pid_t id_ = 0;
  Descriptor output_, errors_;
};

/// Held by a pidfd, so that a reused process id cannot stand in for it.
class ParentProcess {
 public:
  /// Fails with ECHILD unless `id` is this process's parent.
  static Result<ParentProcess> open(std::uint32_t id);

  Result<fs::path> executable() const;
  /// True once all its threads have ended, and with them its locks.
  bool wait_for_end(std::chrono::milliseconds timeout) const;

 private:
  pid_t id_ = 0;
  Descriptor handle_;
};

/// Fails once the file has been removed or replaced.
Result<fs::path> running_executable();

}  // namespace hub
