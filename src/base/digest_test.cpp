#include "base/digest.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(Digest, Sha256) {
  Sha256 sum;
  for (int round = 0; round < 2; ++round) {
    sum.add("a");
    sum.add("bc");
    EXPECT_EQ(lower_hex(sum.finish()), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  }
  EXPECT_EQ(sha256_lower_hex(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
}

TEST(Digest, ADigestLosesItsPrefixAndItsCase) {
  const std::string digits(62, 'a');
  EXPECT_EQ(normalize_sha256_value(" sha256-sha256-" + digits + "B0 ").value(), digits + "b0");
  for (const std::string& value : {"SHA256-" + digits + "b0", digits + "b", digits + "b00", digits + "bg"})
    EXPECT_FALSE(normalize_sha256_value(value)) << value;
}

TEST(Digest, Base64RefusesNonCanonicalEncodings) {
  for (const std::string_view bytes : {"", "f", "fo", "foo", "\xff\xfe\xfd\xfc"})
    EXPECT_EQ(decode_base64(encode_base64(bytes)), bytes);
  EXPECT_EQ(encode_base64("fo"), "Zm8=");
  for (const std::string_view text :
       {"Zm8", "Zm9=", "Zm8=\n", " Zm8=", "Zg==Zg==", "Z===", "====", "=", "Zm-_", "Zm8=="})
    EXPECT_FALSE(decode_base64(text)) << text;

  EXPECT_EQ(encode_base64url("\xfb\xff"), "-_8");
  EXPECT_EQ(decode_base64url("-_8"), "\xfb\xff");
  for (const std::string_view text : {"+/8", "-_8=", "-_9", "A"}) EXPECT_FALSE(decode_base64url(text)) << text;
}

}  // namespace
}  // namespace hub
