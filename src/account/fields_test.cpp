#include "account/fields.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

using namespace std::chrono_literals;

TEST(AccountFields, TextsAreTrimmedAndCountedInBytes) {
  EXPECT_EQ(validate_bounded_text_field("\u00a0 aé\n", "x", 3), "aé");
  for (const auto* const text : {" ", "éé", "a\tb", "a\u0080"})
    EXPECT_FALSE(validate_bounded_text_field(text, "x", 3)) << text;
}

TEST(AccountFields, IdentitiesAreSafeInAPath) {
  EXPECT_TRUE(validate_device_identity("aZ0_-" + std::string(123, 'x')));
  for (const std::string& text : {std::string(129, 'x'), {}, {".."}, {"a/b"}, {"é"}})
    EXPECT_FALSE(validate_device_identity(text)) << text;

  const std::string id = "0a1b2c3d-0000-4000-8000-000000000001";
  EXPECT_TRUE(require_canonical_uuid(id, "x"));
  EXPECT_EQ(require_canonical_uuid(id.substr(0, 8), "x").error().message, "x is invalid.");
  for (const auto& text : {id + ' ', '{' + id + '}', "0A" + id.substr(2)})
    EXPECT_EQ(require_canonical_uuid(text, "x").error().message, "x is not canonical.");
}

TEST(AccountFields, TimeWindowsIncludeTheirEndOnly) {
  const auto current = now();
  const auto in = [&](std::chrono::nanoseconds time) { return format_rfc3339(current + time); };
  EXPECT_FALSE(check_timestamp_window(in(0s), "x", 60s, current));
  EXPECT_TRUE(check_timestamp_window(in(60s), "x", 60s, current));
  EXPECT_FALSE(check_timestamp_window(in(60s + 1ns), "x", 60s, current));
  EXPECT_TRUE(check_timestamp_not_future(in(300s), "x", current));
  EXPECT_FALSE(check_timestamp_not_future(in(301s), "x", current));
}

}  // namespace
}  // namespace hub
