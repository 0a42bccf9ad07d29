#pragma once
// The place beside a Community folder for what must leave it and may not be deleted. Where that place is on another
// mount or not writable, the quarantine lies inside the Community folder; the simulator finds no packages in it.

#include <vector>

#include "operations/replaceable_files.hpp"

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

/// The one way out of a Community folder: deletes what the Hub can bring back (replaceable_files), and moves the rest
/// to quarantine. The user's own copy of another version than the successor's stays whole. Can be repeated after an
/// interruption.
Result<void> discard_leftover(const fs::path& community_folder, const Leftover& leftover);

/// The same for what an operation that has taken effect moved aside. Flushes the volume first, so that what took its
/// place survives a power cut; when that fails, all goes to quarantine. False when one stays or none was there: the
/// caller then sets its journal aside.
bool discard_backups(const fs::path& community_folder, std::vector<Leftover> backups);

/// Where this thread has moved folders. The dispatcher empties the list before each command, and adds it to the answer.
std::vector<std::string>& quarantine_paths();

}  // namespace hub
