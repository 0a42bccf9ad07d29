#include "base/time.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

using namespace std::chrono_literals;

constexpr Instant noon = std::chrono::sys_days(std::chrono::year(2026) / 1 / 15) + 12h;

TEST(Time, WritesOnlyTheDigitsThatTheFractionNeeds) {
  EXPECT_EQ(format_rfc3339(noon), "2026-01-15T12:00:00+00:00");
  EXPECT_EQ(format_rfc3339(noon + 250ms), "2026-01-15T12:00:00.250+00:00");
  EXPECT_EQ(format_rfc3339(noon + 250us), "2026-01-15T12:00:00.000250+00:00");
  EXPECT_EQ(format_rfc3339(noon + 1ns), "2026-01-15T12:00:00.000000001+00:00");
  EXPECT_EQ(time_stamp_17(noon + 7ms + 999us), "20260115120000007");
}

TEST(Time, ReadsDatesWithAnyOffset) {
  for (const auto* text : {"2026-01-15T12:00:00Z", "2026-01-15T13:30:00+01:30", "2026-01-15t07:00:00.000-05:00"})
    EXPECT_EQ(parse_rfc3339(text), noon) << text;
  EXPECT_EQ(parse_rfc3339(format_rfc3339(noon + 123456789ns)), noon + 123456789ns);
  EXPECT_EQ(parse_http_date("Thu, 15 Jan 2026 12:00:00 GMT"), noon);
  EXPECT_GT(parse_rfc3339("9999-12-31T23:59:59.999Z"), noon);
  EXPECT_LT(parse_rfc3339("0001-01-01T00:00:00+23:59"), noon);
  for (const auto* text : {"", "2026-01-15", "2026-02-30T12:00:00Z", "2026-01-15T24:00:00Z", "2026-01-15T12:00:00",
                           "2026-01-15T12:00:00.Z", "2026-01-15T12:00:00Z ", "2026-01-15T12:00:00+0100"})
    EXPECT_FALSE(parse_rfc3339(text)) << text;
  EXPECT_FALSE(parse_http_date("Thu, 15 Jan 2026 12:00:00"));
}

}  // namespace
}  // namespace hub
