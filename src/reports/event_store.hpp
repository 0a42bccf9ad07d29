#pragma once
// The download history on disk: one small file for each event, whose name carries its state.
//
//   <account folder>/DownloadStarts|DownloadReceipts/<scope>/<eventId>.pending|ack|rejected.json
//
// An event is written as pending and renamed once the service has answered. The oldest filed ones are deleted when
// the folder is full. Each function holds the history lock while it runs, which is taken before the account's locks and
// never across a request.

#include "account/account_file.hpp"

namespace hub {

/// A start says that a transfer began, a receipt that an install has its archive.
enum class EventKind { start, receipt };

struct DownloadEvent {
  std::string event_id, operation_key, addon_id, addon_version_id, publication_id, package_sha256;
  std::uint64_t byte_size = 0;
  std::optional<std::string> started_at;  // a start has this one,
  std::optional<bool> cache_hit;          // a receipt these two
  std::optional<std::string> completed_at;

  bool operator==(const DownloadEvent&) const = default;
  static constexpr RecordRules rules{.closed = true, .left_out = {"started_at", "cache_hit", "completed_at"}};
};
BOOST_DESCRIBE_STRUCT(DownloadEvent, (),
                      (event_id, operation_key, addon_id, addon_version_id, publication_id, package_sha256, byte_size,
                       started_at, cache_hit, completed_at))

/// The SHA-256 of the texts, joined by NUL bytes.
std::string hash_download_identity_text(std::initializer_list<std::string_view> texts);

/// Names the history of one account on one device.
std::string derive_download_history_scope(const HubAccountMetadata& account);

/// Durably, as pending. Succeeds without writing when the same event is there in any state, whatever its time.
Result<void> store_download_event(const HubAccountMetadata& account, EventKind kind, const DownloadEvent& event);

/// The first 100 by their ids.
Result<std::vector<DownloadEvent>> list_pending_download_events(const HubAccountMetadata& account, EventKind kind);

/// Files each sent event as acknowledged when its id is in `accepted`, else as rejected. Overlapping uploads may file
/// the same event twice.
Result<void> file_download_events(const HubAccountMetadata& account, EventKind kind,
                                  const std::vector<DownloadEvent>& sent, const std::vector<std::string>& accepted);

}  // namespace hub
