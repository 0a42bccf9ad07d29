#pragma once
// Small logs of one JSON object a line, for the user's support: three generations of 256 KiB at most, safe to write
// from several threads and processes at once.

#include <initializer_list>
#include <optional>
#include <string_view>

#include "base/json.hpp"
#include "platform/files.hpp"

namespace hub {

/// Appends the record, its keys in order, and waits for other writers. A log of an older name in the same folder goes
/// unread. Callers go on when this fails.
Result<void> append_support_log_line(const fs::path& log, std::optional<std::string_view> legacy_name, Json record);

/// Lets only known words into a log; any other becomes "unknown".
std::string_view known_word(std::string_view word, std::initializer_list<std::string_view> words);

}  // namespace hub
