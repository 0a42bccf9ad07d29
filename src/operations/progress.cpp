#include "operations/progress.hpp"

#include <algorithm>
#include <map>
#include <set>

#include "base/text.hpp"
#include "operations/download_controls.hpp"

namespace hub {
namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds pace{50}, burst{250};  // a few events may come at once, as between short steps

struct Cancellations {
  std::mutex guard;
  std::set<std::string, std::less<>> ids;
  std::map<const InstallProgressReporter*, std::stop_source> running;
};

Cancellations& cancellations() {
  static auto* const all = new Cancellations;
  return *all;
}

}  // namespace

InstallProgressReporter::InstallProgressReporter(const Application* application, std::string operation_id,
                                                 std::string addon_id, std::string package_name)
    : application_(application),
      operation_id_(std::move(operation_id)),
      addon_id_(std::move(addon_id)),
      package_name_(std::move(package_name)) {
  const std::lock_guard hold(cancellations().guard);
  cancellations().running.emplace(this, stop_source_);
  if (cancellations().ids.contains(operation_id_)) stop_source_.request_stop();
}

InstallProgressReporter::~InstallProgressReporter() {
  send_held_back();
  const std::lock_guard hold(cancellations().guard);
  cancellations().running.erase(this);
}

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
  const std::lock_guard hold(cancellations().guard);
  cancellations().ids.emplace(operation_id);
  for (auto& [reporter, source] : cancellations().running)
    if (reporter->operation_id() == operation_id) source.request_stop();
  return {};
}

void forget_cancelled_operation(std::string_view operation_id) {
  const std::lock_guard hold(cancellations().guard);
  const auto found = cancellations().ids.find(operation_id);
  if (found != cancellations().ids.end()) cancellations().ids.erase(found);
}

Result<void> stop_if_operation_cancelled(InstallProgressReporter& reporter) {
  if (!reporter.stop_token().stop_requested()) return {};
  emit_install_progress(reporter, {.stage = "cancelled", .progress = 100, .message = "Operation annulee"});
  return fail("Operation cancelled by user.");
}

Result<void> check_cancelled_or_wait_while_paused(InstallProgressReporter& reporter) {
  wait_while_download_paused(reporter.operation_id(), reporter.stop_token());
  return stop_if_operation_cancelled(reporter);
}

}  // namespace hub
