#pragma once
// Tells the service which add-ons this PC has installed, as a whole snapshot under a sequence number that only grows.
// No path, package name or file list leaves the PC. A failed sync is not retried: the next one makes up for it.

#include "registry/records.hpp"
#include "reports/commands.hpp"

namespace hub {

struct InstallationSnapshotEntry {
  std::string installation_id, addon_id;
  std::optional<std::string> creator_addon_id, creator_addon_version_id, creator_publication_id, catalog_id;
  std::optional<std::uint64_t> catalog_sequence;
  std::string simulator_id, target_token, version;
  std::optional<std::string> source_checksum;
  std::string integrity_state, installed_at, checked_at;
  static constexpr RecordRules rules{.left_out = {"creator_addon_id", "creator_addon_version_id",
                                                  "creator_publication_id", "catalog_id", "catalog_sequence",
                                                  "source_checksum"}};
};
BOOST_DESCRIBE_STRUCT(InstallationSnapshotEntry, (),
                      (installation_id, addon_id, creator_addon_id, creator_addon_version_id, creator_publication_id,
                       catalog_id, catalog_sequence, simulator_id, target_token, version, source_checksum,
                       integrity_state, installed_at, checked_at))

/// A value that the service would refuse is left out or becomes "unknown": no entry fails the snapshot.
InstallationSnapshotEntry snapshot_entry_of(const NativeRegistryEntry& entry);

struct InstallationSyncResult {
  std::string status;  // synced, offline, unauthorized or disconnected
  std::string message;
  std::optional<std::uint64_t> sequence;
  std::optional<std::string> accepted_at;
};
BOOST_DESCRIBE_STRUCT(InstallationSyncResult, (), (status, message, sequence, accepted_at))

/// Uploads the pending download history, then the snapshot, and stores the outcome with the account.
Result<InstallationSyncResult> sync_hub_installations(const SyncHubInstallationsRequest& request);

}  // namespace hub
