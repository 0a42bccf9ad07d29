#pragma once
// Instants as the Hub writes and reads them, always in UTC.

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace hub {

using Instant = std::chrono::sys_time<std::chrono::nanoseconds>;

Instant now();

/// Nothing when the sum lies beyond the last instant, in 2262.
std::optional<Instant> seconds_after(Instant start, std::uint64_t count);

/// 2026-01-15T10:00:00.250+00:00. The fraction has 0, 3, 6 or 9 digits; the offset is never "Z".
std::string format_rfc3339(Instant instant);
std::string now_rfc3339();

/// Any offset and any fraction; nothing when the text is no such date. Dates after 2261 count as its last day.
std::optional<Instant> parse_rfc3339(std::string_view text);

/// Thu, 15 Jan 2026 10:00:00 GMT, as HTTP servers write it. Only that very spelling is read: a wrong weekday is
/// refused.
std::string format_http_date(Instant instant);
std::optional<Instant> parse_http_date(std::string_view text);

/// 17 digits down to the millisecond, for names of folders.
std::string time_stamp_17(Instant instant = now());

std::uint64_t unix_milliseconds(Instant instant = now());

}  // namespace hub
