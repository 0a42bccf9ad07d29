#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace hub {

using Uuid = std::array<std::uint8_t, 16>;

/// 32 digits; the form with hyphens; that in braces; that behind urn:uuid:. Letters of either case.
std::optional<Uuid> parse_uuid(std::string_view text);

/// Lower case, with hyphens.
std::string format_uuid(const Uuid& uuid);

/// Whether the text is spelled as format_uuid() writes it.
bool is_canonical_uuid_text(std::string_view text);

/// Version 4.
Uuid random_uuid();
/// The same as 32 digits without hyphens.
std::string random_uuid_digits();

}  // namespace hub
