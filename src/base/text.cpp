#include "base/text.hpp"

#include <algorithm>
#include <charconv>

#include <unicode/casemap.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace hub {
namespace {

bool is_ascii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }

icu::StringPiece piece(std::string_view text) { return {text.data(), static_cast<std::int32_t>(text.size())}; }

}  // namespace

bool is_valid_utf8(std::string_view text) {
  if (is_ascii(text)) return true;
  for (std::size_t i = 0; i < text.size();) {
    UChar32 c;
    U8_NEXT(text, i, text.size(), c);
    if (c < 0) return false;
  }
  return true;
}

std::string_view trim_white_space(std::string_view text) {
  const char* bytes = text.data();
  std::int32_t start = 0, end = static_cast<std::int32_t>(text.size());
  UChar32 c;
  for (auto next = start; start < end; start = next) {
    U8_NEXT(bytes, next, end, c);
    if (c < 0 || !u_isUWhiteSpace(c)) break;
  }
  for (auto last = end; start < end; end = last) {
    U8_PREV(bytes, start, last, c);
    if (c < 0 || !u_isUWhiteSpace(c)) break;
  }
  return {bytes + start, bytes + end};
}

bool has_white_space(std::string_view text) {
  for (std::size_t i = 0; i < text.size();) {
    UChar32 c;
    U8_NEXT(text, i, text.size(), c);
    if (u_isUWhiteSpace(c)) return true;
  }
  return false;
}

bool has_control_character(std::string_view text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto c = static_cast<unsigned char>(text[i]);
    if (c < 0x20 || c == 0x7f) return true;
    if (c == 0xc2 && i + 1 < text.size() && static_cast<unsigned char>(text[i + 1]) < 0xa0) return true;
  }
  return false;
}

std::string to_lower(std::string_view text) {
  if (is_ascii(text)) return ascii_lower(text);
  std::string lowered;
  icu::StringByteSink<std::string> sink(&lowered, static_cast<std::int32_t>(text.size()));
  UErrorCode error = U_ZERO_ERROR;
  icu::CaseMap::utf8ToLower("", 0, piece(text), sink, nullptr, error);
  return U_SUCCESS(error) ? lowered : std::string(text);
}

std::string to_nfc(std::string_view text) {
  if (is_ascii(text)) return std::string(text);
  std::string composed;
  icu::StringByteSink<std::string> sink(&composed, static_cast<std::int32_t>(text.size()));
  UErrorCode error = U_ZERO_ERROR;
  // Static, so that ThreadSanitizer sees the one-time initialisation, which it cannot see inside ICU.
  static const auto* const nfc = icu::Normalizer2::getNFCInstance(error);
  if (!nfc) return std::string(text);
  nfc->normalizeUTF8(0, piece(text), sink, nullptr, error);
  return U_SUCCESS(error) ? composed : std::string(text);
}

std::string collision_key(std::string_view path) { return to_lower(to_nfc(path)); }

std::string ascii_lower(std::string_view text) {
  std::string lowered(text);
  std::ranges::transform(lowered, lowered.begin(), lower);
  return lowered;
}

bool ascii_case_insensitive_equals(std::string_view a, std::string_view b) {
  if (a.size() != b.size()) return false;
  constexpr std::size_t block = 16;  // branch-free, so that the compiler vectorises it
  std::size_t i = 0;
  for (; i + block <= a.size(); i += block) {
    int different = 0;
    for (std::size_t j = 0; j < block; ++j) different |= lower(a[i + j]) ^ lower(b[i + j]);
    if (different) return false;
  }
  for (; i < a.size(); ++i)
    if (lower(a[i]) != lower(b[i])) return false;
  return true;
}

bool is_ascii_identifier(std::string_view text, std::string_view punctuation, std::size_t max_size) {
  return !text.empty() && text.size() <= max_size && std::ranges::all_of(text, [&](char c) {
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || punctuation.contains(c);
  });
}

std::optional<std::uint64_t> parse_decimal(std::string_view text) {
  std::uint64_t number = 0;
  const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
  if (error != std::errc() || end != text.end()) return {};
  return number;
}

std::size_t character_count(std::string_view text) {
  return static_cast<std::size_t>(
      std::ranges::count_if(text, [](char c) { return (static_cast<unsigned char>(c) & 0xc0) != 0x80; }));
}

std::string utf8_text(const fs::path& path) {
  const std::string& bytes = path.native();
  if (is_valid_utf8(bytes)) return bytes;
  std::string text;
  for (std::size_t i = 0; i < bytes.size();) {
    const auto start = i;
    UChar32 c;
    U8_NEXT(bytes, i, bytes.size(), c);
    if (c < 0) text += "\uFFFD";
    else text.append(bytes, start, i - start);
  }
  return text;
}

}  // namespace hub
