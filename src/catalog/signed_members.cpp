#include "catalog/signed_members.hpp"

#include <algorithm>
#include <ranges>

#include "base/path_rules.hpp"
#include "base/uuid.hpp"

namespace hub {

bool has_text(const Json& object, std::string_view key, std::string_view expected) {
  const auto* text = object.find<std::string>(key);
  return text && *text == expected;
}

bool is_any_text(std::string_view) { return true; }

bool is_catalog_identifier(std::string_view text) {
  return is_ascii_identifier(text, "._-", 191) && is_ascii_identifier(text.substr(0, 1), "", 1);
}

bool is_signed_path(std::string_view text) {
  if (text.size() > 240 || std::ranges::count(text, '/') >= 32 || !is_normalized_path(text)) return false;
  return std::ranges::none_of(text | std::views::split('/'), [](auto part) {
    const std::string_view component(part.begin(), part.end());
    return trim_white_space(component).data() != component.data();
  });
}

bool is_signed_folder_name(std::string_view text) {
  return text.size() <= 191 && !text.contains('/') && is_signed_path(text) && validate_package_name(text);
}

bool is_uuid_text(std::string_view text) { return text.size() == 36 && parse_uuid(text); }

Result<std::string> signed_text(const Json& object, std::string_view key, TextRule* rule) {
  const auto* text = object.find<std::string>(key);
  TRY(require_signed(text && rule(*text), key));
  return *text;
}

Result<std::optional<std::string>> optional_signed_text(const Json& object, std::string_view key, TextRule* rule) {
  if (!object.find(key)) return std::nullopt;
  TRY(auto text, signed_text(object, key, rule));
  return text;
}

Result<void> require_signed_text(const Json& object, std::string_view key, std::string_view expected) {
  return require_signed(has_text(object, key, expected), key);
}

Result<const Json*> signed_object(const Json& object, std::string_view key) {
  TRY(require_signed(object.find<Json::Object>(key), key));
  return object.find(key);
}

Result<std::uint64_t> signed_number(const Json& object, std::string_view key, std::uint64_t min, std::uint64_t max) {
  const auto* number = object.find<std::uint64_t>(key);
  TRY(require_signed(number && *number >= min && *number <= max, key));
  return *number;
}

Result<const Json::Array*> signed_list(const Json& object, std::string_view key, std::size_t min, std::size_t max) {
  const auto* list = object.find<Json::Array>(key);
  TRY(require_signed(list && list->size() >= min && list->size() <= max, key));
  return list;
}

}  // namespace hub
