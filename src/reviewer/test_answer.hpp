#pragma once
// What the reviewer's commands answer.

#include "base/record.hpp"

namespace hub {

inline constexpr char installed_for_test[] = "installed-for-test";
inline constexpr char receipt_waits[] = "receipt-pending";    // the service has not accepted the receipt
inline constexpr char recovery_waits[] = "recovery-pending";  // Community is not yet as before the interrupted test

struct ReviewerTestResult {
  std::string candidate_id;
  std::string status;  // the first two, or uninstalled, passed, recorded-superseded, abandoned, not-active
  std::string message;
  std::vector<std::string> lifecycle_checks;
  std::optional<std::string> receipt_sha256;
  std::optional<std::string> failure;  // that has ended the test
  static constexpr RecordRules rules{.left_out = {"failure"}};
};
BOOST_DESCRIBE_STRUCT(ReviewerTestResult, (),
                      (candidate_id, status, message, lifecycle_checks, receipt_sha256, failure))

struct ReviewerResumeState {
  std::string candidate_id;
  std::string target_simulator_id;
  std::string status = installed_for_test;  // or one of the other two
  std::string message;
  std::vector<std::string> lifecycle_checks;
  bool repair_needed = false;
};
BOOST_DESCRIBE_STRUCT(ReviewerResumeState, (),
                      (candidate_id, target_simulator_id, status, message, lifecycle_checks, repair_needed))

}  // namespace hub
