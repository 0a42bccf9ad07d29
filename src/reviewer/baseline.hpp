#pragma once
// Keeps packages as they stand, with their registry records and manuals, and puts them back. Callers hold the
// candidate's lock and have made sure that the simulator is closed.

#include "bundles/bundle_operation.hpp"
#include "candidates/candidate_state.hpp"

namespace hub {

using ReviewerBaselines = std::vector<ReviewerPackageBaseline>;

/// Letter case is ignored, as the registry does. nullptr when there is none.
const NativeRegistryEntry* find_registry_entry_for_package(const std::vector<NativeRegistryEntry>& entries,
                                                           std::string_view package_name);

/// Makes and checks the snapshots that the baselines name. They are on disk before this returns.
Result<void> capture_reviewer_baselines(const ReviewerCandidateTestState& state, const ReviewerBaselines& baselines);

/// Records where Community's disk is mounted. An unmounted disk leaves a folder that looks like an emptied Community,
/// and a test that ended there would delete its snapshots while the candidate stays on the disk.
Result<void> note_community_mount_point(const ReviewerCandidateTestState& state);
Result<void> require_community_mounted(const ReviewerCandidateTestState& state);

/// Refuses a state whose folder or package names could lead a deletion astray.
Result<void> require_sound_reviewer_state(const ReviewerCandidateTestState& state);

/// The installers would refuse such a package, but only in the middle of a phase.
Result<void> require_nothing_mounted_in_packages(const ReviewerCandidateTestState& state);

/// Takes the installers' locks for all that the test holds, and finishes or undoes what they left half done: a journal
/// that outlived a restore would later act on the restored folder.
Result<BundleOperation> settle_installers(const ReviewerCandidateTestState& state, const std::string& operation_id);

/// The baselines whose folders must be deleted, and copied back if they were present. Fails when a snapshot that is
/// needed lacks a file. Changes nothing.
Result<ReviewerBaselines> plan_reviewer_restore(const fs::path& community, const ReviewerBaselines& baselines);

/// Restores the `planned` folders, and the records and manuals of all `baselines`; all is on disk before this returns.
/// After a failure or an interruption it can be planned and run again.
Result<void> recover_reviewer_community_target(const ReviewerCandidateTestState& state,
                                               const ReviewerBaselines& baselines, const ReviewerBaselines& planned);

}  // namespace hub
