#include "base/json.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(Json, RefusesWhatIsNotJson) {
  const auto levels = [](std::size_t n) { return std::string(n, '[') + std::string(n, ']'); };
  for (const std::string& text : {std::string(), std::string("\xEF\xBB\xBF{}"), std::string(R"("\ud800")"),
                                  std::string("[1,]"), std::string("/**/1"), std::string("\"\xFF\""),
                                  std::string("[]\v"), std::string("{} x"), levels(129), std::string(200000, '[')})
    EXPECT_FALSE(parse_json(text)) << text.substr(0, 20);
  EXPECT_TRUE(parse_json(levels(128)));
  EXPECT_EQ(parse_json("[" + std::string(2'000'000, ',') + "]").error().message, "too many values");
  EXPECT_EQ(parse_json("{\n \"a\": tru }").error().message, "syntax error at line 2 column 7");
  EXPECT_FALSE(*parse_json("1") == *parse_json("1.0"));
  EXPECT_TRUE(*parse_json(R"({"a":1,"b":2})") == *parse_json(R"({"b":2,"a":1})"));
  EXPECT_EQ(parse_bounded_json("[] []", 5, "Index").error().message,
            "Index JSON has trailing data: trailing characters at line 1 column 4");
  EXPECT_EQ(parse_bounded_json("[] []", 4, "Index").error().message, "Index JSON exceeds the native size limit.");
}

TEST(Json, TakesTheLastOfRepeatedKeysHoweverManyThereAre) {
  std::string text = R"({"a":1,"b":2,"a":3)";
  for (int i = 0; i < 200'000; ++i) text += fmt::format(R"(,"{}":0)", i);
  text += '}';
  const auto json = parse_bounded_json(text, text.size(), "");
  ASSERT_TRUE(json);
  EXPECT_EQ(json->if_object()->size(), 200'002u);
  EXPECT_EQ(json->if_object()->front(), (Json::Member{"a", std::uint64_t{3}}));
}

TEST(Json, CanonicalJsonIsUnique) {
  const auto canonical = [](std::string_view text) {
    const auto bytes = canonical_json_bytes(parse_json(text).value());
    return bytes ? *bytes : bytes.error().message;
  };
  EXPECT_EQ(canonical(R"({ "b" : [1, -9007199254740991, null], "a2": "\u00e9\u000B\/\u007f", "a": {}, "B": true })"),
            "{\"B\":true,\"a\":{},\"a2\":\"é\\u000b/\x7f\",\"b\":[1,-9007199254740991,null]}");
  const std::string unsafe = "Signed numbers must be IEEE-754-safe integers.",
                    floating = "Floating-point values are not allowed in signed payloads.",
                    name = "Signed object keys must be ASCII contract names.";
  const std::pair<std::string_view, std::string> refused[] = {
      {"9007199254740992", unsafe},
      {"-9007199254740992", unsafe},
      {"[1.0]", floating},
      {"1e2", floating},
      {R"({"a_b":1})", name},
      {R"({"":1})", name},
      {R"({"1a":1})", name},
      {R"({"é":1})", name},
      {R"({"a":1,"a":2})", "Signed object keys must be unique."},
  };
  for (const auto& [text, message] : refused) EXPECT_EQ(canonical(text), message) << text;
}

TEST(Json, HandsOutOnlyTheObjectsOfTheNamedArray) {
  std::string taken;
  const auto take = [&](const Json& part) -> Result<void> {
    if (part.find("bad")) return fail("refused");
    write_json(taken, part);
    return {};
  };
  const auto rest =
      parse_json_in_parts(R"({"a":[{}],"list":[{"list":[{}]},7,[{}],{"n":2}],"b":{"list":[{}]}})", "list", take);
  EXPECT_EQ(taken, R"({"list":[{}]}{"n":2})");
  EXPECT_EQ(rest.value(), parse_json(R"({"a":[{}],"list":[7,[{}]],"b":{"list":[{}]}})").value());
  EXPECT_EQ(parse_json_in_parts(R"({"list":[{"bad":1},{}]})", "list", take).error().message, "refused");
}

}  // namespace
}  // namespace hub
