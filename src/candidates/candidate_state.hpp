#pragma once
// The persistent state of one reviewer's test: which candidate, in which Community folder, what was there before, and
// the last checkpoint. Recovery acts on it, so a record with any unknown member is refused.

#include "registry/records.hpp"

namespace hub {

inline constexpr std::string_view candidate_state_schema = "talvena-reviewer-candidate-state-2";

/// One package folder, and its registry entry, as they must be put back. Where `present` is false no snapshot exists.
struct ReviewerPackageBaseline {
  std::string package_name;
  bool present = false;
  std::string snapshot_path;
  std::string inventory_sha256;
  std::uint64_t file_count = 0;
  std::optional<NativeRegistryEntry> registry_entry;
  bool operator==(const ReviewerPackageBaseline&) const = default;
  static constexpr RecordRules rules{.closed = true};
};
BOOST_DESCRIBE_STRUCT(ReviewerPackageBaseline, (),
                      (package_name, present, snapshot_path, inventory_sha256, file_count, registry_entry))

/// What a manual repair changes in the state, as it was before.
struct ReviewerRepairRecovery {
  std::vector<ReviewerPackageBaseline> packages;
  std::vector<ManagedFileInventoryEntry> managed_file_inventory;
  std::string installation_id;
  std::vector<std::string> installation_ids;
  std::string started_at;
  bool operator==(const ReviewerRepairRecovery&) const = default;
  static constexpr RecordRules rules{.closed = true};
};
BOOST_DESCRIBE_STRUCT(ReviewerRepairRecovery, (),
                      (packages, managed_file_inventory, installation_id, installation_ids, started_at))

struct ReviewerCandidateTestState {
  std::string schema_version{candidate_state_schema};
  std::string native_run_id;
  std::string candidate_id;  // canonical, like the name of its file
  std::string artifact_id;
  std::string package_sha256;
  std::string manifest_sha256;
  std::string addon_id;
  std::string addon_version_id;
  std::string version;
  std::string package_name;  // the primary one; older records have only this
  std::vector<std::string> package_names;
  std::string target_simulator_id;
  std::string target_token;
  std::string target_path;
  std::string installation_id;  // empty until the candidate is installed
  std::vector<std::string> installation_ids;
  std::string started_at;
  std::vector<ManagedFileInventoryEntry> managed_file_inventory;
  std::optional<std::string> update_from_version_id;
  std::optional<std::string> update_from_sha256;
  std::string checkpoint;
  bool baseline_package_present = false;
  std::string baseline_snapshot_path;
  std::optional<NativeRegistryEntry> baseline_registry_entry;
  std::vector<ReviewerPackageBaseline> baseline_packages;
  std::string baseline_inventory_sha256;
  std::uint64_t baseline_file_count = 0;
  std::string private_cache_path;
  std::optional<std::string> unmanaged_inventory_sha256;
  std::optional<std::uint64_t> unmanaged_file_count;
  Json pending_receipt;  // null until the receipt waits for the service
  std::optional<ReviewerRepairRecovery> repair_recovery;
  bool operator==(const ReviewerCandidateTestState&) const = default;

  static constexpr RecordRules rules{
      .closed = true,
      .may_be_missing = {"native_run_id", "package_names", "installation_ids", "baseline_packages", "pending_receipt"}};
};
BOOST_DESCRIBE_STRUCT(ReviewerCandidateTestState, (),
                      (schema_version, native_run_id, candidate_id, artifact_id, package_sha256, manifest_sha256,
                       addon_id, addon_version_id, version, package_name, package_names, target_simulator_id,
                       target_token, target_path, installation_id, installation_ids, started_at, managed_file_inventory,
                       update_from_version_id, update_from_sha256, checkpoint, baseline_package_present,
                       baseline_snapshot_path, baseline_registry_entry, baseline_packages, baseline_inventory_sha256,
                       baseline_file_count, private_cache_path, unmanaged_inventory_sha256, unmanaged_file_count,
                       pending_receipt, repair_recovery))

// With fallbacks for older records, which describe only the primary package.
std::vector<std::string> candidate_package_names(const ReviewerCandidateTestState& state);
std::vector<std::string> candidate_installation_ids(const ReviewerCandidateTestState& state);
std::vector<ReviewerPackageBaseline> candidate_baselines(const ReviewerCandidateTestState& state);

/// The candidate's packages and those that it retired: all that the end of the test may replace or delete. Sorted.
std::vector<std::string> held_package_names(const ReviewerCandidateTestState& state);

/// Its ids are UUIDs, and its token stands for its folder.
bool is_consistent_reviewer_state(const ReviewerCandidateTestState& state);

/// The candidate is installed for its flight, and no phase is under way.
bool is_candidate_registered(const ReviewerCandidateTestState& state);

/// How an interrupted test is recovered. Every checkpoint without a class of its own, an unknown one too, is undone.
enum class ReviewerRecoveryClass { watch, receipt_pending, manual_uninstall, manual_repair, restore };
ReviewerRecoveryClass classify_reviewer_checkpoint(std::string_view checkpoint);

}  // namespace hub
