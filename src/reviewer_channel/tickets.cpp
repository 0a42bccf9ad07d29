#include "reviewer_channel/tickets.hpp"

#include "account/device_identity.hpp"
#include "account/fields.hpp"
#include "account/session.hpp"
#include "base/one_of.hpp"
#include "base/settings.hpp"
#include "base/text.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

constexpr std::string_view default_code = "REVIEW_TICKET_UNAVAILABLE";
constexpr std::string_view terminal_codes[]{"ACCOUNT_DISCONNECTED",
                                            "CANDIDATE_WITHDRAWN",
                                            "DEVICE_NOT_FOUND",
                                            "DEVICE_SCOPE_MISMATCH",
                                            "INVALID_DEVICE_TOKEN",
                                            "REVIEW_CANDIDATE_CHANGED",
                                            "REVIEW_CANDIDATE_INVALID",
                                            "REVIEW_CANDIDATE_NOT_FOUND",
                                            "REVIEW_DEVICE_KEY_MISMATCH",
                                            "REVIEW_NATIVE_RUN_ALREADY_USED",
                                            "REVIEW_PREDECESSOR_UNAVAILABLE",
                                            "REVIEW_TICKET_EXPIRED"};

bool is_terminal_reviewer_ticket_error(int status, std::string_view code) {
  return is_one_of(status, {401, 403, 404, 410}) || is_one_of(code, terminal_codes);
}

Result<AccountSession> open_session(std::stop_token cancelled) {
  auto session = refresh_hub_account_session(cancelled);
  if (session) return *std::move(session);
  const auto& failure = session.error();
  if (failure.cause == SessionFailure::metadata_unreadable) return std::unexpected<Failure>(failure);
  if (failure.cause == SessionFailure::not_paired) return refuse("ACCOUNT_DISCONNECTED", reviewer_not_paired);
  // A locked keyring is no lost authorisation: the test goes on once it is unlocked.
  if (failure.cause == SessionFailure::store_unreachable) return fail("{}", reviewer_session_lost);
  if (failure.cause == SessionFailure::session_lost || is_authorization_expired(failure))
    return refuse("ACCOUNT_DISCONNECTED", reviewer_session_lost);
  return fail("{}", localize_account_error(failure));
}

std::unexpected<Failure> describe_refusal(int status, Result<Json> body) {
  // Proxies and firewalls answer 401 and 403, too, but not in JSON.
  if (!body && is_one_of(status, {404, 410}))
    return refuse(default_code, "The reviewer ticket is no longer available.");
  if (!body) return std::unexpected(std::move(body).error());
  const auto document = unwrap_jsonapi_data(*std::move(body));
  const auto text_or = [&](std::string_view key, std::string_view fallback) {
    const auto* const text = document.find<std::string>(key);
    return text && !text->empty() ? *text : fallback;
  };
  const auto code = text_or("code", default_code);
  if (is_terminal_reviewer_ticket_error(status, code))
    return refuse(code, text_or("detail", "The reviewer ticket is unavailable."));
  return fail("Talvena reviewer ticket returned HTTP {} ({}).", status, code);
}

Result<void> check_reviewer_download_ticket(const HubReviewerDownloadTicket& ticket, std::string_view candidate_id) {
  if (ticket.schema_version != "hub-reviewer-download-ticket-2" || ticket.candidate_id != candidate_id)
    return fail("Reviewer ticket does not match the requested candidate.");
  TRY(check_reviewer_candidate(
      {.candidate_id = ticket.candidate_id,
       .submission_id = ticket.submission_id,
       .revision_id = ticket.revision_id,
       .addon = ticket.addon,
       .package = {ticket.artifact_id, ticket.sha256, ticket.byte_size, ticket.profile, ticket.manifest_artifact_id,
                   ticket.manifest_sha256, ticket.manifest_byte_size},
       .predecessor = ticket.predecessor,
       .built_at = now_rfc3339(),
       .test_status = "not-tested"}));
  TRY(check_private_candidate_url(ticket.download_url));
  TRY(check_timestamp_window(ticket.expires_at, "reviewer ticket expiry", 300s));
  TRY(require_canonical_uuid(ticket.review_ticket_id, "reviewer receipt ticket identity"));
  if (ticket.receipt_nonce.size() != 43 || !is_ascii_identifier(ticket.receipt_nonce, "-_", 43))
    return fail("Reviewer receipt nonce is invalid.");
  TRY(check_timestamp_window(ticket.receipt_expires_at, "reviewer receipt ticket expiry", 13h));
  return {};
}

}  // namespace

Result<HubReviewerDownloadTicket> request_reviewer_download_ticket(std::string_view candidate_id,
                                                                   std::string_view native_run_id,
                                                                   std::stop_token cancelled) {
  constexpr ExchangeTexts texts{.unanswered = "Unable to request the reviewer ticket",
                                .invalid = "Reviewer ticket response is invalid: "};
  TRY(require_canonical_uuid(candidate_id, "candidate identity"));
  TRY(require_canonical_uuid(native_run_id, "native reviewer run identity"));
  TRY(const auto device, get_reviewer_device_public_key());
  TRY(const auto session, open_session(cancelled));
  TRY(const auto url,
      account_endpoint_url(session.metadata, fmt::format("reviewer-candidates/{}/download-ticket", candidate_id)));
  const Json body = Json::Object{{"schemaVersion", "hub-reviewer-ticket-request-2"},
                                 {"nativeRunId", native_run_id},
                                 {"deviceKeyId", device.key_id}};
  TRY(auto response,
      send_account_request(session, {.method = "POST", .url = url, .body = write_record(body), .cancelled = cancelled},
                           texts));
  if (!is_success(response)) return describe_refusal(response.status(), read_account_json_body(response));
  TRY(auto ticket, read_account_record<HubReviewerDownloadTicket>(response, texts));
  TRY(check_reviewer_download_ticket(ticket, candidate_id));
  if (ticket.native_run_id != native_run_id) return fail("Reviewer ticket belongs to another native run.");
  return ticket;
}

Result<Url> renew_reviewer_download_ticket(const HubReviewerDownloadTicket& initial, std::stop_token cancelled) {
  TRY(auto renewed, request_reviewer_download_ticket(initial.candidate_id, initial.native_run_id, cancelled));
  const auto url = std::exchange(renewed.download_url, initial.download_url);
  renewed.expires_at = initial.expires_at;
  if (renewed != initial)
    return fail("Renewed reviewer ticket does not match the initial candidate and receipt binding.");
  return check_private_candidate_url(url);
}

Result<Url> check_private_candidate_url(std::string_view text) {
  auto url = parse_url(text);
  if (!url) return fail("Private candidate URL is invalid.");
  if (url->scheme != "https" || !url->user.empty() || !url->password.empty() || url->host != settings::reviews_host ||
      url->query.value_or("").empty() || url->fragment)
    return fail("Private candidate URL is outside the reviewer channel.");
  return *std::move(url);
}

}  // namespace hub
