#pragma once
// The candidates that wait for a reviewer, and their pictures. Nothing is cached or retried, and an answer is dropped
// when the PC was paired anew meanwhile.

#include "reviewer_channel/channel_records.hpp"

namespace hub {

struct ReviewerCandidatesResult {
  std::string status;  // available, forbidden, disconnected or offline
  std::string message;
  std::vector<HubReviewCandidate> candidates;
};
BOOST_DESCRIBE_STRUCT(ReviewerCandidatesResult, (), (status, message, candidates))

/// One invalid candidate fails the whole list.
Result<ReviewerCandidatesResult> get_hub_reviewer_candidates();

struct HubReviewImage {
  std::string data_url;  // of a JPEG, PNG or WebP file of 4 MiB at most
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(HubReviewImage, (), (data_url))

Result<HubReviewImage> get_hub_reviewer_candidate_image(const std::string& candidate_id,
                                                        const std::string& screenshot_id);

}  // namespace hub
