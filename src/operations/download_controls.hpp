#pragma once
// Pause and resume of running downloads. A control lives as long as its download; the process may have 32.

#include <memory>
#include <stop_token>
#include <string>
#include <string_view>

#include "base/result.hpp"

namespace hub {

struct DownloadControl;

/// Held by the download while it runs. Its end wakes whoever waits, and the operation's id is free again.
class DownloadControlHandle {
 public:
  DownloadControlHandle(std::string operation_id, std::shared_ptr<DownloadControl> control);
  DownloadControlHandle(DownloadControlHandle&&) noexcept = default;
  ~DownloadControlHandle();

  /// Stopped by the next pause, or already if the download is paused. Ask again after each pause.
  std::stop_token pause_token() const;

 private:
  std::string operation_id_;
  std::shared_ptr<DownloadControl> control_;
};

Result<DownloadControlHandle> register_download_control(std::string_view operation_id);

/// Whether the download is paused now.
Result<bool> set_download_control_paused(std::string_view operation_id, bool paused);
bool is_download_paused(std::string_view operation_id);

/// Sleeps until the download is resumed or `cancelled` is stopped. Returns at once when there is no such download.
void wait_while_download_paused(std::string_view operation_id, std::stop_token cancelled);

}  // namespace hub
