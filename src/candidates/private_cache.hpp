#pragma once
// The package cache has a folder for each private candidate, with its archive and the partial download of it. Whoever
// writes there holds the candidate's lock.

#include <chrono>

#include "platform/files.hpp"

namespace hub {

Result<fs::path> private_archive_path(std::string_view candidate_id, std::string_view sha256);

/// Removes files of at least this age, as far as it can: neither the archive of a test, nor any file of a candidate
/// that is in use. While any test's state is unreadable, all stay.
void prune_private_cache(std::chrono::hours age);

/// All that the cache holds of this candidate.
Result<void> remove_private_downloads(std::string_view candidate_id);

}  // namespace hub
