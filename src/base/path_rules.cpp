#include "base/path_rules.hpp"

#include <algorithm>
#include <ranges>
#include <unordered_set>

namespace hub {
namespace {

constexpr std::string_view forbidden_in_names = "\"*:<>?|";

bool ends_like_no_windows_name(std::string_view name) { return name.ends_with(' ') || name.ends_with('.'); }

/// What the names of package folders and of documentation folders have in common.
bool is_folder_name(std::string_view name) {
  return !name.empty() && is_valid_utf8(name) && trim_white_space(name) == name && !name.contains("..") &&
         name.find_first_of("/\\") == name.npos && !ends_like_no_windows_name(name) && !has_control_character(name) &&
         name.find_first_of(forbidden_in_names) == name.npos && !is_windows_reserved_name(name);
}

auto components(std::string_view path) {
  return path | std::views::split('/') |
         std::views::transform([](auto part) { return std::string_view(part.begin(), part.end()); });
}

}  // namespace

Result<std::string> validate_package_name(std::string_view name) {
  if (!is_folder_name(name)) return fail("Invalid package name.");
  return std::string(name);
}

bool is_windows_reserved_name(std::string_view name) {
  name = name.substr(0, name.find('.'));
  name = name.substr(0, name.find_last_not_of(' ') + 1);
  const auto device = ascii_lower(name);
  if (device.size() == 4 && device[3] >= '1' && device[3] <= '9')
    return device.starts_with("com") || device.starts_with("lpt");
  return device == "con" || device == "prn" || device == "aux" || device == "nul" || device == "clock$";
}

bool is_safe_path_component(std::string_view component) {
  return !component.empty() && !ends_like_no_windows_name(component) &&
         component.find_first_of(forbidden_in_names) == component.npos && !is_windows_reserved_name(component);
}

std::optional<std::string> normalize_managed_relative_path(std::string_view path) {
  if (!is_valid_utf8(path) || trim_white_space(path) != path || path.contains('\\') || has_control_character(path))
    return {};
  auto composed = to_nfc(path);
  if (!std::ranges::all_of(components(composed), is_safe_path_component)) return {};
  if (composed.empty()) return {};
  return composed;
}

bool is_normalized_path(std::string_view path) { return normalize_managed_relative_path(path) == path; }

std::optional<std::string_view> strip_root_folder_prefix(std::string_view folder, std::string_view path) {
  if (folder == ".") return path;
  if (path.size() <= folder.size() + 1 || !path.starts_with(folder) || path[folder.size()] != '/') return {};
  return path.substr(folder.size() + 1);
}

fs::path join_relative_slash_path(fs::path folder, std::string_view path) {
  for (const auto component : components(path)) folder /= component;
  return folder;
}

Result<std::string> validate_folder_name(std::string_view name, std::string_view label) {
  if (name.size() > 191 || !is_folder_name(name)) return fail("Invalid Creator documentation {}.", label);
  return std::string(name);
}

Result<std::vector<std::string>> check_required_file_paths(const std::vector<std::string>& paths) {
  std::vector<std::string> required;
  std::unordered_set<std::string> seen;
  for (const auto& path : paths) {
    auto normalized = normalize_managed_relative_path(path);
    if (!normalized) return fail("Unsafe required file path: {}.", path);
    if (seen.insert(to_lower(*normalized)).second) required.push_back(*std::move(normalized));
  }
  return required;
}

}  // namespace hub
