#include "operations/progress.hpp"

#include <algorithm>
#include <set>

#include "base/text.hpp"
#include "operations/download_controls.hpp"

namespace hub {
namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds pace{50}, burst{250};  // a few events may come at once, as between short steps

struct CancelledOperations {
  std::mutex guard;
  std::set<std::string, std::less<>> ids;
};

CancelledOperations& cancelled_operations() {
  static auto* const all = new CancelledOperations;
  return *all;
}

}  // namespace

InstallProgressReporter::InstallProgressReporter(const Application* application, std::string operation_id,
                                                 std::string addon_id, std::string package_name)
    : application_(application),
      operation_id_(std::move(operation_id)),
      addon_id_(std::move(addon_id)),
      package_name_(std::move(package_name)) {}

InstallProgressReporter::~InstallProgressReporter() { send_held_back(); }

void InstallProgressReporter::send_held_back() {
  if (held_back_) application_->emit("talvena-install-progress", write_record(*held_back_));
  held_back_.reset();
}

void emit_install_progress(InstallProgressReporter& reporter, InstallProgressEvent event) {
  if (!reporter.application_) return;
  event.operation_id = reporter.operation_id_;
  event.addon_id = reporter.addon_id_;
  event.package_name = reporter.package_name_;
  event.progress = std::min<std::uint64_t>(event.progress, 100);

  const std::lock_guard hold(reporter.guard_);
  const bool new_stage = event.stage != reporter.stage_;
  if (new_stage) reporter.send_held_back();
  reporter.stage_ = event.stage;
  reporter.held_back_ = std::move(event);
  const auto now = Clock::now();
  if (!new_stage && now < reporter.next_) return;
  reporter.send_held_back();
  reporter.next_ = std::max(reporter.next_, now - burst) + pace;
}

Result<void> cancel_install_operation(std::string_view operation_id) {
  if (trim_white_space(operation_id).empty()) return fail("Missing operation id.");
  {
    const std::lock_guard hold(cancelled_operations().guard);
    cancelled_operations().ids.emplace(operation_id);
  }
  wake_download_control(operation_id);
  return {};
}

bool is_operation_cancelled(std::string_view operation_id) {
  const std::lock_guard hold(cancelled_operations().guard);
  return cancelled_operations().ids.contains(operation_id);
}

void forget_cancelled_operation(std::string_view operation_id) {
  const std::lock_guard hold(cancelled_operations().guard);
  const auto found = cancelled_operations().ids.find(operation_id);
  if (found != cancelled_operations().ids.end()) cancelled_operations().ids.erase(found);
}

Result<void> stop_if_operation_cancelled(InstallProgressReporter& reporter) {
  if (!is_operation_cancelled(reporter.operation_id())) return {};
  emit_install_progress(reporter, {.stage = "cancelled", .progress = 100, .message = "Operation annulee"});
  return fail("Operation cancelled by user.");
}

Result<void> check_cancelled_or_wait_while_paused(InstallProgressReporter& reporter) {
  TRY(stop_if_operation_cancelled(reporter));
  const auto waited = wait_while_download_paused(reporter.operation_id(),
                                                 [&] { return is_operation_cancelled(reporter.operation_id()); });
  TRY(stop_if_operation_cancelled(reporter));
  return waited;
}

}  // namespace hub
