#include "base/uuid.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(Uuid, ReadsItsFourForms) {
  const std::string plain = "2432198e-7e23-5e0c-85f9-c43ab7b2b36d";
  const auto uuid = parse_uuid(plain);
  ASSERT_TRUE(uuid);
  EXPECT_EQ(format_uuid(*uuid), plain);
  for (const std::string& text :
       {std::string("2432198E7E235E0C85F9C43AB7B2B36D"), "{" + plain + "}", "urn:uuid:" + plain})
    EXPECT_EQ(parse_uuid(text), uuid) << text;
  for (const std::string& text :
       {std::string(), plain.substr(1), plain + "0", "(" + plain + ")", "{" + plain + "]",
        std::string("2432198e-7e23-5e0c-85f9c-43ab7b2b36d"), "g" + plain.substr(1), "URN:UUID:" + plain})
    EXPECT_FALSE(parse_uuid(text)) << text;
  EXPECT_NE(random_uuid(), random_uuid());
}

}  // namespace
}  // namespace hub
