// The private channel against a service that misbehaves: lists, pictures, tickets, downloads and acknowledgements.

#include <gmock/gmock.h>

#include <future>

#include <fmt/ranges.h>

#include "base/uuid.hpp"
#include "reviewer/commands.hpp"
#include "reviewer_channel/channel.hpp"
#include "reviewer_channel/receipts.hpp"
#include "reviewer_channel/tickets.hpp"
#include "simulators/community_targets.hpp"
#include "support/catalog_install.hpp"
#include "support/paired_account.hpp"

namespace hub {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;
using testing::StartsWith;

const std::string other_id = "30000000-0000-4000-8000-00000000000a", upper_id = "30000000-0000-4000-8000-00000000000A";
constexpr auto outside_channel = "Private candidate URL is outside the reviewer channel.";

std::string in_seconds(int count) { return format_rfc3339(now() + std::chrono::seconds(count)); }
std::string body_of(const auto& record) { return R"("body":)" + write_record(record); }

/// A change to a sound document, and the failure that it causes; none when the document is still sound.
template <class T>
struct Spoiled {
  std::function<void(T&)> change;
  std::string failure;
};
/// The members of a switch, and the beginning of the outcome.
using Answers = std::initializer_list<std::pair<std::string, std::string>>;

class ReviewerChannel : public AccountTest {
 protected:
  ReviewerChannel() { pair_with_service(); }

  static void answer_once(const std::string& path, std::string_view members) {
    change_answers(path, fmt::format(R"("times":1,{})", members));
  }
  /// With the code of a terminal one.
  std::string ticket_failure() const {
    const auto answer = request_reviewer_download_ticket(id, run_id);
    if (answer) return "";
    const auto& [message, code] = std::pair(answer.error().message, answer.error().code);
    return code.empty() ? message : code + ':' + message;
  }
  HubReviewerDownloadTicket ticket() const { return request_reviewer_download_ticket(id, run_id).value(); }

