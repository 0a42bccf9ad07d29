#include "base/signature.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

template <std::size_t size>
std::array<std::uint8_t, size> from_hex(std::string_view text) {
  std::array<std::uint8_t, size> bytes;
  for (std::size_t i = 0; i < size; ++i)
    bytes[i] = static_cast<std::uint8_t>(std::stoi(std::string(text.substr(2 * i, 2)), nullptr, 16));
  return bytes;
}

bool verifies(std::string_view key, std::string_view message, std::string_view signature) {
  const auto parsed = parse_ed25519_public_key(from_hex<32>(key));
  return parsed && verify_ed25519_strict(*parsed, message, from_hex<64>(signature));
}

// The published vectors of RFC 8032, section 7.1.
constexpr std::string_view key_1 = "d75a980182b10ab7d54bfed3c964073a0ee172f3daa62325af021a68f707511a",
                           key_2 = "3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c",
                           key_3 = "fc51cd8e6218a1a38da47ed00230f0580816ed13ba3303ac5deb911548908025";
constexpr std::string_view
    signature_1 =
        "e5564300c360ac729086e2cc806e828a84877f1eb8e5d974d873e065224901555fb8821590a33bacc61e39701"
        "cf9b46bd25bf5f0595bbe24655141438e7a100b",
    signature_2 =
        "92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da085ac1e43e15996e458f3613d"
        "0f11d8c387b2eaeb4302aeeb00d291612bb0c00",
    signature_3 =
        "6291d657deec24024827e69c3abe01a30ce548a284743a445e3680d7db5ac3ac18ff9b538d16f290ae67f7609"
        "84dc6594a7c15e9716ed28dc027beceea1ec40a";

TEST(Signature, Ed25519Vectors) {
  EXPECT_TRUE(verifies(key_1, "", signature_1));
  EXPECT_TRUE(verifies(key_2, "\x72", signature_2));
  EXPECT_TRUE(verifies(key_3, "\xaf\x82", signature_3));
  EXPECT_FALSE(verifies(key_3, "\xaf\x83", signature_3));
  EXPECT_FALSE(verifies(key_1, "\x72", signature_2));
}

TEST(Signature, RefusesAMalleatedSignature) {
  // S of signature_1 plus the group order.
  EXPECT_FALSE(verifies(
      key_1, "",
      std::string(signature_1.substr(0, 64)) + "4c8c7872aa064e049dbb3013fbf29380d25bf5f0595bbe24655141438e7a101b"));
}

TEST(Signature, RefusesSmallOrderThatOpenSslAccepts) {
  const std::string identity = "01" + std::string(62, '0');
  EXPECT_FALSE(verifies(identity, "any message", identity + std::string(64, '0')));
}

TEST(Signature, KeysMustBeCanonicallyEncodedCurvePoints) {
  const std::string f(60, 'f');
  const std::pair<std::string, bool> cases[] = {
      {std::string(key_1), true},
      {"02" + std::string(62, '0'), false},  // no x for this y
      {"01" + std::string(62, '0'), true},   // refused later, as small order
      {"01" + std::string(60, '0') + "80", false},
      {"ee" + f + "7f", false},  // 1 again, written as p + 1
  };
  for (const auto& [key, good] : cases) EXPECT_EQ(parse_ed25519_public_key(from_hex<32>(key)).has_value(), good) << key;
}

}  // namespace
}  // namespace hub
