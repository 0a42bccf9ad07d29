#include "reviewer_channel/channel.hpp"

#include "account/fields.hpp"
#include "account/session.hpp"
#include "base/digest.hpp"
#include "base/limits.hpp"
#include "base/one_of.hpp"

namespace hub {

struct ReviewerCandidatesWire {
  std::string schema_version;
  std::vector<HubReviewCandidate> candidates;
  static constexpr RecordRules rules = channel_rules;
};
BOOST_DESCRIBE_STRUCT(ReviewerCandidatesWire, (), (schema_version, candidates))

namespace {

constexpr std::size_t max_list_response = 32 * limits::mib, max_candidates = 100;
constexpr std::size_t max_image_response = 6 * limits::mib, max_image = 4 * limits::mib;

constexpr ExchangeTexts list_texts{.unanswered = "Le canal de test est temporairement indisponible",
                                   .refused = "reviewer channel",
                                   .invalid = "Reviewer channel response is invalid: "};
constexpr ExchangeTexts image_texts{.unanswered = "L’image est temporairement indisponible.",
                                    .expires = false,
                                    .refused = "L’image privée est indisponible ou l’accès a été retiré.",
                                    .invalid = "La réponse de l’image est invalide."};

Result<ReviewerCandidatesResult> answer_without_session(const SessionFailure& failure) {
  if (failure.cause == SessionFailure::metadata_unreadable) return std::unexpected<Failure>(failure);
  if (failure.cause == SessionFailure::not_paired) return ReviewerCandidatesResult{"disconnected", reviewer_not_paired};
  if (failure.has_no_tokens()) return ReviewerCandidatesResult{"disconnected", reviewer_session_lost};
  return ReviewerCandidatesResult{is_authorization_expired(failure) ? "disconnected" : "offline",
                                  localize_account_error(failure)};
}

Result<std::vector<HubReviewCandidate>> read_candidates(HttpResponse& response) {
  TRY(auto list, read_account_record<ReviewerCandidatesWire>(response, list_texts, max_list_response));
  if (!is_one_of(list.schema_version, {"hub-reviewer-channel-1", "hub-reviewer-channel-2"}) ||
      list.candidates.size() > max_candidates)
    return fail("Reviewer channel response has an unsupported contract.");
  for (const auto& candidate : list.candidates) TRY(check_reviewer_candidate(candidate));
  return std::move(list.candidates);
}

/// The bytes begin as the declared type does; they are not decoded any further.
bool is_review_image_data_url(std::string_view url) {
  const auto comma = url.find(',');
  const auto bytes = comma == url.npos ? std::nullopt : decode_base64(url.substr(comma + 1));
  if (!bytes || bytes->size() > max_image) return false;
  const auto type = url.substr(0, comma);
  if (type == "data:image/jpeg;base64") return bytes->starts_with("\xFF\xD8\xFF");
  if (type == "data:image/png;base64") return bytes->starts_with("\x89PNG\r\n\x1A\n");
  return type == "data:image/webp;base64" && bytes->size() >= 12 && bytes->starts_with("RIFF") &&
         bytes->substr(8, 4) == "WEBP";
}

}  // namespace

Result<ReviewerCandidatesResult> get_hub_reviewer_candidates() {
  const auto session = refresh_hub_account_session();
  if (!session) return answer_without_session(session.error());
  TRY(auto url, account_endpoint_url(session->metadata, "reviewer-candidates"));
  url.query = "presentation=1";
  auto response = send_account_request(*session, {.url = url}, list_texts);
  if (!response) return ReviewerCandidatesResult{"offline", response.error().message};
  if (is_one_of(response->status(), {401, 403}) && is_web_page(*response))
    return ReviewerCandidatesResult{"offline", fmt::format("{}.", list_texts.unanswered)};
  if (response->status() == 401) return ReviewerCandidatesResult{"disconnected", reviewer_session_lost};
  if (response->status() == 403)
    return ReviewerCandidatesResult{"forbidden",
                                    "Le canal de validation est réservé aux administrateurs Talvena autorisés."};
  TRY(auto candidates, read_candidates(*response));
  TRY(ensure_account_unchanged(session->metadata));
  auto message = candidates.empty() ? "Aucun candidat prive n'attend de test."
                                    : fmt::format("{} candidat(s) prive(s) disponible(s).", candidates.size());
  return ReviewerCandidatesResult{"available", std::move(message), std::move(candidates)};
}

Result<HubReviewImage> get_hub_reviewer_candidate_image(const std::string& candidate_id,
                                                        const std::string& screenshot_id) {
  TRY(require_canonical_uuid(candidate_id, "candidate identity"));
  TRY(require_canonical_uuid(screenshot_id, "screenshot identity"));
  TRY(const auto session, refresh_hub_account_session());
  TRY(const auto url, account_endpoint_url(session.metadata, fmt::format("reviewer-candidates/{}/images/{}",
                                                                         candidate_id, screenshot_id)));
  TRY(auto image, request_account_record<HubReviewImage>(session, {.url = url}, image_texts, max_image_response));
  if (!is_review_image_data_url(image.data_url)) return fail("{}", image_texts.invalid);
  TRY(ensure_account_unchanged(session.metadata));
  return image;
}

}  // namespace hub