  const std::string id = offer_candidate("test-" + format_uuid(random_uuid()).substr(0, 8), "1.0.0");
  const std::string run_id = format_uuid(random_uuid());
  const std::string list_path = account_api("reviewer-candidates"), candidate_path = list_path + '/' + id;
  const std::string ticket_path = candidate_path + "/download-ticket";
};

std::string list_outcome() {
  const auto listed = get_hub_reviewer_candidates();
  return listed ? listed->status + ": " + listed->message : listed.error().message;
}

TEST_F(ReviewerChannel, ListsCandidatesAndTheirPicturesThroughTheCommands) {
  HubCall hub;
  const auto listed = hub.value("get_hub_reviewer_candidates");
  EXPECT_EQ(*listed.find("status"), Json("available"));
  const auto offered = read_record<HubReviewCandidate>(listed.find<Json::Array>("candidates")->back()).value();
  EXPECT_EQ(offered.candidate_id, id);
  const auto ask_for = [&](const std::string& picture) {
    return hub.call("get_hub_reviewer_candidate_image",
                    fmt::format(R"({{"candidateId":"{}","screenshotId":"{}"}})", id, picture));
  };
  EXPECT_THAT(ask_for(offered.presentation->screenshots.front().id),
              StartsWith(R"({"ok":{"dataUrl":"data:image/png;base64,)"));
  EXPECT_EQ(error_of(ask_for("../../devices")), "screenshot identity is invalid.");
}

TEST_F(ReviewerChannel, TellsWhyThereIsNoList) {
  const auto list_of = [](std::string_view members) { return fmt::format(R"("body":{{{}}})", members); };
  const auto candidate = write_record(get_hub_reviewer_candidates().value().candidates.back());
  const auto copies = [&](std::size_t count) {
    return list_of(fmt::format(R"("schemaVersion":"hub-reviewer-channel-1","candidates":[{}])",
                               fmt::join(std::vector(count, candidate), ",")));
  };
  for (const auto& [answer, outcome] :
       Answers{{copies(0), "available: Aucun candidat prive n'attend de test."},
               {copies(100), "available: 100 candidat(s) prive(s) disponible(s)."},
               {copies(101), "Reviewer channel response has an unsupported contract."},
               {list_of(R"("schemaVersion":"x","candidates":[])"),
                "Reviewer channel response has an unsupported contract."},
               {list_of(R"("schemaVersion":"x","candidates":[],"more":1)"), "Reviewer channel response is invalid: "},
               {R"("text":"<html>")", "Talvena account response is invalid JSON: "},
               {R"("bytes":33554433)", "Talvena account response exceeds the size limit."},
               {R"("status":401,"times":2)", "disconnected: La session Talvena doit être reconnectée."},
               {R"("status":403)", "forbidden: Le canal de validation est réservé"},
               {R"("status":401,"times":2,"text":"<html>")", "offline: "},
               {R"("status":403,"text":"<html>")", "offline: "},
               {R"("redirect":"https://elsewhere.example/")", "Talvena reviewer channel returned HTTP 302."}}) {
    answer_once(list_path, answer);
    EXPECT_THAT(list_outcome(), StartsWith(outcome));
  }
  revoke_on_site(stored_account().device_id);
  expire_access_token();
  EXPECT_EQ(list_outcome(), "disconnected: Le compte Talvena doit être reconnecté sur cet appareil.");
  ASSERT_TRUE(remove_local_account());
  EXPECT_EQ(list_outcome(), "disconnected: Reliez ce Hub à votre compte Talvena.");
  EXPECT_EQ(ticket_failure(), "ACCOUNT_DISCONNECTED:Reliez ce Hub à votre compte Talvena.");
}

TEST_F(ReviewerChannel, DropsAListThatArrivesAfterTheAccountWasRemoved) {
  answer_once(list_path, R"("hold":true)");
  auto listed = std::async(std::launch::async, list_outcome);
  ASSERT_TRUE(eventually([&] { return !requests_to(list_path).empty(); }));
  ASSERT_TRUE(remove_local_account());
  control("DELETE", "/switches");
  EXPECT_EQ(listed.get(), authorization_expired);
}

TEST_F(ReviewerChannel, OneHostileCandidateFailsTheList) {
  const auto sound = get_hub_reviewer_candidates().value().candidates.front();
  ASSERT_TRUE(sound.predecessor && sound.presentation);
  const std::string bad_package = "Reviewer candidate package identity is invalid.",
                    bad_presentation = "Reviewer presentation is invalid.";
  const Spoiled<HubReviewCandidate> cases[]{
      {[](auto& c) { c.candidate_id = "../x"; }, "candidate identity is invalid."},
      {[](auto& c) { c.addon.id = upper_id; }, "add-on identity is not canonical."},
      {[](auto& c) { c.addon.title = "a\nb"; }, "add-on title is invalid."},
      {[](auto& c) { c.addon.version = std::string(81, '1'); }, "add-on version is invalid."},
      {[](auto& c) { c.package.sha256[0] = 'A'; }, "candidate package SHA-256 is invalid."},
      {[](auto& c) { c.package.byte_size = 0; }, bad_package},
      {[](auto& c) { c.package.manifest_byte_size = (16 << 20) + 1; }, bad_package},
      {[](auto& c) { c.package.profile = "tvpkg-3"; }, bad_package},
      {[](auto& c) { c.predecessor->version_id = c.addon.version_id; }, "Reviewer predecessor identity is invalid."},
      {[](auto& c) { c.built_at = in_seconds(3600); }, "candidate build date is in the future."},
      {[](auto& c) { c.test_status = "Passed"; }, "Reviewer candidate test status is invalid."},
      {[](auto& c) { c.presentation->summary = std::string(800, '\n'); }, ""},
      {[](auto& c) { c.presentation->summary = std::string(801, 'a'); }, bad_presentation},
      {[](auto& c) { c.presentation->install_notes = "\x1b[2J"; }, bad_presentation},
      {[](auto& c) { c.presentation->type = "virus"; }, bad_presentation},
      {[](auto& c) { c.presentation->targets.push_back(c.presentation->targets[0]); }, bad_presentation},
      {[](auto& c) { c.presentation->compatibility.clear(); }, bad_presentation},
      {[](auto& c) { c.presentation->screenshots.assign(2, {other_id, "", "", true, 1, 1}); }, bad_presentation},
      {[](auto& c) { c.presentation->screenshots = {{other_id, "", "", true, 7071, 7071}}; }, ""},
      {[](auto& c) { c.presentation->screenshots = {{other_id, "", "", true, 7072, 7072}}; }, bad_presentation},
      {[](auto& c) { c.presentation->screenshots[0].id = upper_id; }, "screenshot identity is not canonical."}};
  for (const auto& [change, failure] : cases) {
    auto spoiled = sound;
    change(spoiled);
    answer_once(list_path,
                fmt::format(R"("body":["hub-reviewer-channel-2",{}])", write_record(std::vector{sound, spoiled})));
    EXPECT_EQ(error_of(get_hub_reviewer_candidates()), failure);
  }
}

TEST_F(ReviewerChannel, APictureMustBeWhatItDeclares) {
  const auto picture = [](std::string_view type, std::string_view bytes) {
    return body_of(HubReviewImage{fmt::format("data:image/{};base64,{}", type, encode_base64(bytes))});
  };
  const std::string invalid = "La réponse de l’image est invalide.", jpeg = "\xFF\xD8\xFF";
  for (const auto& [answer, failure] :
       Answers{{picture("jpeg", jpeg + std::string((4 << 20) - 3, 'x')), ""},
               {picture("jpeg", jpeg + std::string((4 << 20) - 2, 'x')), invalid},
               {picture("webp", "RIFF1234WEBP"), ""},
               {picture("webp", "RIFF"), invalid},
               {picture("png", jpeg), invalid},
               {picture("svg+xml", "<svg onload='alert(1)'/>"), invalid},
               {body_of(HubReviewImage{"data:image/jpeg;base64,/9j/ "}), invalid},
               {body_of(HubReviewImage{"https://elsewhere.example/a.png"}), invalid},
               {R"("body":{"dataUrl":"data:image/jpeg;base64,/9j/","more":1})", invalid},
               {R"("bytes":6291457)", "Talvena account response exceeds the size limit."},
               {R"("status":403)", "L’image privée est indisponible ou l’accès a été retiré."}}) {
    answer_once(candidate_path + "/images/*", answer);
    EXPECT_EQ(error_of(get_hub_reviewer_candidate_image(id, other_id)), failure) << answer.substr(0, 80);
  }
}

TEST_F(ReviewerChannel, RefusesHostileTickets) {
  const auto sound = ticket();
  const auto at = [](std::string_view pattern) {
    return [=](auto& t) { t.download_url = fmt::format(fmt::runtime(pattern), settings::reviews_host); };
  };
  const Spoiled<HubReviewerDownloadTicket> cases[]{
      {at("https://{}/a?b"), ""},
      {at("http://{}/a?b"), outside_channel},
      {at("https://{}.elsewhere.example/a?b"), outside_channel},
      {at("https://{}@elsewhere.example/a?b"), outside_channel},
      {at("https://user@{}/a?b"), outside_channel},
      {at("https://{}/a?"), outside_channel},
      {at("https://{}/a?b#c"), outside_channel},
      {at("{}/a?b"), "Private candidate URL is invalid."},
      {[](auto& t) { t.candidate_id = other_id; }, "Reviewer ticket does not match the requested candidate."},
      {[](auto& t) { t.native_run_id = other_id; }, "Reviewer ticket belongs to another native run."},
      {[](auto& t) { t.sha256 = "../../x"; }, "candidate package SHA-256 is invalid."},
      {[](auto& t) { t.receipt_nonce.back() = '='; }, "Reviewer receipt nonce is invalid."},
      {[](auto& t) { t.expires_at = in_seconds(-1); }, "reviewer ticket expiry is outside its allowed window."},
      {[](auto& t) { t.expires_at = in_seconds(400); }, "reviewer ticket expiry is outside its allowed window."},
      {[](auto& t) { t.receipt_expires_at = in_seconds(14 * 3600); },
       "reviewer receipt ticket expiry is outside its allowed window."}};
  for (const auto& [change, failure] : cases) {
    auto spoiled = sound;
    change(spoiled);
    answer_once(ticket_path, body_of(spoiled));
    EXPECT_EQ(ticket_failure(), failure);
  }
  for (const auto& [answer, failure] :
       Answers{{R"("body":{"data":{}})", "Reviewer ticket response is invalid: "},
               {R"("status":404,"text":"")", "REVIEW_TICKET_UNAVAILABLE:The reviewer ticket is no longer available."},
               {R"("status":403,"body":{"code":7})", "REVIEW_TICKET_UNAVAILABLE:The reviewer ticket is unavailable."},
               {R"("status":410,"body":{"code":""})", "REVIEW_TICKET_UNAVAILABLE:The reviewer ticket is unavailable."},
               {R"("status":401,"times":2,"text":"<html>")", "Talvena account response is invalid JSON: "},
               {R"("status":403,"text":"<html>")", "Talvena account response is invalid JSON: "},
               {R"("status":409,"body":{"data":{"code":"DEVICE_NOT_FOUND","detail":"a:b"}})", "DEVICE_NOT_FOUND:a:b"},
               {R"("status":409,"body":{"code":"BUSY"})", "Talvena reviewer ticket returned HTTP 409 (BUSY)."},
               {R"("status":500,"text":"")", "Talvena account response is invalid JSON: "}}) {
    answer_once(ticket_path, answer);
    EXPECT_THAT(ticket_failure(), StartsWith(failure));
  }
}

TEST_F(ReviewerChannel, AKeyOutOfReachDoesNotEndTheAuthorisation) {
  // As with a locked keyring: the sealed tokens are there, and their key is not.
  for (const auto& [path, content] : everything_in(profile.path()))
    if (path.ends_with("/session.key")) fs::remove(profile / path);
  EXPECT_EQ(ticket_failure(), reviewer_session_lost);
}

TEST_F(ReviewerChannel, ARenewalMustKeepTheBinding) {
  const auto initial = ticket();
  EXPECT_EQ(error_of(renew_reviewer_download_ticket(initial)), "");
  using Ticket = HubReviewerDownloadTicket;
  for (const auto& [field, value] : {std::pair{&Ticket::receipt_nonce, std::string(43, 'n')},
                                     {&Ticket::review_ticket_id, other_id},
                                     {&Ticket::sha256, initial.manifest_sha256}}) {
    auto renewed = initial;
    renewed.*field = value;
    answer_once(ticket_path, body_of(renewed));
    EXPECT_EQ(error_of(renew_reviewer_download_ticket(initial)),
              "Renewed reviewer ticket does not match the initial candidate and receipt binding.");
  }
  answer_once(ticket_path, R"("status":410,"body":{"code":"CANDIDATE_WITHDRAWN","detail":"Withdrawn."})");
  EXPECT_EQ(error_of(renew_reviewer_download_ticket(initial)), "Withdrawn.");
}

TEST_F(ReviewerChannel, AcceptsOnlyTheAcknowledgementOfThisReceipt) {
  const Json receipt = Json::Object{{"nativeRunId", run_id}};
  const std::string digest(64, 'a'), not_sealed = "Talvena did not seal the exact reviewer receipt.";
  const auto acknowledged = [&](const std::function<void(HubReviewerReceiptAck&)>& change) {
    HubReviewerReceiptAck answer{"recorded", id, digest, other_id, digest, run_id, false};
    change(answer);
    return body_of(answer);
  };
  for (const auto& [answer, failure] :
       Answers{{acknowledged([](auto&) {}), ""},
               {acknowledged([](auto& a) { a.status = "pending"; }), not_sealed},
               {acknowledged([](auto& a) { a.candidate_id = other_id; }), not_sealed},
               {acknowledged([](auto& a) { a.native_run_id = other_id; }), not_sealed},
               {acknowledged([](auto& a) { a.receipt_sha256[0] = 'A'; }), "reviewer receipt SHA-256 is invalid."},
               {R"("body":{"status":"recorded"})",
                "Reviewer receipt acknowledgement is invalid: missing field `candidateId`"},
               {R"("status":401,"times":2)", "La session Talvena doit être reconnectée."},
               {R"("status":403)", "Ce compte ne dispose pas du rôle de test Creator."},
               {R"("status":401,"times":2,"text":"<html>")", "Talvena reviewer receipt returned a web page."},
               {R"("status":403,"text":"<html>")", "Talvena reviewer receipt returned a web page."},
               {R"("status":410,"body":{"code":"REVIEW_RECEIPT_EXPIRED"})", "The reviewer authorization has expired."},
               {R"("status":410,"body":{})", "Talvena reviewer receipt returned HTTP 410."}}) {
    answer_once(candidate_path + "/receipt", answer);
    EXPECT_EQ(error_of(submit_native_reviewer_receipt(id, receipt)), failure);
  }
}

/// Through the prepare phase, in hub-call.
class PrivateDownload : public ReviewerChannel {
 protected:
  PrivateDownload() { fs::create_directories(community); }

  std::string prepare() {
    const auto token = compute_community_target_token("msfs-2024", community.native());
    const auto answer = hub.call("test_reviewer_candidate",
                                 as_request(TestReviewerCandidateRequest{id, "review", "prepare", "msfs-2024", token}));
    hub.events.push_back(answer);
    return error_of(answer);
  }

  /// No credential of a ticket is in an answer, an event or a file; the account's token goes to the site alone; and the
  /// download is not reported.
  void TearDown() override {
    hub.end();
    auto seen = hub.events;
    for (const auto& [path, content] : everything_in(profile.path())) {
      EXPECT_THAT(ascii_lower(path), Not(testing::ContainsRegex("download-?(start|receipt)")));
      seen.push_back(content);
    }
    EXPECT_THAT(seen, testing::Each(Not(HasSubstr(settings::reviews_host))));
    const auto account = control("GET", "/account");
    for (const auto& run : *account.find("reviews")->find(id)->find<Json::Object>("runs"))
      EXPECT_THAT(seen, testing::Each(Not(HasSubstr(*run.value.find<std::string>("receiptNonce")))));
    for (const auto log = control("GET", "/log"); const auto& request : *log.if_array()) {
      ASSERT_FALSE(request.find("refused")) << write_record(request);
      const bool at_site = *request.find("host") == Json(settings::web_host);
      EXPECT_TRUE(at_site || !request.find("headers")->find("authorization"));
      EXPECT_THAT(*request.find<std::string>("path"), Not(testing::ContainsRegex("download-(start|receipt|policy)")));
    }
  }

  const fs::path community = profile / "Microsoft Flight Simulator 2024/Packages/Community";
  const HubReviewerDownloadTicket sound = ticket();
  const std::string archive_path = parse_url(sound.download_url)->path;
  HubCall hub;
};

TEST_F(PrivateDownload, ResumesWithAFreshTicketAndFollowsARedirectInsideTheChannel) {
  answer_once(archive_path, R"("cutAfter":1000)");
  answer_once(archive_path,
              R"("redirect":)" + write_record(sound.download_url.substr(sound.download_url.rfind('/') + 1)));
  control("DELETE", "/log");
  EXPECT_EQ(prepare(), "");
  EXPECT_THAT(requests_to(ticket_path), SizeIs(3));
  const auto downloads = requests_to(archive_path);
  ASSERT_THAT(downloads, SizeIs(3));
  EXPECT_EQ(*downloads.back().find("headers")->find("range"), Json("bytes=1000-"));
}

TEST_F(PrivateDownload, ClearingTheCacheRemovesAPartialFile) {
  change_answers(archive_path, R"("cutAfter":1000)");
  EXPECT_NE(prepare(), "");
  EXPECT_THAT(hub.call("get_download_cache_status"), Not(HasSubstr(R"("totalBytes":0,)")));
  EXPECT_THAT(hub.call("clear_download_cache"), HasSubstr(R"("totalBytes":0,)"));
}

TEST_F(PrivateDownload, InstallsNothingButThePromisedBytes) {
  for (const auto& [answer, failure] :
       Answers{{R"("redirect":"https://elsewhere.example/a?b")", outside_channel},
               {R"("redirect":)" + write_record(sound.download_url),
                "Package download exceeded the trusted redirect limit."},
               {R"("status":403)", "Package download returned an error: 403 Forbidden."},
               {R"("bytes":7)", fmt::format("Private candidate size mismatch. Expected {}, got 7.", sound.byte_size)},
               {R"("text":)" + write_record("PK\x03\x04" + std::string(sound.byte_size - 4, 'x')),
                "Private candidate bytes do not match the device-auth ticket."}}) {
    change_answers(archive_path, answer);
    EXPECT_THAT(prepare(), EndsWith(failure));
    EXPECT_THAT(everything_in(community), IsEmpty());
  }
  control("DELETE", "/switches");
  EXPECT_EQ(prepare(), "");
}

}  // namespace
}  // namespace hub
