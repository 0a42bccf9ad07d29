#pragma once
// Texts are UTF-8. Case and white space follow Unicode, never the process's locale.

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace hub {

namespace fs = std::filesystem;

bool is_valid_utf8(std::string_view text);

/// Without the white space (Unicode White_Space) at both ends.
std::string_view trim_white_space(std::string_view text);
bool has_white_space(std::string_view text);

/// U+0000 to U+001F and U+007F to U+009F.
bool has_control_character(std::string_view text);

std::string to_lower(std::string_view text);
std::string to_nfc(std::string_view text);

/// Two paths with the same key would be one file on a case-insensitive file system.
std::string collision_key(std::string_view path);

std::string ascii_lower(std::string_view text);
bool ascii_case_insensitive_equals(std::string_view a, std::string_view b);

/// 1 to `max_size` bytes, each an ASCII letter, a digit or one of `punctuation`.
bool is_ascii_identifier(std::string_view text, std::string_view punctuation, std::size_t max_size);

/// Decimal digits alone: no sign, no white space, at most 64 bits.
std::optional<std::uint64_t> parse_decimal(std::string_view text);

/// The number of characters (code points).
std::size_t character_count(std::string_view text);

/// A file's name or path as text for people and for JSON: bytes that are not UTF-8 become U+FFFD.
std::string utf8_text(const fs::path& path);

}  // namespace hub
