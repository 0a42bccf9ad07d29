#pragma once
// The place beside a Community folder for what must leave it and may not be deleted. Where that place is on another
// mount or not writable, the quarantine lies inside the Community folder; the simulator finds no packages in it.

#include <vector>

#include "platform/files.hpp"

namespace hub {

/// Calls `move_below` with the folder that is to hold a quarantine: the Community folder's parent, and the Community
/// folder itself if that proves unusable. Answers what `move_below` does.
Result<fs::path> try_quarantine_parents(const fs::path& community_folder,
                                        const std::function<Result<fs::path>(const fs::path& parent)>& move_below);

/// Moves a folder there, whole, and answers where it lies now. `folder` is a name in the Community folder, or an
/// absolute path. After a failure it lies where it was.
Result<fs::path> move_folder_to_quarantine(const fs::path& community_folder, const fs::path& folder);

/// The same for whatever stands in a package's place, if anything does.
Result<void> quarantine_if_present(const fs::path& package_folder);

/// What an operation moved aside.
struct Backup {
  fs::path folder;
  bool is_kept = false;  // the user's own copy of an add-on, which goes to quarantine
  /// What replaced a kept one. If it has the same version, its identical files and empty folders are deleted first.
  fs::path successor = {};
};

struct DisposedBackups {
  bool all = false;  // otherwise one stays, or none was there: the caller then sets its journal aside
  std::vector<std::string> quarantine_paths;
};

/// Gets rid of the backup folders of an operation that has taken effect. Flushes the volume first, so that what
/// replaced them survives a power cut. A backup that cannot be deleted, or not safely because the flush failed, goes to
/// quarantine.
DisposedBackups dispose_of_backups(const fs::path& community_folder, std::vector<Backup> backups);

}  // namespace hub
