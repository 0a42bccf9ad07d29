#pragma once
// What the service says of a candidate, and the rules that it must meet before it is shown or tested. Every text is
// kept exactly as received.

#include "base/record.hpp"

namespace hub {

inline constexpr RecordRules channel_rules{.closed = true, .array_form = true};

struct HubReviewCandidateAddon {
  std::string id, version_id, title, version;
  bool operator==(const HubReviewCandidateAddon&) const = default;
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(HubReviewCandidateAddon, (), (id, version_id, title, version))

struct HubReviewCandidatePackage {
  std::string artifact_id, sha256;
  std::uint64_t byte_size = 0;
  std::string profile, manifest_artifact_id, manifest_sha256;
  std::uint64_t manifest_byte_size = 0;
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(HubReviewCandidatePackage, (),
                      (artifact_id, sha256, byte_size, profile, manifest_artifact_id, manifest_sha256,
                       manifest_byte_size))

/// The published version that a candidate updates.
struct HubReviewCandidatePredecessor {
  std::string version_id, version, publication_id, artifact_id, sha256;
  std::uint64_t byte_size = 0;
  bool operator==(const HubReviewCandidatePredecessor&) const = default;
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(HubReviewCandidatePredecessor, (),
                      (version_id, version, publication_id, artifact_id, sha256, byte_size))

struct HubReviewScreenshot {
  std::string id, alt_text, caption;
  bool is_primary = false;
  std::uint64_t width = 0, height = 0;
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(HubReviewScreenshot, (), (id, alt_text, caption, is_primary, width, height))

struct HubReviewPresentation {
  std::string summary, description, author;
  std::optional<std::string> type;
  std::vector<std::string> compatibility, targets;
  std::string install_notes;
  std::vector<HubReviewScreenshot> screenshots;
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(HubReviewPresentation, (),
                      (summary, description, author, type, compatibility, targets, install_notes, screenshots))

struct HubReviewCandidate {
  std::string candidate_id, submission_id, revision_id;
  HubReviewCandidateAddon addon;
  HubReviewCandidatePackage package;
  std::optional<HubReviewCandidatePredecessor> predecessor;
  std::string built_at, test_status;
  std::optional<HubReviewPresentation> presentation;
  static constexpr RecordRules rules{.closed = true, .array_form = true, .left_out = {"presentation"}};
};
BOOST_DESCRIBE_STRUCT(HubReviewCandidate, (),
                      (candidate_id, submission_id, revision_id, addon, package, predecessor, built_at, test_status,
                       presentation))

/// Afterwards every id is a canonical UUID, every digest lower-case hexadecimal, and the profile one of the four.
Result<void> check_reviewer_candidate(const HubReviewCandidate& candidate);

/// This device's permission to fetch one candidate for one test run, with the binding that its receipt repeats.
struct HubReviewerDownloadTicket {
  std::string schema_version, candidate_id, submission_id, revision_id;
  HubReviewCandidateAddon addon;
  std::string artifact_id, sha256;
  std::uint64_t byte_size = 0;
  std::string profile, manifest_artifact_id, manifest_sha256;
  std::uint64_t manifest_byte_size = 0;
  std::string review_ticket_id, receipt_nonce, receipt_expires_at, native_run_id;
  std::optional<HubReviewCandidatePredecessor> predecessor;
  std::string download_url;  // a credential, like the nonce: never in a message or a log
  std::string expires_at;
  bool operator==(const HubReviewerDownloadTicket&) const = default;
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(HubReviewerDownloadTicket, (),
                      (schema_version, candidate_id, submission_id, revision_id, addon, artifact_id, sha256, byte_size,
                       profile, manifest_artifact_id, manifest_sha256, manifest_byte_size, review_ticket_id,
                       receipt_nonce, receipt_expires_at, native_run_id, predecessor, download_url, expires_at))

inline constexpr std::uint64_t max_candidate_manifest_size = 16 << 20;

inline constexpr char reviewer_not_paired[] = "Reliez ce Hub à votre compte Talvena.";
inline constexpr char reviewer_session_lost[] = "La session Talvena doit être reconnectée.";

}  // namespace hub
