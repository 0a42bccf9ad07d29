#include "install_queue/queue_records.hpp"

#include <algorithm>

#include "base/one_of.hpp"
#include "base/uuid.hpp"

namespace hub {
namespace {

constexpr std::size_t max_items = 100, max_title_size = 2048, max_token_size = 256;

constexpr std::string_view reason_codes[]{"lease_expired",      "download_failed",     "simulator_running",
                                          "conflict_detected",  "addon_unavailable",   "cancelled_by_user",
                                          "target_unavailable", "simulator_mismatch",  "insufficient_space",
                                          "device_unavailable", "installation_failed", "dependency_required"};

bool are_distinct_simulators(const std::vector<std::string>& ids) {
  return ids.size() <= 2 && std::ranges::adjacent_find(ids) == ids.end() &&
         std::ranges::all_of(ids, [](const auto& id) { return queue_simulator_target_id(id).has_value(); });
}

}  // namespace

bool is_active_queue_status(std::string_view status) {
  return is_one_of(status, {"claimed", "downloading", "installing"});
}

bool is_final_queue_status(std::string_view status) { return is_one_of(status, {"completed", "blocked", "cancelled"}); }

bool is_held_by_this_device(const QueueItem& item) {
  return item.owned_by_device &&
         (is_active_queue_status(item.status) || (item.status == "pending" && item.reason_code == "lease_expired"));
}

bool is_lost_to_this_device(const QueueItem& item) {
  return !item.owned_by_device && !is_final_queue_status(item.status);
}

bool lease_outlasts(const QueueItem& item, Instant instant) {
  const auto expiry = parse_rfc3339(item.lease_expires_at.value_or(""));
  return expiry && *expiry > instant;
}

Result<void> validate_queue_item(const QueueItem& item) {
  const bool is_valid =
      is_canonical_uuid_text(item.id) && is_canonical_uuid_text(item.addon_id) &&
      is_canonical_uuid_text(item.addon_version_id) && is_canonical_uuid_text(item.publication_id) &&
      (item.status == "pending" || is_active_queue_status(item.status) || is_final_queue_status(item.status)) &&
      item.title.size() <= max_title_size;
  if (!is_valid) return fail("Invalid installation list item.");
  return {};
}

Result<void> check_queue_publication_identity(const QueueItem& held, const QueueItem& other) {
  const auto identity = [](const QueueItem& item) {
    return std::tie(item.id, item.addon_id, item.addon_version_id, item.publication_id);
  };
  if (identity(held) != identity(other)) return fail("Queue publication identity changed.");
  return {};
}

Result<std::optional<PendingTerminal>> validate_queue_outcome(std::string_view status,
                                                              const std::optional<std::string>& reason_code) {
  if (status == "cancelled") return PendingTerminal{"cancelled", "cancelled_by_user"};
  if (status != "blocked") return std::nullopt;
  if (!is_one_of(reason_code.value_or(""), reason_codes))
    return fail("A blocked installation needs a supported reason.");
  return PendingTerminal{"blocked", reason_code};
}

QueueItem with_outcome(QueueItem item, const PendingTerminal& outcome) {
  item.status = outcome.status;
  item.reason_code = outcome.reason_code;
  return item;
}

Result<std::string> queue_simulator_target_id(std::string_view simulator_id) {
  if (simulator_id == "msfs2020") return "msfs-2020";
  if (simulator_id == "msfs2024") return "msfs-2024";
  return fail("Select a supported simulator.");
}

Result<void> normalize_queue_targets(const std::vector<QueueTarget>& targets) {
  if (targets.empty() || targets.size() > 2) return fail("Select one or two supported simulators.");
  const auto& first = targets.front();
  for (const auto& target : targets) {
    TRY(queue_simulator_target_id(target.simulator_id));
    const bool repeats =
        &target != &first && (target.simulator_id == first.simulator_id || target.target_token == first.target_token);
    if (repeats || target.target_token.empty() || target.target_token.size() > max_token_size)
      return fail("Simulator destinations must be distinct and valid.");
  }
  return {};
}

Result<QueueState> build_queue_state_view(std::string_view device_id, Json answer) {
  auto state = read_record<QueueState>(std::move(answer));
  if (!state) return fail("Invalid installation list response");
  auto& device = state->device;
  if (device.id != device_id || state->items.size() > max_items) return fail("Invalid installation list device.");
  for (const auto& item : state->items) TRY(validate_queue_item(item));
  if (!device.simulator_ids)
    device.simulator_ids = device.simulator_id ? std::vector{*device.simulator_id} : std::vector<std::string>();
  if (!are_distinct_simulators(*device.simulator_ids)) return fail("Invalid installation list simulators.");
  return state;
}

bool queue_targets_confirmed_by_server(const std::vector<QueueTarget>& targets, const QueueState& state) {
  const auto& ids = *state.device.simulator_ids;
  const auto is_listed = [&](const QueueTarget& target) { return is_one_of(target.simulator_id, ids); };
  return state.device.is_primary && ids.size() == targets.size() && std::ranges::all_of(targets, is_listed);
}

}  // namespace hub
