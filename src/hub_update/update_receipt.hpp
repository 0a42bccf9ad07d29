#pragma once
// `result-<uuid>.json` beside an installer: how the update with it went. The helper writes it, and the next Hub tells
// the user why an update has failed.

#include "base/record.hpp"
#include "operations/pinned_folder.hpp"

namespace hub {

struct HubUpdateReceipt {
  std::string expected_version;
  std::optional<std::uint64_t> installer_exit_code;
  std::optional<std::string> observed_version, outcome, reason;
  std::string recorded_at;
  bool relaunch_started = false;
  std::string schema_version = "hub-update-result-1";
  std::string stage = "waiting-parent";
  bool version_confirmed = false;
  static constexpr RecordRules rules{.left_out = {"outcome", "reason"}};
};
BOOST_DESCRIBE_STRUCT(HubUpdateReceipt, (),
                      (expected_version, installer_exit_code, observed_version, outcome, reason, recorded_at,
                       relaunch_started, schema_version, stage, version_confirmed))

/// Dates it.
Result<void> write_update_receipt(const LockedCacheDirectory& folder, const std::string& name,
                                  HubUpdateReceipt& receipt);

struct FailedHubUpdate {
  std::string id;  // differs for each attempt
  std::string version, reason;
  std::string sha256;  // of the installer
};

/// The last attempt, if it has failed and its version is newer than this Hub. Without a reason, the helper was killed.
std::optional<FailedHubUpdate> find_failed_hub_update();

}  // namespace hub
