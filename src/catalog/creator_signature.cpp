#include "catalog/creator_signature.hpp"

#include "base/digest.hpp"
#include "base/settings.hpp"
#include "base/signature.hpp"
#include "catalog/signed_members.hpp"

namespace hub {
namespace {

bool is_signed_by_maker(std::string_view message, std::string_view signature) {
  const auto key_bytes = decode_base64_array<32>(settings::catalog_public_key);
  const auto key = key_bytes ? parse_ed25519_public_key(*key_bytes) : std::nullopt;
  const auto value = decode_base64_array<64>(signature);
  return key && value && verify_ed25519_strict(*key, message, *value);
}

}  // namespace

Result<std::string> verify_creator_signature(const Json& signed_payload, const Json& signature,
                                             std::string_view label) {
  const auto* digest = signature.find<std::string>("signedPayloadSha256");
  const auto* value = signature.find<std::string>("value");
  const auto* members = signature.if_object();
  if (!members || members->size() != 5 || !digest || !value || !has_text(signature, "algorithm", "Ed25519") ||
      !has_text(signature, "canonicalization", "RFC8785") || !has_text(signature, "keyId", settings::catalog_key_id))
    return fail("{} signature contract is not trusted.", label);

  TRY(const auto bytes, canonical_json_bytes(signed_payload));
  if (sha256_lower_hex(bytes) != *digest) return fail("{} signature does not match its payload.", label);
  if (!is_signed_by_maker(bytes, *value)) return fail("{} signature verification failed.", label);
  return *digest;
}

}  // namespace hub
