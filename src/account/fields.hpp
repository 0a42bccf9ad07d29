#pragma once
// Checks for the fields of the account service's records. The label names the field and opens the failure.

#include <chrono>
#include <string>
#include <string_view>

#include "base/result.hpp"
#include "base/time.hpp"

namespace hub {

/// The trimmed text: 1 to `max_size` bytes, without control characters.
Result<std::string> validate_bounded_text_field(std::string_view text, std::string_view label, std::size_t max_size);

/// 1 to 128 ASCII letters, digits, "_" and "-", so that the id is safe as a path segment.
Result<void> validate_device_identity(std::string_view text);

/// Lower case with hyphens; any other spelling of a UUID "is not canonical".
Result<void> require_canonical_uuid(std::string_view text, std::string_view label);

/// 64 lower-case hexadecimal digits.
Result<void> validate_sha256_hex(std::string_view text, std::string_view label);

/// An RFC 3339 time after now, by at most `window`.
Result<Instant> check_timestamp_window(std::string_view text, std::string_view label, std::chrono::seconds window,
                                       Instant current = now());
/// An RFC 3339 time that lies ahead by no more than clocks may differ.
Result<Instant> check_timestamp_not_future(std::string_view text, std::string_view label, Instant current = now());

/// How far the service's clock may differ from this PC's.
inline constexpr std::chrono::seconds clock_tolerance{300};

}  // namespace hub
