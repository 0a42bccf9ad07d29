#include "downloads/transfer.hpp"

#include <gtest/gtest.h>

#include "downloads/package_download.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

TEST(Transfer, WritesNothingBeyondTheExpectedSizeAndKeepsWhatArrived) {
  struct Case {
    std::vector<std::string_view> chunks;
    std::string content, failure;
  };
  for (const auto& [chunks, content, failure] : std::vector<Case>{
           {{"cd", "ef"}, "abcdef", ""},
           {{"cd", "efg"}, "abcd", "source exceeds its expected size."},
           {{"cde"}, "abcde", "source ended before its expected size was received."},
       }) {
    const TemporaryFolder folder;
    put_file(folder / "partial", "ab");
    InstallProgressReporter reporter(nullptr, "transfer", "", "");
    auto read = [&, next = chunks.begin()]() mutable -> Result<std::string_view> {
      return next == chunks.end() ? "" : *next++;
    };
    const auto size = stream_transfer_to_file(read, {folder / "partial", 2, 6, {.label = "source"}}, reporter);
    EXPECT_EQ(size ? "" : size.error().message, failure);
    EXPECT_EQ(read_file(folder / "partial", 100).value(), content);
  }
}

TEST(Transfer, MeasuresOnlyTheBytesOfThisResponse) {
  const auto rate = transfer_rate_and_eta(1000, 4000, 10'001, 1500ms);
  EXPECT_EQ(rate.bytes_per_second, 2000);
  EXPECT_EQ(rate.elapsed_seconds, 1);
  EXPECT_EQ(rate.estimated_seconds_remaining, 4);
  EXPECT_FALSE(transfer_rate_and_eta(0, 4000, 10'000, 199ms).bytes_per_second);
  EXPECT_FALSE(transfer_rate_and_eta(0, 1, 10'000, 2s).estimated_seconds_remaining);
}

TEST(Pacing, MakesUpForLateWakeUpsButNotForAStalledNetwork) {
  PacingState pacing{.rate = 3'000'000};
  const PacingState::Clock::time_point start(1h);
  auto current = start;
  for (int chunk = 0; chunk < 1000; ++chunk) current = pacing.admit(30'000, current) + 5ms;
  EXPECT_EQ(current - start, 10s + 5ms);

  current += 1min;
  int at_once = 0;
  while (pacing.admit(30'000, current) <= current) ++at_once;
  EXPECT_EQ(at_once, 10);
}

TEST(PackageResponse, StartsAnewOnlyWhenTheServerCannotResume) {
  using enum ResponseVerdict::Action;
  const std::string wrong_size = "The public package response does not match its signed size.",
                    wrong_range = "Remote package returned an invalid resume range.";
  struct Case {
    ResponseHead head;
    std::uint64_t offset;
    ResponseVerdict verdict;
  };
  for (const auto& [head, offset, verdict] : std::vector<Case>{
           {{200, 100}, 0, {receive}},
           {{200}, 0, {receive}},
           {{206, 60, "bytes 40-99/100"}, 40, {receive}},
           {{200, 100}, 40, {receive, "", true}},
           {{200, 17}, 40, {retry, wrong_size}},
           {{206, 61, "bytes 40-100/101"}, 40, {retry, wrong_size}},
           {{206, 60, "bytes 400-459/460"}, 40, {retry, wrong_range, true}},
           {{206, 60}, 40, {retry, wrong_range, true}},
           {{416}, 40, {retry, "Remote package refused partial resume; restarting download.", true}},
           {{416}, 0, {retry, "Package download returned an error: 416 Range Not Satisfiable."}},
           {{599}, 40, {retry, "Package download returned an error: 599 <unknown status code>."}},
           {{302}, 40, {retry, "The public package server returned an unexpected redirect."}},
           {{401}, 40, {give_up, "Public package authorization was refused: HTTP 401."}},
           {{429}, 40, {wait_for_server}},
       })
    EXPECT_TRUE(judge_package_response(head, offset, 100) == verdict) << head.status << " " << verdict.failure;
  EXPECT_EQ(judge_package_response({200}, 0, transfer_limit + 1).failure,
            "Package download exceeds the 12884901888 byte transfer limit.");
}

TEST(PackageResponse, RetryAfterIsOneToThirtySeconds) {
  for (const auto& [header, seconds] :
       std::vector<std::pair<std::string_view, int>>{{"5", 5},
                                                     {"+7", 7},
                                                     {"120", 30},
                                                     {"0", 1},
                                                     {"", 1},
                                                     {"-3", 1},
                                                     {"99999999999999999999", 1},
                                                     {"Thu, 15 Jan 2026 10:00:00 GMT", 1}})
    EXPECT_EQ(parse_retry_after_seconds(header).count(), seconds) << header;
}

}  // namespace
}  // namespace hub
