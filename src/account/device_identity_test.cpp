#include "account/device_identity.hpp"

#include <future>

#include <gtest/gtest.h>
#include <openssl/ec.h>
#include <openssl/x509.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

bool verifies(const std::string& spki, const std::string& signature, std::string_view message) {
  const auto* next = reinterpret_cast<const unsigned char*>(spki.data());
  auto* const key = d2i_PUBKEY(nullptr, &next, static_cast<long>(spki.size()));
  const auto* const halves = reinterpret_cast<const unsigned char*>(signature.data());
  auto* const pair = ECDSA_SIG_new();
  ECDSA_SIG_set0(pair, BN_bin2bn(halves, 32, nullptr), BN_bin2bn(halves + 32, 32, nullptr));
  unsigned char der[80], *end = der;
  const auto size = static_cast<std::size_t>(i2d_ECDSA_SIG(pair, &end));
  auto* const context = EVP_PKEY_CTX_new(key, nullptr);
  const bool good =
      EVP_PKEY_verify_init(context) == 1 && EVP_PKEY_verify(context, der, size, sha256(message).data(), 32) == 1;
  EVP_PKEY_CTX_free(context);
  ECDSA_SIG_free(pair);
  EVP_PKEY_free(key);
  return good;
}

TEST(DeviceIdentity, OneKeyIsCreatedAndSignsCanonicalBytes) {
  const TemporaryFolder folder;
  const ScopedVariable place("TALVENA_HUB_ACCOUNT_DIR", folder.path().c_str());
  EXPECT_FALSE(sign_with_reviewer_device_key(Json(1.5)));
  EXPECT_TRUE(fs::is_empty(folder.path()));

  auto rival = std::async(std::launch::async, get_reviewer_device_public_key, LostKey::replace);
  const auto identity = get_reviewer_device_public_key().value();
  EXPECT_EQ(rival.get()->key_id, identity.key_id);
  const auto spki = decode_base64(identity.public_key_spki).value();
  EXPECT_EQ(sha256_lower_hex(spki), identity.key_id);
  const auto signature = sign_with_reviewer_device_key(*parse_json(R"({"b": 1, "a": 2})")).value();
  ASSERT_EQ(signature.size(), 86u);
  EXPECT_TRUE(verifies(spki, decode_base64url(signature).value(), R"({"a":2,"b":1})"));
}

TEST(DeviceIdentity, LabelsCountCharactersAndOnlyTheGenericOneIsReplaced) {
  std::string longest;
  for (int i = 0; i < 100; ++i) longest += "é";
  EXPECT_EQ(validate_device_label('\t' + longest + '\n'), longest);
  for (const std::string& text : {longest + 'x', {" "}, {"a\tb"}}) EXPECT_FALSE(validate_device_label(text));
  EXPECT_EQ(resolve_device_label(" "), read_computer_name().value());
  EXPECT_FALSE(resolve_device_label("talvena hub windows"));
}

}  // namespace
}  // namespace hub
