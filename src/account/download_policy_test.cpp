#include "account/download_policy.hpp"

#include <gtest/gtest.h>

#include "base/digest.hpp"
#include "base/settings.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

const PolicyResponse guest{"hub-download-policy-1", {"guest", 1'500'000, 1}, "guest"};

TEST(DownloadPolicy, OnlyTheThreeTiersPassWithTheirSubjects) {
  const auto member = "m-" + std::string(64, 'A');
  const auto& schema = guest.schema_version;
  for (const auto& policy : {guest, {schema, {"member", 3'000'000, 1}, member}, {schema, {"korva", 0, 0}, member}})
    EXPECT_TRUE(validate_download_policy(policy));
  EXPECT_EQ(validate_download_policy({schema, {"member", 3'000'001, 1}, member}).error().message,
            "Talvena returned an invalid download policy.");
  for (const auto& policy : {PolicyResponse{schema, {"korva", 0, 0}, member.substr(0, 65)},
                             {schema, guest.download_policy, member},
                             {"other", guest.download_policy, "guest"}})
    EXPECT_EQ(validate_download_policy(policy).error().message, "Talvena returned an invalid download identity.");
}

TEST(DownloadTicket, MustBeForThisPackageAndPolicyAndLastTwoMinutesAtMost) {
  const auto signature = encode_base64url(std::string(32, '\xff'));
  const auto good = fmt::format(
      "https://{}/p/x.tvpkg?expires=1120&signature=HS256HUB2-{}&sha256=abc&bytes=9&subject=gu%65st"
      "&tier=guest&maxBytesPerSecond=1500000&maxConcurrentDownloads=1",
      settings::packages_host, signature);
  const auto judged = [&](std::string_view from, std::string_view to) {
    auto text = good;
    text.replace(text.find(from), from.size(), to);
    const auto ticket = parse_public_download_ticket(text, "p/x.tvpkg", "abc", 9, guest, Instant(1000s));
    return ticket ? "accepted" : ticket.error().message;
  };
  EXPECT_EQ(judged("", ""), "accepted");
  EXPECT_TRUE(judged("1120", "1000").starts_with("hub-download-ticket-expired: "));
  EXPECT_TRUE(judged("1120", "1121").starts_with("hub-download-ticket-ttl-invalid: "));
  for (const auto& [from, to] :
       std::initializer_list<std::pair<std::string, std::string>>{{"https", "http"},
                                                                  {"//", "//user@"},
                                                                  {"//packages", "//api"},
                                                                  {"/p/", ":8443/p/"},
                                                                  {"/x", "/y"},
                                                                  {"Downloads=1", "Downloads=1#"},
                                                                  {"?", "?ninth=1&"},
                                                                  {"?", "?tier=guest&"},
                                                                  {"expires", "other"},
                                                                  {signature, signature + '='},
                                                                  {signature, signature.substr(0, 42) + '9'},
                                                                  {signature, encode_base64url(std::string(31, 'x'))},
                                                                  {"abc", "ABC"},
                                                                  {"bytes=9", "bytes=%2B9"},
                                                                  {"bytes=9", "bytes=8"},
                                                                  {"gu%65st", "m"},
                                                                  {"tier=guest", "tier=korva"},
                                                                  {"=1500000", "=0"},
                                                                  {"Downloads=1", "Downloads=0"}})
    EXPECT_EQ(judged(from, to), "Talvena returned an invalid public download ticket.") << to;
}

TEST(DownloadTicket, IsRequestedOnlyForTheSignedObjectPath) {
  const std::string ids = "0a1b2c3d-0000-4000-8000-000000000001/0a1b2c3d-0000-4000-8000-000000000002";
  const auto failure = [](const std::string& path) {
    return request_download_ticket(parse_url("https://host/api/v2/creator/objects/" + path).value(), "abc", 9, guest)
        .error()
        .message;
  };
  EXPECT_EQ(failure(""), "The signed package has no supported download broker route.");
  for (const auto& path : {"packages/" + ids + "/abd.tvpkg", "packages/" + ids + "/abc.tvpkg?",
                           "packages/x/" + ids + "/abc.tvpkg", std::string("packages/a/b/abc.tvpkg")})
    EXPECT_EQ(failure(path), "The signed package download identity is invalid.") << path;
}

TEST(DownloadTicket, TheServersDateMustBeExactAndNear) {
  const auto* const date = "Thu, 08 Jan 2026 12:00:00 GMT";
  const auto server = *parse_rfc3339("2026-01-08T12:00:00Z");
  EXPECT_EQ(check_server_clock_skew({}, server + 1h), server + 1h);
  EXPECT_EQ(check_server_clock_skew(date, server + 300s + 900ms), server);
  EXPECT_TRUE(check_server_clock_skew(date, server - 301s).error().message.starts_with("hub-clock-out-of-sync: "));
  for (const auto* const text : {"Thu, 8 Jan 2026 12:00:00 GMT", "Fri, 08 Jan 2026 12:00:00 GMT"})
    EXPECT_TRUE(
        check_server_clock_skew(text, server).error().message.starts_with("hub-download-ticket-invalid-date: "));
}

}  // namespace
}  // namespace hub
