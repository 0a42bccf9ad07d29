#include "platform/file_lock.hpp"

#include <sys/file.h>

#include "platform/system_error.hpp"

namespace hub {
namespace {

// flock() belongs to the open file description, not to the process: two holders in one process exclude each other too.
Result<FileWriter> open_locked(const fs::path& path, LockMode mode, int waiting) {
  TRY(auto file, FileWriter::open(path, Opening::keep));
  while (flock(file.descriptor(), (mode == LockMode::shared ? LOCK_SH : LOCK_EX) | waiting) != 0)
    if (errno != EINTR) return system_failure();
  return file;
}

}  // namespace

Result<FileLock> FileLock::wait(const fs::path& file, LockMode mode) {
  TRY(auto locked, open_locked(file, mode, 0));
  return FileLock(std::move(locked));
}

Result<FileLock> FileLock::try_now(const fs::path& file, LockMode mode) {
  TRY(auto locked, open_locked(file, mode, LOCK_NB));
  return FileLock(std::move(locked));
}

// Closing is not enough: between fork and exec, a child shares the descriptor.
FileLock::~FileLock() { flock(file_.descriptor(), LOCK_UN); }

bool is_locked_elsewhere(const Failure& failure) { return failure.system_code == EWOULDBLOCK; }

}  // namespace hub
