#pragma once
// How the service knows this PC: by a name, and by an ECDSA P-256 key that is created at first use.

#include <optional>

#include "base/json.hpp"
#include "platform/device_key_store.hpp"

namespace hub {

struct ReviewerDeviceIdentity {
  std::string key_id;           // SHA-256 of the DER SubjectPublicKeyInfo, in hexadecimal
  std::string public_key_spki;  // the same DER in Base64
  std::string signature_algorithm;
};
/// Only a pairing may replace a lost key: nothing else tells the service of the new one.
Result<ReviewerDeviceIdentity> get_reviewer_device_public_key(LostKey lost = LostKey::fail);

/// Signs the document's canonical form. The signature is r and s, 32 bytes each, in base64url.
Result<std::string> sign_with_reviewer_device_key(const Json& document);

/// The trimmed text: 1 to 100 characters, none of them a control character.
Result<std::string> validate_device_label(std::string_view text);

/// The host name without its domain, as a device label.
Result<std::string> read_computer_name();

/// The PC's name, when the stored label is empty or still the generic one.
std::optional<std::string> resolve_device_label(std::string_view stored);

}  // namespace hub
