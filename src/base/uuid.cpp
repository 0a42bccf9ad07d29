#include "base/uuid.hpp"

#include <sys/random.h>

#include <fmt/format.h>

namespace hub {
namespace {

int hex_value(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

}  // namespace

std::optional<Uuid> parse_uuid(std::string_view text) {
  constexpr std::string_view urn = "urn:uuid:";
  const bool hyphens = text.size() != 32;
  if (text.size() == 38 && text.starts_with('{') && text.ends_with('}')) text = text.substr(1, 36);
  else if (text.size() == 45 && text.starts_with(urn)) text.remove_prefix(urn.size());
  if (text.size() != (hyphens ? 36 : 32)) return {};
  Uuid uuid{};
  std::size_t at = 0;
  for (std::size_t i = 0; i < uuid.size(); ++i) {
    if (hyphens && (i == 4 || i == 6 || i == 8 || i == 10) && text[at++] != '-') return {};
    const int high = hex_value(text[at++]), low = hex_value(text[at++]);
    if (high < 0 || low < 0) return {};
    uuid[i] = static_cast<std::uint8_t>(high << 4 | low);
  }
  return uuid;
}

std::string format_uuid(const Uuid& uuid) {
  std::string text;
  for (std::size_t i = 0; i < uuid.size(); ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    fmt::format_to(std::back_inserter(text), "{:02x}", uuid[i]);
  }
  return text;
}

bool is_canonical_uuid_text(std::string_view text) {
  const auto uuid = parse_uuid(text);
  return uuid && format_uuid(*uuid) == text;
}

Uuid random_uuid() {
  Uuid uuid{};
  // getrandom() never returns fewer than 16 bytes once the pool is initialised.
  while (getrandom(uuid.data(), uuid.size(), 0) != static_cast<ssize_t>(uuid.size())) {
  }
  uuid[6] = static_cast<std::uint8_t>((uuid[6] & 0x0f) | 0x40);
  uuid[8] = static_cast<std::uint8_t>((uuid[8] & 0x3f) | 0x80);
  return uuid;
}

std::string random_uuid_digits() {
  auto digits = format_uuid(random_uuid());
  std::erase(digits, '-');
  return digits;
}

}  // namespace hub
