#pragma once
// The commands of this layer, and what the page sends to test a candidate before it is published.

#include "base/command.hpp"

namespace hub {

struct TestReviewerCandidateRequest {
  std::string candidate_id;
  std::string operation_id;
  std::string phase;
  std::string target_simulator_id;
  std::string target_token;
  bool human_simulator_test_confirmed = false;
  static constexpr RecordRules rules = {
      .closed = true, .array_form = true, .may_be_missing = {"human_simulator_test_confirmed"}};
};
BOOST_DESCRIBE_STRUCT(TestReviewerCandidateRequest, (),
                      (candidate_id, operation_id, phase, target_simulator_id, target_token,
                       human_simulator_test_confirmed))

struct AbandonReviewerCandidateRequest {
  std::string candidate_id;
  bool discards_receipt = false;  // else a test whose receipt waits is refused
  static constexpr RecordRules rules = {.closed = true, .array_form = true, .may_be_missing = {"discards_receipt"}};
};
BOOST_DESCRIBE_STRUCT(AbandonReviewerCandidateRequest, (), (candidate_id, discards_receipt))

struct GetReviewerCandidateResumeStateRequest {
  std::string candidate_id;
  std::string artifact_id;
  std::string package_sha256;
  std::string manifest_sha256;
  std::string addon_id;
  std::string addon_version_id;
  std::string version;
  std::optional<std::string> predecessor_version_id;
  std::optional<std::string> predecessor_sha256;
  std::string target_simulator_id;
  std::string target_token;
  static constexpr RecordRules rules = closed_request_rules;
};
BOOST_DESCRIBE_STRUCT(GetReviewerCandidateResumeStateRequest, (),
                      (candidate_id, artifact_id, package_sha256, manifest_sha256, addon_id, addon_version_id, version,
                       predecessor_version_id, predecessor_sha256, target_simulator_id, target_token))

std::vector<Command> reviewer_commands();

}  // namespace hub
