#pragma once
// The steps by which finalizing proves that the user's own files survive: a marker that an uninstall must leave alone,
// and a quarantine that holds the package folders during the fresh install, and on their way out. None undoes itself;
// the restore does.

#include <span>

#include "candidates/candidate_state.hpp"
#include "platform/files.hpp"

namespace hub {

Result<void> stage_unmanaged_marker(const fs::path& package_folder);
/// Also removes the package folder when nothing else is in it.
Result<void> take_back_unmanaged_marker(const fs::path& package_folder);
Result<void> clear_empty_reviewer_package_folder(const fs::path& folder);

bool bundle_package_folder_present(const fs::path& community, const std::vector<std::string>& package_names);

/// Moves the folders that exist beside the Community folder, or into a hidden folder of it where no rename can leave
/// it. Answers where they lie now.
Result<std::vector<fs::path>> quarantine_bundle_package_folders(const ReviewerCandidateTestState& state,
                                                                const std::vector<std::string>& package_names);
Result<void> return_quarantined_bundle_package_folders(const fs::path& community, const std::vector<fs::path>& moved);

/// Discards a package folder that the test is done with, if there is one (discard_leftover). `snapshot`: what returns
/// in its place.
Result<void> discard_tested_folder(const ReviewerCandidateTestState& state, const fs::path& folder,
                                   const fs::path& snapshot);

/// Discards the packages in the candidate's quarantine and deletes it, in both places, leaving no empty folder.
Result<void> clear_reviewer_quarantine(const ReviewerCandidateTestState& state,
                                       std::span<const ReviewerPackageBaseline> baselines);

}  // namespace hub
