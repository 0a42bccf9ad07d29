#include "reviewer_channel/receipts.hpp"

#include "account/device_identity.hpp"
#include "account/fields.hpp"
#include "account/session.hpp"
#include "base/one_of.hpp"

namespace hub {
namespace {

constexpr ExchangeTexts receipt_texts{.unanswered = "Unable to submit the native reviewer receipt",
                                      .refused = "reviewer receipt",
                                      .invalid = "Reviewer receipt acknowledgement is invalid: "};

Result<Json> sign_receipt(const Json& receipt, const HubAccountMetadata& account) {
  TRY(const auto device, get_reviewer_device_public_key());
  if (!receipt.if_object()) return fail("Native reviewer receipt must be a JSON object.");
  if (receipt.find("nativeSignature")) return fail("Native reviewer receipt is already signed.");
  auto members = *receipt.if_object();
  members.insert(members.end(), {{"deviceId", account.device_id},
                                 {"deviceKeyId", device.key_id},
                                 {"nativeSignatureAlgorithm", device.signature_algorithm}});
  TRY(auto signature, sign_with_reviewer_device_key(sorted_by_key(members)));
  members.push_back({"nativeSignature", std::move(signature)});
  return sorted_by_key(std::move(members));
}

Result<HubReviewerReceiptAck> read_acknowledgement(HttpResponse& response) {
  if (is_one_of(response.status(), {401, 403}) && is_web_page(response))
    return fail("Talvena reviewer receipt returned a web page.");
  if (response.status() == 401) return fail("{}", reviewer_session_lost);
  if (response.status() == 403) return fail("Ce compte ne dispose pas du rôle de test Creator.");
  if (response.status() == 410) {
    TRY(auto body, read_account_json_body(response));
    const auto refusal = unwrap_jsonapi_data(std::move(body));
    if (const auto* code = refusal.find<std::string>("code"); code && *code == reviewer_receipt_expired)
      return refuse(reviewer_receipt_expired, "The reviewer authorization has expired.");
  }
  TRY(auto answer, read_account_record<HubReviewerReceiptAck>(response, receipt_texts));
  TRY(require_canonical_uuid(answer.candidate_id, "acknowledged candidate identity"));
  TRY(require_canonical_uuid(answer.receipt_artifact_id, "reviewer receipt artifact identity"));
  TRY(validate_sha256_hex(answer.receipt_sha256, "reviewer receipt SHA-256"));
  TRY(validate_sha256_hex(answer.receipt_artifact_sha256, "reviewer receipt artifact SHA-256"));
  TRY(require_canonical_uuid(answer.native_run_id, "acknowledged native run identity"));
  return answer;
}

}  // namespace

Result<HubReviewerReceiptAck> submit_native_reviewer_receipt(std::string_view candidate_id, const Json& receipt) {
  TRY(require_canonical_uuid(candidate_id, "candidate identity"));
  auto refreshed = refresh_hub_account_session();
  if (!refreshed && refreshed.error().cause == SessionFailure::not_paired) return fail("{}", reviewer_not_paired);
  TRY(const auto session, std::move(refreshed));
  TRY(const auto body, sign_receipt(receipt, session.metadata));
  TRY(const auto url,
      account_endpoint_url(session.metadata, fmt::format("reviewer-candidates/{}/receipt", candidate_id)));
  TRY(auto response,
      send_account_request(session, {.method = "POST", .url = url, .body = write_record(body)}, receipt_texts));
  TRY(auto answer, read_acknowledgement(response));
  const auto* const run_id = receipt.find<std::string>("nativeRunId");
  if (!run_id) return fail("Native reviewer receipt has no run identity.");
  if (answer.status != "recorded" || answer.candidate_id != candidate_id || answer.native_run_id != *run_id)
    return fail("Talvena did not seal the exact reviewer receipt.");
  return answer;
}

}  // namespace hub
