#include "platform/state_file.hpp"

#include "base/limits.hpp"
#include "platform/system_error.hpp"

namespace hub {
namespace {

template <class T>
Result<T> saying(std::string_view text, Result<T> result) {
  if (!result) return reworded(std::move(result).error(), text);
  return result;
}

Result<void> write_flushed_file(const fs::path& file, Pieces content, const WriteTexts& texts) {
  TRY(auto writer, saying(texts.create, FileWriter::open(file, Opening::replace)));
  for (const auto piece : content) TRY(saying(texts.write, writer.write(piece)));
  TRY(saying(texts.flush, writer.flush()));
  return saying(texts.flush, writer.close());
}

}  // namespace

std::unexpected<Failure> reworded(Failure cause, std::string_view text) {
  if (text.empty() || text.ends_with(": ")) cause.message.insert(0, text);
  else cause.message = text;
  return std::unexpected(std::move(cause));
}

Result<std::string> read_state_file(const fs::path& file, std::size_t max_size, const ReadTexts& texts) {
  if (!texts.not_regular.empty()) {
    TRY(const auto status, saying(texts.inspect, inspect(file)));
    if (status.kind != EntryKind::file) return fail("{}", texts.not_regular);
  }
  auto bytes = read_file(file, max_size);
  if (bytes) return bytes;
  const bool too_large = bytes.error().system_code == EFBIG && !texts.too_large.empty();
  return reworded(bytes.error(), too_large ? texts.too_large : texts.read);
}

Result<Json> read_bounded_json_file(const fs::path& file, std::size_t max_size, std::string_view label) {
  TRY(const auto bytes, read_state_file(file, max_size,
                                        {.inspect = fmt::format("Unable to inspect {}: ", label),
                                         .not_regular = fmt::format("{} must be a regular file.", label),
                                         .too_large = fmt::format("{} exceeds the native size limit.", label),
                                         .read = fmt::format("Unable to read {}: ", label)}));
  if (!is_valid_utf8(bytes)) return fail("{} must be UTF-8 JSON.", label);
  return parse_bounded_json(bytes, max_size, label);
}

std::optional<Json> read_optional_json_document(const fs::path& file) {
  return read_record_file<Json>(file, limits::install_manifest, {}).value_or(std::nullopt);
}

Result<void> publish_file(const fs::path& file, Pieces content, const WriteTexts& texts,
                          std::string_view temporary_name) {
  const auto temporary = temporary_name.empty() ? fs::path(file) += ".tmp" : file.parent_path() / temporary_name;
  auto published = write_flushed_file(temporary, content, texts);
  if (published) published = saying(texts.publish, replace_file_write_through(temporary, file));
  if (!published) ignore(remove_file(temporary), "nothing reads it");
  return published;
}

Result<void> write_state_file(const fs::path& file, Pieces content, std::size_t max_size, const WriteTexts& texts,
                              std::string_view temporary_name) {
  std::size_t size = 0;
  for (const auto piece : content) size += piece.size();
  if (size > max_size) return reworded(system_failure(EFBIG).error(), texts.too_large);
  TRY(saying(texts.folder, create_folders(file.parent_path())));
  return publish_file(file, content, texts, temporary_name);
}

}  // namespace hub
