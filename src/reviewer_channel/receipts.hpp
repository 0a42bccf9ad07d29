#pragma once
// Signs a test's receipt with the device key and submits it. The caller keeps it unsigned, and may send it again after
// any failure: the service seals it once.

#include "reviewer_channel/channel_records.hpp"

namespace hub {

/// The code of the failure after which the receipt will never be accepted.
inline constexpr std::string_view reviewer_receipt_expired = "REVIEW_RECEIPT_EXPIRED";

struct HubReviewerReceiptAck {
  std::string status, candidate_id, receipt_sha256, receipt_artifact_id, receipt_artifact_sha256, native_run_id;
  bool approval_eligible = false;  // false when a more recent test supersedes this one
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(HubReviewerReceiptAck, (),
                      (status, candidate_id, receipt_sha256, receipt_artifact_id, receipt_artifact_sha256,
                       native_run_id, approval_eligible))

Result<HubReviewerReceiptAck> submit_native_reviewer_receipt(std::string_view candidate_id, const Json& receipt);

}  // namespace hub
