#pragma once
// What a long operation tells the page about itself, and how the page cancels it.
//
// Events that follow each other too fast are merged: the page gets about twenty a second of one operation, and always
// the last of each stage. Cancelling is cooperative: an operation checks between its steps, and hands its stop token to
// every request and wait.

#include <chrono>
#include <mutex>
#include <stop_token>

#include "base/command.hpp"

namespace hub {

struct InstallProgressEvent {
  std::string operation_id, addon_id, package_name;  // the reporter's own, whatever the caller says
  std::string stage;
  std::uint64_t progress = 0;
  std::string message;
  std::optional<std::uint64_t> bytes_processed, total_bytes, files_processed, total_files;
  std::optional<bool> cache_hit;
  std::optional<std::uint64_t> bytes_per_second, elapsed_seconds, estimated_seconds_remaining;
};
BOOST_DESCRIBE_STRUCT(InstallProgressEvent, (),
                      (operation_id, addon_id, package_name, stage, progress, message, bytes_processed, total_bytes,
                       files_processed, total_files, cache_hit, bytes_per_second, elapsed_seconds,
                       estimated_seconds_remaining))

/// Reports one operation's progress, from any of its threads, and holds its stop source. Without an application it is
/// silent.
class InstallProgressReporter {
 public:
  InstallProgressReporter(const Application* application, std::string operation_id, std::string addon_id,
                          std::string package_name);
  InstallProgressReporter(const InstallProgressReporter&) = delete;
  ~InstallProgressReporter();

  const std::string& operation_id() const { return operation_id_; }
  /// Stopped once the operation is cancelled, even if that was before this reporter existed.
  std::stop_token stop_token() const { return stop_source_.get_token(); }

 private:
  friend void emit_install_progress(InstallProgressReporter&, InstallProgressEvent);
  void send_held_back();

  const Application* application_;
  const std::string operation_id_, addon_id_, package_name_;
  std::stop_source stop_source_;
  std::mutex guard_;
  std::string stage_;
  std::optional<InstallProgressEvent> held_back_;
  std::chrono::steady_clock::time_point next_;
};

///   emit_install_progress(reporter, {.stage = "prepare", .progress = 3, .message = "Verification du simulateur"});
void emit_install_progress(InstallProgressReporter& reporter, InstallProgressEvent event);

/// The command: every later check of this operation fails.
Result<void> cancel_install_operation(std::string_view operation_id);
/// Frees the id for a new operation. One that still runs stays cancelled.
void forget_cancelled_operation(std::string_view operation_id);

/// Also emits the "cancelled" event. Steps on several threads poll the stop token instead, and the caller
/// calls this once after them.
Result<void> stop_if_operation_cancelled(InstallProgressReporter& reporter);
Result<void> check_cancelled_or_wait_while_paused(InstallProgressReporter& reporter);

/// For a step that was given the stop token: the cancellation wins over the failure that it caused there.
///
///   TRY(const auto refreshed, unless_cancelled(reporter, refresh(query, reporter.stop_token())));
template <class T>
Result<T> unless_cancelled(InstallProgressReporter& reporter, Result<T> result) {
  TRY(stop_if_operation_cancelled(reporter));
  return result;
}

}  // namespace hub
