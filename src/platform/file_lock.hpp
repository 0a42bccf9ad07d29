#pragma once
// A lock on a whole file, against other processes and against other holders in this one. It ends with its holder, also
// when the process is killed, and never passes to a child process.

#include "platform/files.hpp"

namespace hub {

enum class LockMode { shared, exclusive };

class FileLock {
 public:
  /// Opens the file (created when absent, never emptied, a link refused with ELOOP) and waits for the lock.
  static Result<FileLock> wait(const fs::path& file, LockMode mode);
  /// The same without waiting: when another holds it, is_locked_elsewhere() is true for the failure.
  static Result<FileLock> try_now(const fs::path& file, LockMode mode);

  FileLock(FileLock&&) = default;
  FileLock& operator=(FileLock&&) = default;
  ~FileLock();

  /// The locked file, for a record of who holds it.
  FileWriter& file() { return file_; }

 private:
  explicit FileLock(FileWriter file) : file_(std::move(file)) {}
  FileWriter file_;
};

bool is_locked_elsewhere(const Failure& failure);

}  // namespace hub
