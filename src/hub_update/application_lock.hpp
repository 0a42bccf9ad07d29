#pragma once
// Keeps running Hubs and the installer of a new version apart: every Hub holds this lock shared for its lifetime, and
// the update helper holds it exclusively while the installer runs. Non-blocking.

#include "operations/pinned_folder.hpp"
#include "platform/file_lock.hpp"

namespace hub {

/// is_locked_elsewhere() tells "the other side runs" from all other failures.
Result<FileLock> acquire_application_lock(LockMode mode);

}  // namespace hub
