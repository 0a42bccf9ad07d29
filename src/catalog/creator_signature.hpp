#pragma once
// The signature under every document of the catalogue.

#include "base/json.hpp"

namespace hub {

/// Checks the signature object over the payload, whose one canonical spelling is what was signed, and gives the digest
/// of those bytes. The label opens the refusals.
Result<std::string> verify_creator_signature(const Json& signed_payload, const Json& signature, std::string_view label);

}  // namespace hub
