#include "operations/support_log.hpp"

#include <algorithm>

#include "operations/managed_folder.hpp"
#include "platform/file_lock.hpp"

namespace hub {
namespace {

constexpr std::uint64_t max_generation_bytes = 262'144;
constexpr std::size_t max_line_bytes = 4096;
constexpr std::string_view unable_to_rotate = "Unable to rotate support log: ";

fs::path with_suffix(fs::path path, std::string_view suffix) { return path += suffix; }

/// Nothing when there is no such file.
Result<std::optional<std::uint64_t>> log_size(const fs::path& file) {
  TRY(const auto status, inspect_if_present(file).or_say("Unable to inspect support log: "));
  if (!status) return std::nullopt;
  if (status->kind != EntryKind::file) return fail("Support log must be a regular file.");
  return status->size;
}

Result<void> remove_log(const fs::path& file) {
  TRY(const auto size, log_size(file));
  return size ? remove_file(file).or_say(unable_to_rotate) : Result<void>();
}

Result<void> age_log(const fs::path& from, const fs::path& to) {
  TRY(const auto size, log_size(from));
  return size ? move_no_replace(from, to).or_say(unable_to_rotate) : Result<void>();
}

Result<void> remove_legacy_log(const fs::path& log, std::string_view name) {
  const fs::path only_name = name;
  if (!only_name.has_filename() || only_name.filename() != only_name || name == "." || name == "..")
    return fail("Invalid legacy support log name.");
  if (only_name == log.filename()) return fail("Legacy support log must be separate.");
  for (const char* const generation : {"", ".1", ".2"})
    TRY(remove_log(with_suffix(log.parent_path() / only_name, generation)));
  return {};
}

Result<void> make_room(const fs::path& log, std::size_t for_line) {
  const auto previous = with_suffix(log, ".1"), oldest = with_suffix(log, ".2");
  for (const auto& generation : {log, previous, oldest}) {
    TRY(const auto size, log_size(generation));
    if (size.value_or(0) > max_generation_bytes) TRY(remove_log(generation));
  }
  TRY(const auto size, log_size(log));
  if (size.value_or(0) + for_line <= max_generation_bytes) return {};
  TRY(remove_log(oldest));
  TRY(age_log(previous, oldest));
  return age_log(log, previous);
}

}  // namespace

Result<void> append_support_log_line(const fs::path& log, std::optional<std::string_view> legacy_name, Json record) {
  std::string line;
  write_json(line, sorted_by_key(std::move(record)));
  line += '\n';
  if (line.size() > max_line_bytes) return fail("Support diagnostic exceeds the size limit.");

  const auto folder = log.parent_path();
  if (folder.empty()) return fail("Support log folder is unavailable.");
  TRY(create_folders(folder).or_say("Unable to create support log folder: "));
  TRY(require_real_directory(folder, "Support log folder"));

  const auto lock_file = with_suffix(log, ".lock");
  TRY(log_size(lock_file));
  TRY(const auto lock, FileLock::wait(lock_file, LockMode::exclusive).or_say("Unable to lock support log: "));

  if (legacy_name) TRY(remove_legacy_log(log, *legacy_name));
  TRY(make_room(log, line.size()));
  TRY(auto file, FileWriter::open(log, Opening::append).or_say("Unable to open support log: "));
  TRY(file.write(line).or_say("Unable to write support log: "));
  return file.flush().or_say("Unable to flush support log: ");
}

std::string_view known_word(std::string_view word, std::initializer_list<std::string_view> words) {
  return std::ranges::find(words, word) != words.end() ? word : "unknown";
}

}  // namespace hub
