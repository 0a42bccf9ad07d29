#pragma once
// The files inside one package folder: the managed ones, which the Hub installed, and the user's own, which every
// update and removal must keep. No link is followed, and a folder that holds one is refused. Callers hold the package's
// lock.

#include <span>
#include <string>
#include <vector>

#include "base/json.hpp"
#include "platform/files.hpp"

namespace hub {

/// The file by which the Hub knows a package folder as its own, and its own files in it. An install writes it before
/// the folder moves into place.
inline constexpr std::string_view install_manifest_name = "talvena-install.json";

struct PackageFile {
  std::string path;     // as manifests name it: NFC, with "/"; a name that only Linux allows as it is
  std::string on_disk;  // as spelled on disk, which may be NFD
};

/// The simulator's manifest.json, which tools for Windows begin with a byte order mark. Nothing when it can't be read.
std::optional<Json> read_package_manifest(const fs::path& package_folder);

/// By path.
Result<std::vector<PackageFile>> inventory_managed_package_folder(const fs::path& package_folder);
/// Without some paths, whatever their letter case and Unicode form; but of two files that differ in these alone only
/// the named one is left out.
Result<std::vector<PackageFile>> inventory_managed_folder_except(const fs::path& package_folder,
                                                                 std::span<const std::string> excluded);

/// Brings the user's own files of the previous version into the new one, by hard links where possible, and refuses to
/// replace any file there. Callers flush the volume before the previous version goes.
Result<void> preserve_unmanaged_user_files(const fs::path& previous_package, const fs::path& staging,
                                           std::span<const std::string> managed);

/// Moves every file back, on disk before this returns. Refuses to replace one that changed; can be repeated.
Result<void> restore_managed_files_from_backup(const fs::path& backup, const fs::path& package_folder);

/// The folder itself included, when nothing but empty folders is in it.
Result<void> remove_empty_package_directories(const fs::path& folder);

}  // namespace hub
