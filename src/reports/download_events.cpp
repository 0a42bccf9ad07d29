#include "reports/download_events.hpp"

#include "account/fields.hpp"
#include "base/digest.hpp"
#include "base/text.hpp"
#include "base/uuid.hpp"
#include "reports/event_upload.hpp"

namespace hub {
namespace {

constexpr std::uint64_t max_byte_size = std::uint64_t{5} << 40;

/// 2026-01-15T10:00:00Z
std::string event_time() { return now_rfc3339().substr(0, 19) + 'Z'; }

/// The fields that both kinds of event have; nothing for an install that does not come from the catalogue. The start
/// and the receipt of one transfer share their id.
Result<std::optional<DownloadEvent>> build_download_identity(std::string_view operation_id, std::string_view addon_id,
                                                             const SignedInstallAuthorization& authorization,
                                                             std::string_view sha256, std::uint64_t byte_size,
                                                             bool cache_hit) {
  const auto &publication_id = authorization.publication_id, &version_id = authorization.addon_version_id;
  if (!authorization.catalog_sequence || !authorization.catalog_id || !publication_id || !version_id)
    return std::nullopt;
  if (operation_id.empty() || operation_id.size() > 512 || has_control_character(operation_id) ||
      !parse_uuid(addon_id) || !parse_uuid(*version_id) || !parse_uuid(*publication_id) || !is_sha256_hex(sha256) ||
      byte_size == 0 || byte_size > max_byte_size || byte_size != authorization.package_byte_size)
    return fail("Verified download history identity is invalid.");
  const auto operation_key = hash_download_identity_text({"talvena-hub-download-operation-1", operation_id});
  return DownloadEvent{
      .event_id = hash_download_identity_text(
          {"talvena-hub-download-event-1", operation_key, *publication_id, sha256, cache_hit ? "cache" : "transfer"}),
      .operation_key = operation_key,
      .addon_id = std::string(addon_id),
      .addon_version_id = *version_id,
      .publication_id = *publication_id,
      .package_sha256 = std::string(sha256),
      .byte_size = byte_size};
}

Result<void> record_event(const HubAccountMetadata& account, EventKind kind, const DownloadEvent& event) {
  TRY(store_download_event(account, kind, event));
  start_download_history_upload(account, kind);
  return {};
}

}  // namespace

Result<std::optional<HubAccountMetadata>> resolve_download_history_account() {
  TRY(auto account, read_hub_account_metadata());
  if (!account) return std::nullopt;
  TRY(const bool kept, site_keeps_download_history(*account));
  if (!kept || !account->user || account->user->id == 0) return std::nullopt;
  TRY(validate_device_identity(account->device_id));
  return account;
}

Result<std::optional<DownloadStartRecorder>> derive_download_identity(const std::optional<HubAccountMetadata>& account,
                                                                      std::string_view operation_id,
                                                                      std::string_view addon_id,
                                                                      const SignedInstallAuthorization& authorization,
                                                                      std::string_view sha256) {
  if (!account || !authorization.package_byte_size) return std::nullopt;
  TRY(auto start,
      build_download_identity(operation_id, addon_id, authorization, sha256, *authorization.package_byte_size,
                              /*cache_hit=*/false));
  if (!start) return std::nullopt;
  return DownloadStartRecorder{*account, *std::move(start)};
}

bool record_download_start(DownloadStartRecorder& recorder) {
  if (recorder.recorded) return true;
  if (!recorder.start.started_at) recorder.start.started_at = event_time();
  recorder.recorded = record_event(recorder.account, EventKind::start, recorder.start).has_value();
  return recorder.recorded;
}

Result<void> record_download_receipt(const std::optional<HubAccountMetadata>& account, std::string_view operation_id,
                                     std::string_view addon_id, const SignedInstallAuthorization& authorization,
                                     std::string_view sha256, std::uint64_t byte_size, bool cache_hit) {
  if (!account) return {};
  TRY(auto receipt, build_download_identity(operation_id, addon_id, authorization, sha256, byte_size, cache_hit));
  if (!receipt) return {};
  receipt->cache_hit = cache_hit;
  receipt->completed_at = event_time();
  auto recorded = record_event(*account, EventKind::receipt, *receipt);
  // The session has ended since: the install goes on as a guest's.
  if (!recorded && is_authorization_expired(recorded.error()) && ensure_account_unchanged(std::nullopt)) return {};
  return recorded;
}

}  // namespace hub
