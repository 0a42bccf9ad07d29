#pragma once
// One Hub for each data folder. The first launch keeps a lock on a file there and listens; every later one hands over
// its arguments and ends. Needs no message bus.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/file_lock.hpp"

namespace hub {

struct Launch {
  std::vector<std::string> arguments;  // the program's own path first
  std::string folder;                  // where it was started
  std::string activation;              // the activation token, or empty
};

class SingleInstance {
 public:
  /// Nothing when a Hub already runs: it has then taken over the launch. Waits for one that has exited but is still
  /// blocked in disk I/O. `lock` is created when absent.
  static Result<std::optional<SingleInstance>> begin(const fs::path& lock, const Launch& launch);

  /// Hands on every later launch, one after the other, on a thread that ends with the process. Those that came since
  /// begin() have waited. False refuses a launch because this Hub is ending: it starts the next one.
  void listen(std::function<bool(const Launch&)> take) &&;

 private:
  SingleInstance(FileLock lock, Descriptor listener) : lock_(std::move(lock)), listener_(std::move(listener)) {}
  FileLock lock_;
  Descriptor listener_;
};

}  // namespace hub
