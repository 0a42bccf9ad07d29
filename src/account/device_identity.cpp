#include "account/device_identity.hpp"

#include "base/text.hpp"
#include "platform/computer_name.hpp"

namespace hub {

Result<ReviewerDeviceIdentity> get_reviewer_device_public_key(LostKey lost) {
  TRY(const auto der, export_device_public_key(lost));
  return ReviewerDeviceIdentity{sha256_lower_hex(der), encode_base64(der), "ecdsa-p256-sha256"};
}

Result<std::string> sign_with_reviewer_device_key(const Json& document) {
  TRY(const auto bytes, canonical_json_bytes(document));
  TRY(const auto signature, sign_with_device_key(sha256(bytes)));
  return encode_base64url(signature);
}

Result<std::string> validate_device_label(std::string_view text) {
  text = trim_white_space(text);
  if (text.empty() || character_count(text) > 100 || has_control_character(text))
    return fail("Le nom de ce PC Windows n’a pas pu être lu. Réessayez la connexion au compte.");
  return std::string(text);
}

Result<std::string> read_computer_name() { return validate_device_label(computer_name()); }

std::optional<std::string> resolve_device_label(std::string_view stored) {
  stored = trim_white_space(stored);
  if (!stored.empty() && stored != "Talvena Hub Windows") return {};
  const auto name = read_computer_name();
  return name ? std::optional(*name) : std::nullopt;
}

}  // namespace hub
