#pragma once
// One operation at a time works on a package of a Community folder, or on an add-on of several packages, whatever the
// number of Hubs. Nobody waits: the second is refused. Beside the lock lie the journal and the history of the package.
//
// On Linux, Foo and foo are two folders and so two locks, though the registry takes them for one package.

#include <string>
#include <string_view>
#include <vector>

#include "platform/file_lock.hpp"

namespace hub {

/// Folders of state outside the Community folder; `community_folder` is always its canonical path. Creates nothing.
Result<fs::path> target_operation_folder(const fs::path& community_folder);
Result<fs::path> package_operation_folder(const fs::path& community_folder, std::string_view package_name);
Result<fs::path> bundle_operation_folder(const fs::path& community_folder, std::string_view addon_id);

inline constexpr std::string_view bundle_states_folder = "_bundles";

using OperationLock = FileLock;
Result<OperationLock> acquire_operation_lock(const fs::path& state_folder, std::string_view operation_id);

struct LockedPackage {
  std::string name;
  fs::path operation_folder;
  OperationLock lock;
};
/// In the one order that all operations on several packages keep: by lower-cased name.
Result<std::vector<LockedPackage>> lock_packages_in_order(const fs::path& community_folder,
                                                          std::vector<std::string> names,
                                                          std::string_view operation_id);

}  // namespace hub
