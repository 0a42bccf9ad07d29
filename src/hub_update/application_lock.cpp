#include "hub_update/application_lock.hpp"

#include <cerrno>

#include "platform/user_folders.hpp"

namespace hub {

Result<FileLock> acquire_application_lock(LockMode mode) {
  TRY(const auto root, signed_update_cache_root());
  TRY(const auto folder, open_locked_cache_directory(root));
  auto lock = FileLock::try_now(folder / "application.lock", mode);
  if (lock) {
    TRY(require_single_link_regular_file(lock->file().status()));
    return lock;
  }
  auto failure = std::move(lock).error();
  failure.message = is_locked_elsewhere(failure) ? "La mise à jour du Hub est déjà en cours, ou une autre instance est "
                                                   "encore ouverte."
                    : failure.system_code == ELOOP ? "Hub installer must be a regular file."
                                                   : "Unable to coordinate Hub restart";
  return std::unexpected(std::move(failure));
}

}  // namespace hub
