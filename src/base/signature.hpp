#pragma once
// Strict Ed25519 verification: small-order points and non-canonical encodings are refused.

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "base/digest.hpp"

namespace hub {

/// For keys and signatures: nothing unless the text decodes to exactly `size` bytes.
template <std::size_t size>
std::optional<std::array<std::uint8_t, size>> decode_base64_array(std::string_view base64) {
  const auto bytes = decode_base64(base64);
  if (!bytes || bytes->size() != size) return {};
  std::array<std::uint8_t, size> array;
  std::ranges::copy(*bytes, array.begin());
  return array;
}

struct Ed25519PublicKey {
  std::array<std::uint8_t, 32> bytes;
};

/// Nothing when the bytes do not decode to a curve point.
std::optional<Ed25519PublicKey> parse_ed25519_public_key(std::span<const std::uint8_t, 32> bytes);

/// Refuses keys and signatures of small order and every form but the canonical one.
bool verify_ed25519_strict(const Ed25519PublicKey& key, std::string_view message,
                           std::span<const std::uint8_t, 64> signature);

}  // namespace hub
