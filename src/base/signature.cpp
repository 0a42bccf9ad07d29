#include "base/signature.hpp"

#include <algorithm>
#include <memory>
#include <new>

#include <openssl/bn.h>
#include <openssl/evp.h>

namespace hub {
namespace {

using Bytes32 = std::array<std::uint8_t, 32>;

Bytes32 without_sign(std::span<const std::uint8_t, 32> point) {
  Bytes32 y;
  std::ranges::copy(point, y.begin());
  y[31] &= 0x7f;
  return y;
}

/// Small-order points: with one as the key or as R, one signature would fit many messages.
bool is_small_order(std::span<const std::uint8_t, 32> point) {
  static constexpr std::string_view small_order[] = {
      "0000000000000000000000000000000000000000000000000000000000000000",
      "0100000000000000000000000000000000000000000000000000000000000000",
      "26e8958fc2b227b045c3f489f2ef98f0d5dfac05d3c63339b13802886d53fc05",
      "c7176a703d4dd84fba3c0b760d10670f2a2053fa2c39ccc64ec7fd7792ac037a",
      "ecffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff7f",
      "edffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff7f",
      "eeffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff7f",
  };
  return std::ranges::find(small_order, lower_hex(without_sign(point))) != std::end(small_order);
}

struct Free {
  void operator()(BN_CTX* context) const { BN_CTX_free(context); }
  void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
  void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};

/// Whether a point of the curve x² = (y² - 1) / (dy² + 1) over the integers modulo p = 2^255 - 19 has this y, and
/// this sign of x. OpenSSL accepts any 32 bytes as a key.
bool is_curve_point(std::span<const std::uint8_t, 32> point) {
  const std::unique_ptr<BN_CTX, Free> context(BN_CTX_new());
  if (!context) throw std::bad_alloc();
  BN_CTX* const c = context.get();
  BN_CTX_start(c);
  BIGNUM *p = BN_CTX_get(c), *d = BN_CTX_get(c), *y = BN_CTX_get(c), *top = BN_CTX_get(c), *bottom = BN_CTX_get(c),
         *one = BN_CTX_get(c), *half = BN_CTX_get(c);
  const auto magnitude = without_sign(point);
  const bool negative = point[31] & 0x80;
  bool good = half && BN_one(one) && BN_set_bit(p, 255) && BN_sub_word(p, 19) &&
              BN_hex2bn(&d, "52036CEE2B6FFE738CC740797779E89800700A4D4141D8AB75EB4DCA135978A3") &&
              BN_lebin2bn(magnitude.data(), 32, y) && BN_mod_sqr(y, y, p, c) && BN_mod_sub(top, y, one, p, c) &&
              BN_mod_mul(bottom, y, d, p, c) && BN_mod_add(bottom, bottom, one, p, c);
  // Euler's criterion on the product, which is a square exactly when the quotient is.
  good = good && BN_mod_mul(bottom, top, bottom, p, c) && BN_rshift1(half, p) && BN_mod_exp(bottom, bottom, half, p, c);
  const bool canonical = good && BN_lebin2bn(magnitude.data(), 32, y) && BN_cmp(y, p) < 0;
  const bool on_curve = canonical && (BN_is_zero(top) ? !negative : BN_is_one(bottom));
  BN_CTX_end(c);
  return on_curve;
}

}  // namespace

std::optional<Ed25519PublicKey> parse_ed25519_public_key(std::span<const std::uint8_t, 32> bytes) {
  if (!is_curve_point(bytes)) return {};
  Ed25519PublicKey key;
  std::ranges::copy(bytes, key.bytes.begin());
  return key;
}

bool verify_ed25519_strict(const Ed25519PublicKey& key, std::string_view message,
                           std::span<const std::uint8_t, 64> signature) {
  if (is_small_order(key.bytes) || is_small_order(signature.first<32>())) return false;
  // OpenSSL refuses an S above the group order and a non-canonical R.
  const std::unique_ptr<EVP_PKEY, Free> loaded(
      EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, key.bytes.data(), key.bytes.size()));
  const std::unique_ptr<EVP_MD_CTX, Free> context(EVP_MD_CTX_new());
  return loaded && context && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, loaded.get()) == 1 &&
         EVP_DigestVerify(context.get(), signature.data(), signature.size(),
                          reinterpret_cast<const unsigned char*>(message.data()), message.size()) == 1;
}

}  // namespace hub
