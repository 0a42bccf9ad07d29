#pragma once
// Which untrusted names and paths may be used on disk. Pure checks of text; what is really on disk is checked by
// operations/managed_folder.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.hpp"
#include "base/text.hpp"

namespace hub {

/// The name of one folder in a Community folder: never changed, only accepted or refused.
Result<std::string> validate_package_name(std::string_view name);

bool is_windows_reserved_name(std::string_view name);
bool is_safe_path_component(std::string_view component);

/// The NFC form of a "/" path below a package folder; nothing when it is not acceptable.
std::optional<std::string> normalize_managed_relative_path(std::string_view path);
/// Acceptable, and already in that form.
bool is_normalized_path(std::string_view path);

/// The path inside a folder, "." being the whole of what paths are relative to; nothing when it lies elsewhere.
std::optional<std::string_view> strip_root_folder_prefix(std::string_view folder, std::string_view path);

fs::path join_relative_slash_path(fs::path folder, std::string_view path);

/// A folder level of the documentation store; the label says which.
Result<std::string> validate_folder_name(std::string_view name, std::string_view label);

Result<std::vector<std::string>> check_required_file_paths(const std::vector<std::string>& paths);

/// 64 lower-case hexadecimal digits, without the prefix "sha256-" that documents may give.
Result<std::string> normalize_sha256_value(std::string_view value);

/// The profiles that map an archive to several package folders.
bool is_bundle_profile(std::string_view profile);
/// The installation if it has such a profile, else nullptr.
const Json* is_profile_v2_package(const Json* installation);

// Members of signed documents, with their user-visible error messages.
Result<const Json*> require_manifest_object(const Json& object, std::string_view key);
Result<std::string> require_manifest_string(const Json& object, std::string_view key, std::string_view label);

}  // namespace hub
