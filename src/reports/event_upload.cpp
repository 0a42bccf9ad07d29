#include "reports/event_upload.hpp"

#include <algorithm>

#include "platform/jobs.hpp"

namespace hub {

struct Acknowledgement {
  std::string schema_version;
  std::vector<std::string> accepted, rejected;
  std::string accepted_at;
  static constexpr RecordRules rules{.closed = true};
};
BOOST_DESCRIBE_STRUCT(Acknowledgement, (), (schema_version, accepted, rejected, accepted_at))

namespace {

struct Upload {
  EventKind kind;
  std::string_view endpoint, schema, member;
};
constexpr Upload starts{EventKind::start, "/download-starts", "hub-download-start-1", "starts"};
constexpr Upload receipts{EventKind::receipt, "/download-receipts", "hub-download-receipt-1", "receipts"};

/// Whether it names each sent event exactly once, and no other.
bool is_consistent(const Acknowledgement& answer, const Upload& upload, const std::vector<DownloadEvent>& sent) {
  auto ids = answer.accepted;
  ids.insert(ids.end(), answer.rejected.begin(), answer.rejected.end());
  return answer.schema_version == upload.schema && !answer.accepted_at.empty() &&
         std::ranges::is_permutation(ids, sent, {}, {}, &DownloadEvent::event_id);
}

Result<Acknowledgement> send_events(const Upload& upload, const std::vector<DownloadEvent>& events,
                                    const AccountSession& session) {
  constexpr ExchangeTexts texts{.unanswered = "Download history synchronization unavailable",
                                .refused = "download history",
                                .invalid = "Talvena download history acknowledgement is invalid."};
  TRY(const auto url, device_endpoint_url(session.metadata, upload.endpoint));
  TRY(const auto listed, parse_json(write_record(events)));
  const auto body = sorted_by_key(Json::Object{{"schemaVersion", upload.schema}, {std::string(upload.member), listed}});
  return request_account_record<Acknowledgement>(session, {.method = "POST", .url = url, .body = write_record(body)},
                                                 texts);
}

Result<void> upload_events(const Upload& upload, const AccountSession& session) {
  const auto& account = session.metadata;
  TRY(const bool kept, site_keeps_download_history(account));
  if (!kept) return {};
  TRY(const auto events, list_pending_download_events(account, upload.kind));
  if (events.empty()) return {};
  TRY(ensure_account_unchanged(account));
  TRY(const auto answer, send_events(upload, events, session));
  TRY(ensure_account_unchanged(account));
  if (!is_consistent(answer, upload, events))
    return fail("Talvena returned an inconsistent download history acknowledgement.");
  return file_download_events(account, upload.kind, events, answer.accepted);
}

Result<void> sync_download_history_once(const std::string& scope, EventKind kind) {
  TRY(const auto context, resolve_download_account_context());
  if (!context.session || derive_download_history_scope(context.session->metadata) != scope) return {};
  return upload_events(kind == EventKind::start ? starts : receipts, *context.session);
}

}  // namespace

Result<bool> site_keeps_download_history(const HubAccountMetadata& account) {
  TRY(const auto origin, parse_approved_account_origin(account.base_url, "Download history origin"));
  return is_production_web_host(origin);
}

Result<void> upload_download_starts(const AccountSession& session) { return upload_events(starts, session); }
Result<void> upload_download_receipts(const AccountSession& session) { return upload_events(receipts, session); }

void start_download_history_upload(const HubAccountMetadata& account, EventKind kind) {
  constexpr std::string_view why = "the event stays pending for the next upload";
  ignore(start_background_job([scope = derive_download_history_scope(account), kind, why] {
           ignore(sync_download_history_once(scope, kind), why);
         }),
         why);
}

}  // namespace hub
