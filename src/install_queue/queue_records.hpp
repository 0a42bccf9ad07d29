#pragma once
// The records of the account's install list, as the service, the local queue file and the page exchange them. Reading
// checks only their types: what comes from the service is validated afterwards.
//
// These records name the simulators "msfs2020" and "msfs2024"; the rest of the Hub writes them with a hyphen.

#include "base/time.hpp"
#include "install_queue/commands.hpp"

namespace hub {

struct QueueTargetProgress {
  std::string simulator_id, target_token;
  bool completed = false;  // the destination holds the queued version
  static constexpr RecordRules rules{.array_form = true};
};
BOOST_DESCRIBE_STRUCT(QueueTargetProgress, (), (simulator_id, target_token, completed))

/// The service's copy also has a `leaseToken`. It is no field here, so that no answer, event or log can hold it.
struct QueueItem {
  std::string id, addon_id, addon_version_id, publication_id, title;
  bool owned_by_device = false;
  std::optional<std::string> local_target_token;
  std::vector<QueueTargetProgress> local_targets;
  std::string status;
  std::optional<std::string> reason_code, lease_expires_at;
  static constexpr RecordRules rules{
      .array_form = true, .may_be_missing = {"owned_by_device", "local_targets", "reason_code", "lease_expires_at"}};
};
BOOST_DESCRIBE_STRUCT(QueueItem, (),
                      (id, addon_id, addon_version_id, publication_id, title, owned_by_device, local_target_token,
                       local_targets, status, reason_code, lease_expires_at))

struct QueueDevice {
  std::string id;
  bool auto_install_enabled = false;
  std::optional<std::string> simulator_id;  // the older form of the list
  std::optional<std::vector<std::string>> simulator_ids;
  bool is_primary = false;  // this PC processes the list
  bool has_other_primary = false;
  static constexpr RecordRules rules{.may_be_missing = {"has_other_primary"}};
};
BOOST_DESCRIBE_STRUCT(QueueDevice, (),
                      (id, auto_install_enabled, simulator_id, simulator_ids, is_primary, has_other_primary))

/// The list as this PC sees it. The refresh fills the `local_` fields.
struct QueueState {
  std::string schema_version;
  QueueDevice device;
  std::vector<QueueItem> items;
  std::optional<std::string> local_target_token;
  std::vector<QueueTarget> local_targets;  // confirmed by the service, and present on disk
  bool local_setup_required = false, local_selection_missing = false;
  std::vector<std::string> local_resume_ids;
  static constexpr RecordRules rules{
      .may_be_missing = {"local_targets", "local_setup_required", "local_selection_missing", "local_resume_ids"}};
};
BOOST_DESCRIBE_STRUCT(QueueState, (),
                      (schema_version, device, items, local_target_token, local_targets, local_setup_required,
                       local_selection_missing, local_resume_ids))

/// "blocked" or "cancelled", decided on this PC and not yet acknowledged by the service.
struct PendingTerminal {
  std::string status;
  std::optional<std::string> reason_code;
  bool operator==(const PendingTerminal&) const = default;
  static constexpr RecordRules rules{.array_form = true};
};
BOOST_DESCRIBE_STRUCT(PendingTerminal, (), (status, reason_code))

/// A PC holds the item under a lease.
bool is_active_queue_status(std::string_view status);
bool is_final_queue_status(std::string_view status);

/// The service has this PC working on the item, or had until its lease lapsed.
bool is_held_by_this_device(const QueueItem& item);
/// The user has put the item back on the list, or another PC has taken it: a claim on it is void.
bool is_lost_to_this_device(const QueueItem& item);
/// False too for an item without a readable expiry.
bool lease_outlasts(const QueueItem& item, Instant instant);

Result<void> validate_queue_item(const QueueItem& item);
Result<void> check_queue_publication_identity(const QueueItem& held, const QueueItem& other);

/// Nothing for a status that is no outcome.
Result<std::optional<PendingTerminal>> validate_queue_outcome(std::string_view status,
                                                              const std::optional<std::string>& reason_code);
QueueItem with_outcome(QueueItem item, const PendingTerminal& outcome);

/// "msfs2024" gives "msfs-2024".
Result<std::string> queue_simulator_target_id(std::string_view simulator_id);

/// One or two destinations, each with a simulator and a token of its own.
Result<void> normalize_queue_targets(const std::vector<QueueTarget>& targets);

/// Reads and validates the service's answer. Its device always has `simulator_ids` afterwards.
Result<QueueState> build_queue_state_view(std::string_view device_id, Json answer);

/// This PC is the primary one, for exactly the simulators of these destinations.
bool queue_targets_confirmed_by_server(const std::vector<QueueTarget>& targets, const QueueState& state);

}  // namespace hub
