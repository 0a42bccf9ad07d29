#pragma once
// Members of signed documents that several layers read, and the messages with which they are refused.

#include <string>
#include <string_view>

#include "base/json.hpp"

namespace hub {

/// 64 lower-case hexadecimal digits, without the prefix "sha256-" that documents may give.
Result<std::string> normalize_sha256_value(std::string_view value);

/// The profiles that map an archive to several package folders.
bool is_bundle_profile(std::string_view profile);
/// The installation if it has such a profile, else nullptr.
const Json* is_profile_v2_package(const Json* installation);

Result<const Json*> require_manifest_object(const Json& object, std::string_view key);
Result<std::string> require_manifest_string(const Json& object, std::string_view key, std::string_view label);

}  // namespace hub
