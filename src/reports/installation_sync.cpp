#include "reports/installation_sync.hpp"

#include <algorithm>
#include <array>
#include <limits>

#include "account/device_identity.hpp"
#include "account/session.hpp"
#include "base/digest.hpp"
#include "base/one_of.hpp"
#include "base/uuid.hpp"
#include "library/installed_addons.hpp"
#include "reports/event_upload.hpp"

namespace hub {

struct InstallationSnapshot {
  std::uint64_t sequence = 0;
  std::optional<std::string> device_name;
  std::vector<InstallationSnapshotEntry> installations;
  static constexpr RecordRules rules{.left_out = {"device_name"}};
};
BOOST_DESCRIBE_STRUCT(InstallationSnapshot, (), (sequence, device_name, installations))

struct SnapshotResponseWire {
  std::string status;
  std::uint64_t sequence = 0;
  bool replayed = false;
  std::optional<std::string> accepted_at;
  static constexpr RecordRules rules{.array_form = true, .may_be_missing = {"replayed", "accepted_at"}};
};
BOOST_DESCRIBE_STRUCT(SnapshotResponseWire, (), (status, sequence, replayed, accepted_at))

namespace {

constexpr std::array sync_reasons{"startup", "pairing", "install", "uninstall", "update", "repair", "scan"};
constexpr std::array integrity_states{"current", "repair", "incomplete", "unavailable"};

constexpr ExchangeTexts snapshot_texts{.unanswered = "Installation synchronization is temporarily unavailable",
                                       .expires = false,
                                       .refused = "installation snapshot",
                                       .invalid = "Installation snapshot response is invalid: "};

std::optional<std::string> normalize_optional_uuid(const std::optional<std::string>& text) {
  const auto uuid = parse_uuid(trim_white_space(text.value_or("")));
  return uuid ? std::optional(format_uuid(*uuid)) : std::nullopt;
}

std::optional<std::string> normalize_optional_identifier_text(const std::optional<std::string>& text,
                                                              std::size_t max_size) {
  std::string trimmed(trim_white_space(text.value_or("")));
  return is_ascii_identifier(trimmed, "-.:_", max_size) ? std::optional(trimmed) : std::nullopt;
}

std::optional<std::string> normalize_optional_sha256_text(std::string_view text) {
  const auto digits = normalize_sha256_value(ascii_lower(text));
  return digits ? std::optional(*digits) : std::nullopt;
}

/// The sequence follows the clock in milliseconds. It is stored before the upload, so that no restart reuses it.
Result<std::uint64_t> reserve_installation_sync_sequence(HubAccountMetadata& account) {
  const std::lock_guard lock(account_session_lock());
  TRY(merge_account_metadata_update(account));
  if (is_unauthorized(account)) return fail_authorization_expired();
  if (account.next_sequence == std::numeric_limits<std::uint64_t>::max())
    return fail("Installation synchronization sequence is exhausted.");
  const auto sequence =
      std::max({account.next_sequence, unix_milliseconds(std::max(now(), Instant())), std::uint64_t{1}});
  account.next_sequence = sequence + 1;
  TRY(write_hub_account_metadata(account));
  return sequence;
}

Result<void> record_installation_sync_outcome(HubAccountMetadata account, const InstallationSyncResult& outcome) {
  account.last_sync_status = outcome.status == "synced" ? "ok" : outcome.status;
  account.last_sync_message = outcome.message;
  if (outcome.accepted_at) account.last_sync_at = outcome.accepted_at;
  const std::lock_guard lock(account_session_lock());
  TRY(merge_account_metadata_update(account));
  return write_hub_account_metadata(account);
}

InstallationSyncResult record_failed_sync(const HubAccountMetadata& account, InstallationSyncResult outcome) {
  ignore(record_installation_sync_outcome(account, outcome), "the answer reports the problem already");
  return outcome;
}

Result<InstallationSyncResult> outcome_without_session(const SessionFailure& failure) {
  if (failure.cause == SessionFailure::metadata_unreadable) return std::unexpected<Failure>(failure);
  if (failure.cause == SessionFailure::not_paired)
    return InstallationSyncResult{"disconnected", "Aucun appareil Talvena n’est appairé."};
  if (failure.cause == SessionFailure::store_unreachable) return InstallationSyncResult{"offline", failure.message};
  const bool is_refused = failure.cause == SessionFailure::session_lost || is_authorization_expired(failure);
  return record_failed_sync(*failure.metadata,
                            {is_refused ? "unauthorized" : "offline", localize_account_error(failure)});
}

Result<InstallationSyncResult> outcome_of_answer(Result<HttpResponse>& response, std::uint64_t sequence) {
  if (!response) return InstallationSyncResult{"unauthorized", std::string(reconnect_message)};
  TRY(const auto answer, read_account_record<SnapshotResponseWire>(*response, snapshot_texts));
  if (answer.status != "accepted" || answer.sequence != sequence)
    return fail("Talvena returned an inconsistent installation snapshot acknowledgement.");
  return InstallationSyncResult{"synced", "État local synchronisé.", sequence,
                                answer.accepted_at.value_or(now_rfc3339())};
}

Result<InstallationSyncResult> upload_snapshot(const std::string& reason) {
  TRY(const auto installed, get_installed_addons());
  InstallationSnapshot snapshot;
  std::ranges::transform(installed, std::back_inserter(snapshot.installations), snapshot_entry_of);
  // Asked for again: the token may have expired during the steps before, and its refusal would unpair the account.
  auto session = refresh_hub_account_session();
  if (!session) return outcome_without_session(session.error());
  auto& account = session->metadata;
  TRY(snapshot.sequence, reserve_installation_sync_sequence(account));
  snapshot.device_name = resolve_device_label(account.device_label);

  TRY(const auto url, device_endpoint_url(account, "/installations"));
  auto response = send_device_request(
      *session,
      {.method = "PUT", .url = url, .body = write_record(snapshot), .headers = {{"X-Talvena-Hub-Sync-Reason", reason}}},
      snapshot_texts);
  if (!response && !is_authorization_expired(response.error()))
    return record_failed_sync(account, {"offline", localize_account_error(response.error())});
  TRY(auto outcome, outcome_of_answer(response, snapshot.sequence));
  TRY(record_installation_sync_outcome(account, outcome));
  return outcome;
}

}  // namespace

InstallationSnapshotEntry snapshot_entry_of(const NativeRegistryEntry& entry) {
  return {.installation_id = entry.installation_id,
          .addon_id = entry.addon_id,
          .creator_addon_id = normalize_optional_uuid(entry.creator_addon_id),
          .creator_addon_version_id = normalize_optional_uuid(entry.creator_addon_version_id),
          .creator_publication_id = normalize_optional_uuid(entry.creator_publication_id),
          .catalog_id = normalize_optional_identifier_text(entry.catalog_id, 120),
          .catalog_sequence = entry.catalog_sequence > 0u ? entry.catalog_sequence : std::nullopt,
          .simulator_id = entry.simulator_id.value_or("unknown"),
          .target_token = entry.target_token.value_or("unknown"),
          .version = entry.version,
          .source_checksum = normalize_optional_sha256_text(entry.source_checksum),
          .integrity_state = is_one_of(entry.integrity_state, integrity_states) ? entry.integrity_state : "unknown",
          .installed_at = entry.installed_at,
          .checked_at = entry.checked_at};
}

Result<InstallationSyncResult> sync_hub_installations(const SyncHubInstallationsRequest& request) {
  if (!is_one_of(request.reason, sync_reasons)) return fail("Installation synchronization reason is invalid.");
  const std::lock_guard lock(account_state_lock());
  const auto session = refresh_hub_account_session();
  if (!session) return outcome_without_session(session.error());
  ignore(upload_download_starts(*session), "starts are reported on a best-effort basis");
  TRY(upload_download_receipts(*session));
  return upload_snapshot(request.reason);
}

}  // namespace hub
