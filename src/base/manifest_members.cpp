#include "base/manifest_members.hpp"

#include "base/digest.hpp"
#include "base/text.hpp"

namespace hub {

Result<std::string> normalize_sha256_value(std::string_view value) {
  constexpr std::string_view prefix = "sha256-";
  value = trim_white_space(value);
  while (value.starts_with(prefix)) value.remove_prefix(prefix.size());
  auto digits = ascii_lower(value);
  if (!is_sha256_hex(digits)) return fail("Invalid SHA-256 value.");
  return digits;
}

bool is_bundle_profile(std::string_view profile) { return profile == "tvpkg-2" || profile == "install-recipe-2"; }

const Json* is_profile_v2_package(const Json* installation) {
  const auto* name = installation ? installation->find<std::string>("profile") : nullptr;
  return name && is_bundle_profile(*name) ? installation : nullptr;
}

Result<const Json*> require_manifest_object(const Json& object, std::string_view key) {
  const auto* member = object.find(key);
  if (!member || !member->if_object()) return fail("{}.{} must be an object.", "Canonical manifest", key);
  return member;
}

Result<std::string> require_manifest_string(const Json& object, std::string_view key, std::string_view label) {
  const auto* text = object.find<std::string>(key);
  if (!text || text->empty() || trim_white_space(*text) != *text)
    return fail("{}.{} must be a non-empty trimmed string.", label, key);
  return *text;
}

}  // namespace hub
