#pragma once
// SHA-256 and Base64.

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.hpp"

namespace hub {

using Digest = std::array<std::uint8_t, 32>;

class Sha256 {
 public:
  Sha256();
  ~Sha256();
  Sha256(Sha256&&) noexcept;
  Sha256& operator=(Sha256&&) noexcept;

  void add(std::string_view bytes);
  /// Finishes the digest and resets the object.
  Digest finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

Digest sha256(std::string_view bytes);
std::string lower_hex(const Digest& digest);
/// The inverse; the caller has checked the 64 hex digits.
Digest digest_of_hex(std::string_view digits);
std::string sha256_lower_hex(std::string_view bytes);
/// 64 lower-case hexadecimal digits.
bool is_sha256_hex(std::string_view text);
/// Such digits from those that a document gives, in any letter case and perhaps after the prefix "sha256-".
Result<std::string> normalize_sha256_value(std::string_view value);

/// Standard Base64 with padding.
std::string encode_base64(std::string_view bytes);
/// Nothing for white space, missing padding or bits that no encoder would write.
std::optional<std::string> decode_base64(std::string_view text);

/// The URL-safe alphabet without padding (RFC 4648, section 5), read just as strictly.
std::string encode_base64url(std::string_view bytes);
std::optional<std::string> decode_base64url(std::string_view text);

}  // namespace hub
