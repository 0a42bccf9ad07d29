#pragma once
// Files that are read whole within a size limit, and replaced atomically: after a kill or a power cut such a file holds
// its old content or the new one.
//
// The caller words each failure. A text that is empty or ends in ": " is followed by the cause, any other stands alone.
// The failure keeps its errno either way.

#include "base/record.hpp"
#include "platform/files.hpp"

namespace hub {

/// The failure in the caller's words.
std::unexpected<Failure> reworded(Failure cause, std::string_view text);

// ---- reading -------------------------------------------------------------------------------------------------------

struct ReadTexts {
  /// With `not_regular`, lstat() comes first and a symlink is refused; without it, a symlink is followed.
  std::string_view inspect, not_regular;
  std::string_view too_large, read, invalid;
};

Result<std::string> read_state_file(const fs::path& file, std::size_t max_size, const ReadTexts& texts);

/// Nothing when there is no such file.
template <class T>
Result<std::optional<T>> read_record_file(const fs::path& file, std::size_t max_size, const ReadTexts& texts) {
  auto bytes = read_state_file(file, max_size, texts);
  if (!bytes && is_not_found(bytes.error())) return std::nullopt;
  TRY(const auto text, std::move(bytes));
  auto record = parse_record<T>(text);
  if (!record) return reworded(record.error(), texts.invalid);
  return *std::move(record);
}

/// A JSON file that others may have written; a symlink is refused. The label names it in the messages.
Result<Json> read_bounded_json_file(const fs::path& file, std::size_t max_size, std::string_view label);

/// Nothing for a file that is missing, unreadable, larger than an install manifest may be, or no JSON.
std::optional<Json> read_optional_json_document(const fs::path& file);

// ---- writing -------------------------------------------------------------------------------------------------------

struct WriteTexts {
  std::string_view too_large, folder;  // write_state_file() only
  std::string_view create, write, flush, publish;
};

using Pieces = std::initializer_list<std::string_view>;

/// Writes a temporary file beside `file` and renames it over it; a failure removes it. Its default name, that of `file`
/// with ".tmp", needs the caller to be the only writer.
Result<void> publish_file(const fs::path& file, Pieces content, const WriteTexts& texts = {},
                          std::string_view temporary_name = {});

/// The same after creating the folder. Refuses what a reader with that limit would.
Result<void> write_state_file(const fs::path& file, Pieces content, std::size_t max_size, const WriteTexts& texts,
                              std::string_view temporary_name = {});

}  // namespace hub
