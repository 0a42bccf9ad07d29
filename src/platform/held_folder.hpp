#pragma once
// A folder that this process changes and no other may meanwhile. While it is held:
// - its file system cannot be unmounted (EBUSY);
// - other processes that ask for it are refused (flock); holders in this process share it;
// - platform/files resolves the paths in it from one open descriptor, so that all calls mean the same folder, whatever
//   is mounted or renamed in its place. The exceptions are canonical_path(), free_space(), read_attribute() and
//   write_attribute(), which the system offers for paths alone. A change never goes through a symlink below it
//   (openat2), even one that another user puts there at the last moment.

#include <memory>
#include <string>
#include <vector>

#include "platform/files.hpp"

namespace hub {

class HeldFolder {
 public:
  /// Never waits. When another process holds the folder, is_locked_elsewhere() is true for the failure; a file system
  /// without locks gives the rest. `siblings` are names beside the folder, for what is moved out of it: paths there are
  /// resolved in the same way, from the parent's descriptor.
  static Result<HeldFolder> try_now(const fs::path& folder, std::vector<std::string> siblings = {});

  HeldFolder(HeldFolder&&) = default;
  HeldFolder& operator=(HeldFolder&& other) noexcept {
    std::swap(hold_, other.hold_);
    return *this;
  }
  ~HeldFolder();

  struct Hold;

 private:
  explicit HeldFolder(std::shared_ptr<const Hold> hold) : hold_(std::move(hold)) {}
  std::shared_ptr<const Hold> hold_;
};

}  // namespace hub
