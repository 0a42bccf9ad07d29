#include "operations/download_controls.hpp"

#include <condition_variable>
#include <map>
#include <mutex>

#include "base/text.hpp"

namespace hub {

struct DownloadControl {
  std::mutex guard;
  std::condition_variable_any changed;
  std::stop_source pause;  // replaced at each resume
  bool over = false;

  bool is_paused() const { return pause.stop_requested(); }
};

namespace {

constexpr std::size_t max_controls = 32;
constexpr auto over_text = "This operation is no longer in its download phase.";

struct Controls {
  std::mutex guard;
  std::map<std::string, std::shared_ptr<DownloadControl>, std::less<>> by_operation;
};

Controls& controls() {
  static auto* const all = new Controls;
  return *all;
}

std::shared_ptr<DownloadControl> find_download_control(std::string_view operation_id) {
  const std::lock_guard hold(controls().guard);
  const auto found = controls().by_operation.find(operation_id);
  return found == controls().by_operation.end() ? nullptr : found->second;
}

}  // namespace

DownloadControlHandle::DownloadControlHandle(std::string operation_id, std::shared_ptr<DownloadControl> control)
    : operation_id_(std::move(operation_id)), control_(std::move(control)) {}

DownloadControlHandle::~DownloadControlHandle() {
  if (!control_) return;
  {
    const std::lock_guard hold(control_->guard);
    control_->over = true;
    control_->changed.notify_all();
  }
  const std::lock_guard hold(controls().guard);
  controls().by_operation.erase(operation_id_);
}

std::stop_token DownloadControlHandle::pause_token() const {
  const std::lock_guard hold(control_->guard);
  return control_->pause.get_token();
}

Result<DownloadControlHandle> register_download_control(std::string_view operation_id) {
  if (!is_ascii_identifier(operation_id, "-.:_", 256)) return fail("Invalid download operation identity.");
  const std::lock_guard hold(controls().guard);
  auto& known = controls().by_operation;
  if (known.size() >= max_controls || known.contains(operation_id))
    return fail("A download control is already active or the limit was reached.");
  auto control = std::make_shared<DownloadControl>();
  known.emplace(operation_id, control);
  return DownloadControlHandle(std::string(operation_id), std::move(control));
}

Result<bool> set_download_control_paused(std::string_view operation_id, bool paused) {
  const auto control = find_download_control(operation_id);
  if (!control) return fail(over_text);
  const std::lock_guard hold(control->guard);
  if (control->over) return fail(over_text);
  if (paused) control->pause.request_stop();
  else if (control->is_paused()) control->pause = {};
  control->changed.notify_all();
  return paused;
}

bool is_download_paused(std::string_view operation_id) {
  const auto control = find_download_control(operation_id);
  if (!control) return false;
  const std::lock_guard hold(control->guard);
  return control->is_paused() && !control->over;
}

void wait_while_download_paused(std::string_view operation_id, std::stop_token cancelled) {
  const auto control = find_download_control(operation_id);
  if (!control) return;
  std::unique_lock hold(control->guard);
  control->changed.wait(hold, cancelled, [&] { return !control->is_paused() || control->over; });
}

}  // namespace hub
