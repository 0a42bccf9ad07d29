#include "platform/held_folder.hpp"

#include <fcntl.h>
#include <sys/file.h>

#include <algorithm>
#include <mutex>
#include <shared_mutex>

#include "platform/file_calls.hpp"

namespace hub {

using namespace file_calls;

struct HeldFolder::Hold {
  std::string path;
  std::vector<std::string> siblings;  // their paths
  dev_t device = 0;
  ino_t inode = 0;
  std::shared_ptr<const Descriptor> folder, parent;
  std::shared_ptr<const Descriptor> lock;  // the `folder` of the first of several holds on one folder
};

namespace {

using Hold = HeldFolder::Hold;

constinit std::shared_mutex holds_mutex;
auto& holds = *new std::vector<std::shared_ptr<const Hold>>;

Result<std::shared_ptr<const Descriptor>> open_shared(const fs::path& folder, int flags) {
  TRY(const auto* const name, system_path(folder));
  TRY(const int number, uninterrupted([&] { return ::open(name, flags | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC); }));
  return std::make_shared<const Descriptor>(number);
}

/// Some file systems have no flock(), or refuse it on a descriptor that is open for reading only (NFS).
Result<void> lock_if_supported(int folder) {
  while (flock(folder, LOCK_EX | LOCK_NB) != 0)
    if (errno != EINTR) return errno == EWOULDBLOCK ? system_failure() : Result<void>();
  return {};
}

bool lies_in(const std::string& folder, const std::string& path) {
  return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

/// As the *at() calls take it, without the beginning that leads to `start`.
Location from(std::shared_ptr<const Descriptor> start, std::string path, std::size_t beginning) {
  path.erase(0, std::min(path.find_first_not_of('/', beginning), path.size()));
  while (path.ends_with('/')) path.pop_back();
  return {std::move(start), path.empty() ? "." : std::move(path)};
}

}  // namespace

Result<HeldFolder> HeldFolder::try_now(const fs::path& folder, std::vector<std::string> siblings) {
  for (auto& sibling : siblings) sibling = folder.parent_path() / sibling;
  Hold hold{.path = folder, .siblings = std::move(siblings)};
  TRY(hold.folder, open_shared(folder, O_RDONLY));
  TRY(hold.parent, open_shared(folder.parent_path(), O_PATH));
  TRY(const auto status, descriptor_status(*hold.folder));
  hold.device = status.st_dev;
  hold.inode = status.st_ino;

  const std::lock_guard guard(holds_mutex);
  for (const auto& other : holds) {
    const bool is_same = other->device == hold.device && other->inode == hold.inode;
    if (is_same) hold.lock = other->lock;  // a second flock() would be refused in this process too
    else if (other->path == folder) return system_failure(EWOULDBLOCK);  // the disk was changed beneath an operation
  }
  if (!hold.lock) {
    TRY(lock_if_supported(*hold.folder));
    hold.lock = hold.folder;
  }
  return HeldFolder(holds.emplace_back(std::make_shared<const Hold>(std::move(hold))));
}

HeldFolder::~HeldFolder() {
  if (!hold_) return;
  const std::lock_guard guard(holds_mutex);
  std::erase(holds, hold_);
  // Closing is not enough: between fork and exec, a child shares the descriptor.
  if (std::ranges::find(holds, hold_->lock, &Hold::lock) == holds.end()) flock(*hold_->lock, LOCK_UN);
}

namespace file_calls {

Result<Location> locate(const fs::path& path) {
  TRY(system_path(path));
  const std::shared_lock guard(holds_mutex);
  for (const auto& hold : holds) {
    if (lies_in(hold->path, path)) return from(hold->folder, path, hold->path.size());
    for (const auto& sibling : hold->siblings)
      if (lies_in(sibling, path)) return from(hold->parent, path, sibling.rfind('/'));
  }
  return Location{nullptr, path};
}

Result<Location> locate_without_links(const fs::path& path) {
  TRY(auto found, locate(path));
  const auto slash = found.path.rfind('/');
  if (!found.start || slash == found.path.npos) return found;
  TRY(auto folder, open_below(*found.start, found.path.substr(0, slash), O_PATH | O_DIRECTORY, 0,
                              /*crosses_mounts=*/true));
  return Location{std::make_shared<const Descriptor>(std::move(folder)), found.path.substr(slash + 1)};
}

}  // namespace file_calls
}  // namespace hub
