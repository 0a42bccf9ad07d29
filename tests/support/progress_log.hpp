#pragma once
// An operation whose progress events a test can read, from any thread.

#include <mutex>
#include <string>
#include <vector>

#include "operations/progress.hpp"

namespace hub {

class LoggedOperation {
 public:
  explicit LoggedOperation(std::string id = "test-operation")
      : reporter(&application_, std::move(id), "addon", "package") {}
  ~LoggedOperation() { forget_cancelled_operation(reporter.operation_id()); }

  /// Oldest first; a message that repeats is listed once.
  std::vector<std::string> messages() {
    const std::lock_guard lock(mutex_);
    return messages_;
  }

  void cancel() { ignore(cancel_install_operation(reporter.operation_id()), "its id is not empty"); }

 private:
  std::mutex mutex_;
  std::vector<std::string> messages_;
  Application application_{.emit = [this](std::string_view, const std::string& payload) {
    auto message = parse_record<InstallProgressEvent>(payload).value().message;
    const std::lock_guard lock(mutex_);
    if (messages_.empty() || messages_.back() != message) messages_.push_back(std::move(message));
  }};

 public:
  InstallProgressReporter reporter;  // last, since its destructor may still send an event
};

}  // namespace hub
