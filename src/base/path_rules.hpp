#pragma once
// Which untrusted names and paths may be used on disk. Pure checks of text; what is really on disk is checked by
// operations/managed_folder.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.hpp"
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

}  // namespace hub
