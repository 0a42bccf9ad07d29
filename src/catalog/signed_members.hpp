#pragma once
// Reads single members of signed documents. A failure names the member, with a full stop; the caller puts its sentence
// before it.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/json.hpp"

namespace hub {

using TextRule = bool(std::string_view text);

bool is_any_text(std::string_view text);
bool is_not_empty(std::string_view text);
bool is_catalog_identifier(std::string_view text);
/// 64 lower-case hexadecimal digits.
bool is_signed_digest(std::string_view text);
/// A path as the archive and the disk have it, needing no change.
bool is_signed_path(std::string_view text);
bool is_signed_folder_name(std::string_view text);

Result<std::string> signed_text(const Json& object, std::string_view key, TextRule* rule = is_any_text);
/// Absent, not null, is what stands for nothing.
Result<std::optional<std::string>> optional_signed_text(const Json& object, std::string_view key, TextRule* rule);
Result<std::uint64_t> signed_number(const Json& object, std::string_view key, std::uint64_t least, std::uint64_t most);
Result<const Json::Array*> signed_list(const Json& object, std::string_view key, std::size_t least, std::size_t most);

/// For a rule that joins several members.
inline Result<void> require_signed(bool good, std::string_view key) {
  if (!good) return fail("{}.", key);
  return {};
}

}  // namespace hub
