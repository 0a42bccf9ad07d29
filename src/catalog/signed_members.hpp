#pragma once
// Reads single members of signed documents. A failure names the member, with a full stop; the caller puts its sentence
// before it.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/digest.hpp"
#include "base/json.hpp"
#include "base/text.hpp"

namespace hub {

using TextRule = bool(std::string_view text);

/// Whether the member is exactly this string.
bool has_text(const Json& object, std::string_view key, std::string_view expected);

bool is_any_text(std::string_view text);
bool is_catalog_identifier(std::string_view text);
/// A normalised relative path within the length and depth limits.
bool is_signed_path(std::string_view text);
bool is_signed_folder_name(std::string_view text);
/// A UUID in its hyphenated form.
bool is_uuid_text(std::string_view text);
/// Not blank, and limited in length.
template <std::size_t max_characters>
bool is_short_text(std::string_view text) {
  return character_count(text) <= max_characters && !trim_white_space(text).empty();
}

/// The largest integer that every JSON parser represents exactly.
inline constexpr std::uint64_t greatest_signed_number = (std::uint64_t{1} << 53) - 1;

Result<std::string> signed_text(const Json& object, std::string_view key, TextRule* rule = is_any_text);
/// An optional member may be absent, but not null.
Result<std::optional<std::string>> optional_signed_text(const Json& object, std::string_view key, TextRule* rule);
Result<void> require_signed_text(const Json& object, std::string_view key, std::string_view expected);
Result<const Json*> signed_object(const Json& object, std::string_view key);
Result<std::uint64_t> signed_number(const Json& object, std::string_view key, std::uint64_t min, std::uint64_t max);
Result<const Json::Array*> signed_list(const Json& object, std::string_view key, std::size_t min, std::size_t max);

/// For a rule that involves several members.
inline Result<void> require_signed(bool good, std::string_view key) {
  if (!good) return fail("{}.", key);
  return {};
}

}  // namespace hub
