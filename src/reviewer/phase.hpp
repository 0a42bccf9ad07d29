#pragma once
// What the phases that need a ticket (prepare, repair, finalize) work with, and the steps that they share. A phase runs
// under the candidate's lock, announces each change by a checkpoint, and starts no watcher.

#include "candidates/candidate_store.hpp"
#include "operations/community_hold.hpp"
#include "operations/progress.hpp"
#include "reviewer/commands.hpp"
#include "reviewer_channel/channel_records.hpp"
#include "simulators/target_selection.hpp"

namespace hub {

struct PrivateCandidatePackage;

struct ReviewerPhase {
  const TestReviewerCandidateRequest& request;
  const HubReviewerDownloadTicket& ticket;
  InstallProgressReporter& reporter;
  SelectedCommunityFolder target;  // from select_target()
  /// Taken once the package is there, and kept until the phase has ended, so that nobody can get in before it is
  /// undone.
  std::optional<CommunityHold> hold;
};

Result<void> select_target(ReviewerPhase& phase);
/// The same for a test under way, whose folder it must be.
Result<void> select_installed_target(ReviewerPhase& phase, const ReviewerCandidateTestState& state);

/// So that a ticket for another candidate, run, package or folder never acts on a stored test.
Result<void> check_reviewer_ticket_matches_candidate(const ReviewerCandidateTestState& state,
                                                     const ReviewerPhase& phase);

struct InstalledCandidate {
  std::vector<NativeRegistryEntry> entries;
  std::string primary_installation_id;
  std::vector<ManagedFileInventoryEntry> inventory;  // with the install manifests
};

/// Through the ordinary installers, from the private cache. `without_primary` is the failure when they leave out the
/// primary package.
Result<InstalledCandidate> install_reviewer_candidate_package(const ReviewerPhase& phase,
                                                              const PrivateCandidatePackage& candidate,
                                                              std::string_view without_primary);

/// In memory.
void note_installation(ReviewerCandidateTestState& state, const InstalledCandidate& installed);

/// Records the entries in the registry, and waits for a new flight from now on. The checkpoint announces the second.
Result<void> register_candidate(ReviewerCandidateTestState& state, std::vector<NativeRegistryEntry> entries,
                                std::string_view observation_checkpoint);

}  // namespace hub
