#pragma once
// One file for the state of each candidate, in the package cache. A reader finds the former state or the new one whole.
// Whoever changes a Community folder for a candidate holds its lock from before reading the state until the end.

#include "candidates/candidate_state.hpp"
#include "platform/file_lock.hpp"

namespace hub {

inline constexpr std::string_view unusable_candidate_state =
    "The reviewer recovery state is unreadable or incompatible. Community was not changed and no new test was started. "
    "Restore the reviewer state before continuing.";

// Candidate ids may come in any form of a UUID.

Result<std::string> canonical_candidate_id(std::string_view candidate_id);

Result<fs::path> reviewer_state_folder();
Result<fs::path> reviewer_state_file_path(std::string_view candidate_id);
/// The evidence and the snapshots of the test.
Result<fs::path> reviewer_recovery_files_folder(std::string_view candidate_id);

/// Nothing when there is no such file. Every other reason not to trust it gives unusable_candidate_state.
Result<std::optional<ReviewerCandidateTestState>> require_compatible_reviewer_state(const fs::path& file,
                                                                                    std::string_view candidate_id);
/// The same for the candidate's own file.
Result<std::optional<ReviewerCandidateTestState>> find_reviewer_state(std::string_view candidate_id);
/// The same where a test must be under way.
Result<ReviewerCandidateTestState> read_compatible_reviewer_state(std::string_view candidate_id);
/// Of all tests. One that cannot be used fails the whole: nobody knows what it holds.
Result<std::vector<ReviewerCandidateTestState>> read_all_reviewer_states();

/// Refuses at once when anybody holds it, in this process too.
Result<FileLock> lock_reviewer_candidate(std::string_view candidate_id);

Result<void> write_reviewer_state(const ReviewerCandidateTestState& state);
/// The state keeps the checkpoint even when it could not be written.
Result<void> record_reviewer_checkpoint(ReviewerCandidateTestState& state, std::string_view checkpoint);
Result<void> clear_reviewer_state(std::string_view candidate_id);

/// For the only writer of this file. The label names it in the messages.
Result<void> write_durable_json_file(const fs::path& file, std::string_view bytes, std::string_view label);

}  // namespace hub
