#pragma once
// Whether the installed candidate is still the one that the test's state describes.

#include "candidates/candidate_state.hpp"
#include "reviewer/commands.hpp"
#include "reviewer/test_answer.hpp"
#include "simulators/target_selection.hpp"

namespace hub {

/// The refusal for every mismatch.
std::unexpected<Failure> protected_state_mismatch();

/// The lifecycle check that installing this candidate counts as: "install" or "update".
std::string installation_check_of(const ReviewerCandidateTestState& state);

bool is_installed_in(const ReviewerCandidateTestState& state, const SelectedCommunityFolder& target,
                     std::string_view target_token);

/// It is not empty, and names only files inside the candidate's packages, each once.
Result<void> check_managed_inventory_form(const ReviewerCandidateTestState& state);

Result<std::vector<NativeRegistryEntry>> read_candidate_records(const ReviewerCandidateTestState& state);
/// The install manifests and these records are the candidate's.
Result<void> check_candidate_matches_local_state(const ReviewerCandidateTestState& state,
                                                 const std::vector<NativeRegistryEntry>& records);

/// For a registered candidate; also hashes all its files.
Result<ReviewerResumeState> compute_reviewer_resume_state(const ReviewerCandidateTestState& state,
                                                          const SelectedCommunityFolder& target,
                                                          std::string_view target_token);

/// The command. Nothing unless the candidate is registered in the requested folder, or its test waits for something.
Result<std::optional<ReviewerResumeState>> get_reviewer_candidate_resume_state(
    const GetReviewerCandidateResumeStateRequest& request);

}  // namespace hub
