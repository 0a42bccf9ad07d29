#pragma once
// The Ed25519 signature that every catalogue document carries.

#include "base/json.hpp"

namespace hub {

/// Verifies the signature object over the payload's canonical JSON, and returns the digest of those bytes. The label
/// starts each error message.
Result<std::string> verify_creator_signature(const Json& signed_payload, const Json& signature, std::string_view label);

}  // namespace hub
