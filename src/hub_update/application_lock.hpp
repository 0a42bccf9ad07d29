#pragma once
// Keeps running Hubs and the installer of a new version apart: every Hub shares this lock from its start to its end,
// the update helper holds it alone while the installer runs. Nobody waits for it.

#include "operations/pinned_folder.hpp"
#include "platform/file_lock.hpp"

namespace hub {

/// is_locked_elsewhere() tells "the other side runs" from all other failures.
Result<FileLock> acquire_application_lock(LockMode mode);

}  // namespace hub
