#include "base/record.hpp"

#include <gtest/gtest.h>

namespace hub {

enum class Simulator { msfs_2020, msfs_2024 };
template <>
inline constexpr auto enum_texts<Simulator> = std::to_array<std::string_view>({"msfs-2020", "msfs-2024"});

struct Target {
  std::string simulator_id;
  std::string target_token;
  static constexpr RecordRules rules{.closed = true, .array_form = true};
};
BOOST_DESCRIBE_STRUCT(Target, (), (simulator_id, target_token))

struct Preferences {
  std::optional<bool> auto_install;
  std::optional<std::string> simulator_id;
  std::optional<std::string> target_token;
  std::optional<std::vector<Target>> targets;
  static constexpr RecordRules rules{.closed = true, .array_form = true, .may_be_missing = {"targets"}};
};
BOOST_DESCRIBE_STRUCT(Preferences, (), (auto_install, simulator_id, target_token, targets))

struct Limit {
  std::uint64_t max_bytes = 0;
};
BOOST_DESCRIBE_STRUCT(Limit, (), (max_bytes))

struct Claim {
  std::string lease_token;
  bool resolved = true;
  std::vector<Target> targets;
  static constexpr RecordRules rules{.may_be_missing = {"resolved", "targets"}};
};
BOOST_DESCRIBE_STRUCT(Claim, (), (lease_token, resolved, targets))

struct Claims {
  std::string scope;
  std::map<std::string, Claim> claims;
};
BOOST_DESCRIBE_STRUCT(Claims, (), (scope, claims))

struct Status {
  Simulator simulator{};
  std::optional<std::string> detail;
  std::optional<std::string> path;
  Json receipt;
  static constexpr RecordRules rules{.may_be_missing = {"receipt"}, .left_out = {"detail"}};
};
BOOST_DESCRIBE_STRUCT(Status, (), (simulator, detail, path, receipt))

struct Token {
  std::string access_token;
  static constexpr RecordRules rules{.also = {{{"access_token", "access_token"}}}};
};
BOOST_DESCRIBE_STRUCT(Token, (), (access_token))

namespace {

template <class T>
std::string reading(std::string_view text) {
  const auto read = parse_record<T>(text);
  return read ? "read" : read.error().message;
}

TEST(Record, NamesTheMismatchInItsError) {
  for (const auto& [text, answer] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
           {R"({"simulatorId":"a","targetToken":"b"})", "read"},
           {R"(["a","b"])", "read"},
           {R"({"simulatorId":"a"})", "missing field `targetToken`"},
           {R"({"simulatorId":"a","token":"b"})", "unknown field `token`, expected `simulatorId` or `targetToken`"},
           {R"({"simulatorId":"a","simulatorId":"a"})", "duplicate field `simulatorId`"},
           {"7", "invalid type: integer `7`, expected struct Target"}})
    EXPECT_EQ(reading<Target>(text), answer) << text;
  for (const auto& [text, answer] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
           {"{}", "read"},
           {"[null,null,null]", "read"},
           {R"([null,null,null,[["a","b"]]])", "read"},
           {"[null,null]", "invalid length 2, expected struct Preferences with 4 elements"},
           {"[null,null,null,null,null]", "invalid length 5, expected fewer elements in array"},
           {R"({"x":1})", "unknown field `x`, expected one of `autoInstall`, `simulatorId`, `targetToken`, `targets`"}})
    EXPECT_EQ(reading<Preferences>(text), answer) << text;
  for (const auto& [text, answer] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
           {R"({"maxBytes":18446744073709551615})", "read"},
           {R"({"maxBytes":1.0})", "invalid type: floating point `1.0`, expected u64"},
           {R"({"maxBytes":-1})", "invalid value: integer `-1`, expected u64"},
           {"[1]", "invalid type: sequence, expected struct Limit"}})
    EXPECT_EQ(reading<Limit>(text), answer) << text;
  EXPECT_EQ(reading<Token>(R"({"access_token":"t"})"), "read");
  EXPECT_EQ(reading<Token>(R"({"access_token":"t","accessToken":"t"})"), "duplicate field `accessToken`");
  EXPECT_EQ(reading<Status>(R"({"simulator":"msfs2020"})"),
            "unknown variant `msfs2020`, expected `msfs-2020` or `msfs-2024`");
}

TEST(Record, WritesAbsentValuesAsItsRulesSay) {
  EXPECT_EQ(write_record(Status{}), R"({"simulator":"msfs-2020","path":null,"receipt":null})");
  EXPECT_EQ(write_record(Status{}, Layout::compact, {"path"}), R"({"simulator":"msfs-2020","receipt":null})");
}

TEST(Record, KeepsTheLastOfRepeatedMapKeys) {
  const auto claims = parse_record<Claims>(R"({"scope":"s","claims":{"a":{"leaseToken":"1"},"a":{"leaseToken":"2"}}})");
  ASSERT_TRUE(claims) << claims.error().message;
  EXPECT_EQ(write_record(*claims, Layout::indented), R"({
  "scope": "s",
  "claims": {
    "a": {
      "leaseToken": "2",
      "resolved": true,
      "targets": []
    }
  }
})");
}

}  // namespace
}  // namespace hub
