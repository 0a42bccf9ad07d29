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
  EXPECT_EQ(parse_json("{\n \"a\": tru }").error().message, "syntax error at line 2 column 7");
  EXPECT_FALSE(*parse_json("1") == *parse_json("1.0"));
  EXPECT_TRUE(*parse_json(R"({"a":1,"b":2})") == *parse_json(R"({"b":2,"a":1})"));
  EXPECT_EQ(parse_bounded_json("[] []", 5, "Index").error().message,
            "Index JSON has trailing data: trailing characters at line 1 column 4");
  EXPECT_EQ(parse_bounded_json("[] []", 4, "Index").error().message, "Index JSON exceeds the native size limit.");
}

}  // namespace
}  // namespace hub
