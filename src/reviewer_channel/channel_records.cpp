#include "reviewer_channel/channel_records.hpp"

#include <algorithm>
#include <set>

#include "account/fields.hpp"
#include "base/one_of.hpp"
#include "base/text.hpp"
#include "catalog/signed_members.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

bool is_from_one_to(std::uint64_t number, std::uint64_t greatest) { return number >= 1 && number <= greatest; }

/// Of the control characters, only tabs and line breaks.
bool is_plain_text(std::string text, std::size_t max_size) {
  std::ranges::replace_if(text, [](char c) { return c == '\t' || c == '\n' || c == '\r'; }, ' ');
  return text.size() <= max_size && !has_control_character(text);
}

bool is_compatible_with_its_targets(const HubReviewPresentation& presentation) {
  std::set<std::string_view> targets, simulators;
  for (const auto& target : presentation.targets) {
    if (!is_logical_community_target(target) || !targets.insert(target).second) return false;
    simulators.insert(simulator_of_logical_target(target));
  }
  return std::ranges::is_permutation(presentation.compatibility, simulators);
}

Result<void> check_reviewer_presentation(const HubReviewPresentation& presentation) {
  const auto invalid = fail("Reviewer presentation is invalid.");
  if (!is_plain_text(presentation.summary, 800) || !is_plain_text(presentation.description, 50'000) ||
      !is_plain_text(presentation.author, 1000) || !is_plain_text(presentation.install_notes, 200'000) ||
      (presentation.type && !is_one_of(*presentation.type, {"aircraft", "scenery", "livery", "utility"})) ||
      presentation.screenshots.size() > 50 || !is_compatible_with_its_targets(presentation))
    return invalid;
  std::set<std::string_view> ids;
  for (const auto& picture : presentation.screenshots) {
    TRY(require_canonical_uuid(picture.id, "screenshot identity"));
    if (!ids.insert(picture.id).second || !is_from_one_to(picture.width, 12'000) ||
        !is_from_one_to(picture.height, 12'000) || picture.width * picture.height > 50'000'000 ||
        !is_plain_text(picture.alt_text, 2000) || !is_plain_text(picture.caption, 4000))
      return invalid;
  }
  return {};
}

Result<void> check_reviewer_candidate_package_identity(const HubReviewCandidatePackage& package) {
  TRY(require_canonical_uuid(package.artifact_id, "candidate artifact identity"));
  TRY(require_canonical_uuid(package.manifest_artifact_id, "candidate manifest artifact identity"));
  TRY(validate_sha256_hex(package.sha256, "candidate package SHA-256"));
  TRY(validate_sha256_hex(package.manifest_sha256, "candidate manifest SHA-256"));
  if (!is_from_one_to(package.byte_size, greatest_signed_number) ||
      !is_from_one_to(package.manifest_byte_size, max_candidate_manifest_size) ||
      !is_one_of(package.profile, {"tvpkg-1", "tvpkg-2", "install-recipe-1", "install-recipe-2"}))
    return fail("Reviewer candidate package identity is invalid.");
  return {};
}

Result<void> check_reviewer_predecessor(const HubReviewCandidatePredecessor& predecessor,
                                        std::string_view candidate_version_id) {
  TRY(require_canonical_uuid(predecessor.version_id, "predecessor version identity"));
  TRY(require_canonical_uuid(predecessor.publication_id, "predecessor publication identity"));
  TRY(require_canonical_uuid(predecessor.artifact_id, "predecessor artifact identity"));
  TRY(validate_sha256_hex(predecessor.sha256, "predecessor SHA-256"));
  TRY(validate_bounded_text_field(predecessor.version, "predecessor version", 80));
  if (predecessor.version_id == candidate_version_id || !is_from_one_to(predecessor.byte_size, greatest_signed_number))
    return fail("Reviewer predecessor identity is invalid.");
  return {};
}

}  // namespace

Result<void> check_reviewer_candidate(const HubReviewCandidate& candidate) {
  TRY(require_canonical_uuid(candidate.candidate_id, "candidate identity"));
  TRY(require_canonical_uuid(candidate.submission_id, "submission identity"));
  TRY(require_canonical_uuid(candidate.revision_id, "revision identity"));
  TRY(require_canonical_uuid(candidate.addon.id, "add-on identity"));
  TRY(require_canonical_uuid(candidate.addon.version_id, "add-on version identity"));
  TRY(validate_bounded_text_field(candidate.addon.title, "add-on title", 240));
  TRY(validate_bounded_text_field(candidate.addon.version, "add-on version", 80));
  TRY(check_reviewer_candidate_package_identity(candidate.package));
  if (candidate.presentation) TRY(check_reviewer_presentation(*candidate.presentation));
  if (candidate.predecessor) TRY(check_reviewer_predecessor(*candidate.predecessor, candidate.addon.version_id));
  TRY(check_timestamp_not_future(candidate.built_at, "candidate build date"));
  if (!is_one_of(candidate.test_status, {"passed", "failed", "blocked", "not-tested"}))
    return fail("Reviewer candidate test status is invalid.");
  return {};
}

}  // namespace hub
