#include "base/manifest_members.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(ManifestMembers, ADigestLosesItsPrefixAndItsCase) {
  const std::string digits(62, 'a');
  EXPECT_EQ(normalize_sha256_value(" sha256-sha256-" + digits + "B0 ").value(), digits + "b0");
  for (const std::string& value : {"SHA256-" + digits + "b0", digits + "b", digits + "b00", digits + "bg"})
    EXPECT_FALSE(normalize_sha256_value(value)) << value;
}

}  // namespace
}  // namespace hub
