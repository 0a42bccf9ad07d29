#include "platform/zip_archive.hpp"

#include <algorithm>
#include <optional>

#include <libdeflate.h>
#include <unicode/unistr.h>
#include <zlib.h>

#include "base/text.hpp"
#include "platform/system_error.hpp"

namespace hub {
namespace {

// Entries up to this size are inflated in one call (libdeflate), which is much faster. Larger ones are streamed (zlib),
// to bound memory.
constexpr std::size_t max_one_shot_size = 8 << 20;
constexpr std::size_t block_size = 256 << 10;
constexpr std::size_t peek_size = 512;

// Record layouts: APPNOTE.TXT, 4.3.7 to 4.3.16; extra fields: 4.5.3 and 4.6.9.
constexpr std::size_t local_size = 30, entry_size = 46, zip64_end_size = 56, locator_size = 20, end_size = 22,
                      max_comment_size = 0xFFFF;
constexpr std::uint64_t in_extra_field = 0xFFFFFFFF;  // stands for a number that needs 64 bits

std::uint64_t little_endian(std::string_view record, std::size_t offset, std::size_t size) {
  std::uint64_t number = 0;
  while (size--) number = number << 8 | static_cast<unsigned char>(record[offset + size]);
  return number;
}

/// Reads small records out of larger pieces of the file.
struct RecordReader {
  const FileReader& file;
  std::uint64_t file_size;
  std::size_t piece_size;
  std::uint64_t start = 0;
  std::string piece = {};

  bool has(std::uint64_t offset, std::uint64_t size) const { return offset <= file_size && size <= file_size - offset; }

  /// The bytes hold until the next call.
  Result<std::string_view> read(std::uint64_t offset, std::size_t size) {
    if (!has(offset, size)) return fail("Not a zip archive");
    if (offset < start || offset + size > start + piece.size()) {
      start = offset;
      piece.resize(std::min<std::uint64_t>(std::max(size, piece_size), file_size - offset));
      TRY(const auto got, file.read_at(offset, piece.data(), piece.size()));
      if (got < piece.size()) return fail("The archive was cut off");
    }
    return std::string_view(piece).substr(offset - start, size);
  }
};

struct Directory {
  std::uint64_t start, size, count;
  bool zip64;
};

/// The last end record counts: a nested archive may have one as well.
Result<std::uint64_t> find_end_record(RecordReader& records) {
  const auto tail_size = std::min<std::uint64_t>(records.file_size, end_size + max_comment_size);
  const auto tail_start = records.file_size - tail_size;
  TRY(const auto tail, records.read(tail_start, tail_size));
  for (auto end = tail.size(); end >= end_size; --end) {
    const auto start = end - end_size;
    if (tail.substr(start).starts_with("PK\5\6") && little_endian(tail, start + 20, 2) <= tail.size() - end)
      return tail_start + start;
  }
  return fail("Not a zip archive");
}

/// Where the ZIP64 end record is, if the archive has one.
Result<std::optional<std::uint64_t>> find_zip64_end(RecordReader& records, std::uint64_t end) {
  if (end < locator_size) return std::nullopt;
  TRY(const auto locator, records.read(end - locator_size, locator_size));
  if (!locator.starts_with("PK\6\7")) return std::nullopt;
  if (little_endian(locator, 4, 4) != 0) return fail("It is split over several disks");
  return little_endian(locator, 8, 8);
}

Result<Directory> find_directory(RecordReader& records) {
  TRY(auto end, find_end_record(records));
  TRY(const auto zip64_end, find_zip64_end(records, end));
  const bool zip64 = zip64_end.has_value();
  end = zip64_end.value_or(end);
  TRY(const auto record, records.read(end, zip64 ? zip64_end_size : end_size));
  if (!record.starts_with(zip64 ? "PK\6\6" : "PK\5\6")) return fail("Not a zip archive");

  // Both records hold the same fields in the same order.
  std::size_t position = zip64 ? 16 : 4;
  const auto next = [&](std::size_t size) {
    position += size;
    return little_endian(record, position - size, size);
  };
  const std::size_t number = zip64 ? 8 : 4, counter = zip64 ? 8 : 2;
  const auto disks = next(number), count_on_this_disk = next(counter), count = next(counter);
  if (disks != 0 || count_on_this_disk != count) return fail("It is split over several disks");
  const auto size = next(number), start = next(number);
  if (start > end || size > end - start) return fail("Not a zip archive");
  return Directory{start, size, count, zip64};
}

std::string from_code_page_437(std::string_view text) {
  static constexpr std::u16string_view upper_half =
      u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀"
      u"αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";
  icu::UnicodeString converted;
  for (const unsigned char byte : text) converted += byte < 0x80 ? char16_t{byte} : upper_half[byte - 0x80];
  std::string utf8;
  return converted.toUTF8String(utf8);
}

/// The numbers that need 64 bits, and the Unicode name that some packers add to one in another encoding. Only the first
/// such name counts: each is checked against the whole old one. False when the fields are damaged.
bool apply_extra_fields(std::string_view fields, ZipEntry& entry, std::string& name) {
  const auto numbers = {&entry.size, &entry.packed_size, &entry.start};
  bool numbers_missing = std::ranges::any_of(numbers, [](const auto* number) { return *number == in_extra_field; });
  bool has_unicode_name = false;
  while (fields.size() >= 4) {
    const auto id = little_endian(fields, 0, 2), size = little_endian(fields, 2, 2);
    fields.remove_prefix(4);
    if (size > fields.size()) return false;
    auto field = fields.substr(0, size);
    fields.remove_prefix(size);
    if (id == 1 && numbers_missing) {
      numbers_missing = false;
      for (auto* const number : numbers) {
        if (*number != in_extra_field) continue;
        if (field.size() < 8) return false;
        *number = little_endian(field, 0, 8);
        field.remove_prefix(8);
      }
    } else if (id == 0x7075 && !std::exchange(has_unicode_name, true) && field.size() > 5 && field[0] == 1 &&
               is_valid_utf8(field.substr(5)) &&
               little_endian(field, 1, 4) == libdeflate_crc32(0, name.data(), name.size())) {
      name = field.substr(5);
    }
  }
  return !numbers_missing && fields.find_first_not_of('\0') == fields.npos;  // some packers pad them
}

/// `record` ends with the extra fields.
Result<ZipEntry> read_entry(std::string_view record, std::string& name) {
  const auto flags = little_endian(record, 8, 2), method = little_endian(record, 10, 2);
  ZipEntry entry{.size = little_endian(record, 24, 4),
                 .packed_size = little_endian(record, 20, 4),
                 .start = little_endian(record, 42, 4),
                 .checksum = static_cast<std::uint32_t>(little_endian(record, 16, 4)),
                 .deflated = method == 8,
                 .link = (little_endian(record, 40, 2) & 0xA000) == 0xA000};
  if (flags & 1) entry.unreadable_reason = "Password required to read it";
  else if (method != 0 && method != 8) entry.unreadable_reason = "Compression method not supported";

  const auto name_size = little_endian(record, 28, 2);
  name = record.substr(entry_size, name_size);
  const bool says_utf8 = flags & 0x800;
  if ((says_utf8 && !is_valid_utf8(name)) || !apply_extra_fields(record.substr(entry_size + name_size), entry, name))
    return fail("Its directory is damaged");
  if (!says_utf8 && !is_valid_utf8(name)) name = from_code_page_437(name);
  return entry;
}

/// Moves the entry's start from its local header to its data.
Result<void> find_data(RecordReader& records, ZipEntry& entry) {
  if (entry.unreadable_reason || !entry.packed_size) return {};
  entry.unreadable_reason = "Its bytes are missing";
  if (!records.has(entry.start, local_size)) return {};
  TRY(const auto header, records.read(entry.start, local_size));
  if (!header.starts_with("PK\3\4")) return {};
  entry.start += local_size + little_endian(header, 26, 2) + little_endian(header, 28, 2);
  if (records.has(entry.start, entry.packed_size)) entry.unreadable_reason = nullptr;
  return {};
}

/// Grows and is never cleared: touching fresh memory costs more than unpacking into it.
class Buffer {
 public:
  char* at_least(std::size_t size) {
    if (size > size_) {
      bytes_.reset();
      size_ = std::max(size, 2 * size_);
      bytes_ = std::make_unique_for_overwrite<char[]>(size_);
    }
    return bytes_.get();
  }

 private:
  std::unique_ptr<char[]> bytes_;
  std::size_t size_ = 0;
};

}  // namespace

Result<ZipArchive> ZipArchive::open(FileReader file, std::uint64_t max_entries) {
  ZipArchive archive(std::move(file));
  TRY(const auto status, archive.file_.status());
  RecordReader records{archive.file_, status.size, 64 << 10}, headers{archive.file_, status.size, peek_size};
  TRY(const auto directory, find_directory(records));
  const auto end = directory.start + directory.size;
  std::uint64_t unclaimed = status.size;
  for (auto offset = directory.start; offset < end;) {
    if (archive.entries_.size() == max_entries) return system_failure(E2BIG);
    TRY(auto record, records.read(offset, entry_size));
    const auto size = entry_size + little_endian(record, 28, 2) + little_endian(record, 30, 2);
    const auto comment_size = little_endian(record, 32, 2);
    if (!record.starts_with("PK\1\2") || size + comment_size > end - offset) return fail("Its directory is damaged");
    TRY(record, records.read(offset, size));
    offset += size + comment_size;

    auto& name = archive.names_.emplace_back();
    TRY(auto entry, read_entry(record, name));
    TRY(find_data(headers, entry));
    entry.name = name;
    // Overlapping entries make a ZIP bomb: one gigabyte could be unpacked a hundred thousand times.
    if (entry.packed_size > unclaimed) return fail("Its entries overlap");
    unclaimed -= entry.packed_size;
    archive.entries_.push_back(entry);
  }
  // Without ZIP64, some packers write the count modulo 65,536.
  const auto count = archive.entries_.size();
  if ((directory.zip64 ? count : count % 0x10000) != directory.count) return fail("Its directory is damaged");
  return archive;
}

const ZipEntry* ZipArchive::find(std::string_view name) const {
  const auto found = std::ranges::find(entries_, name, &ZipEntry::name);
  return found == entries_.end() ? nullptr : std::to_address(found);
}

struct ZipReader::State {
  explicit State(const FileReader& archive) : file(archive) { inflateInit2(&stream, -MAX_WBITS); }
  State(const State&) = delete;
  ~State() {
    inflateEnd(&stream);
    libdeflate_free_decompressor(unpacker);
  }

  const FileReader& file;
  const ZipEntry* entry = nullptr;
  std::uint64_t position = 0, left = 0;  // of the packed bytes that were not read yet
  std::uint32_t checksum = 0;
  bool ended = true;
  Buffer packed, content;
  z_stream stream{};
  libdeflate_decompressor* unpacker = libdeflate_alloc_decompressor();

  void begin(const ZipEntry& next) {
    entry = &next;
    position = next.start;
    left = next.packed_size;
    checksum = 0;
    ended = !left;
    inflateReset(&stream);
    stream.avail_in = 0;
  }

  Result<std::string_view> read_packed(std::uint64_t max_size) {
    const auto size = static_cast<std::size_t>(std::min(max_size, left));
    char* const bytes = packed.at_least(size);
    TRY(const auto got, file.read_at(position, bytes, size));
    if (got < size) return fail("The archive was cut off");
    position += size;
    left -= size;
    return std::string_view(bytes, size);
  }

  void feed(std::string_view bytes) {
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = static_cast<uInt>(bytes.size());
  }

  /// Up to `max_size` unpacked bytes; fewer only at the end.
  Result<std::string_view> inflate_piece(std::size_t max_size, std::size_t step) {
    char* const bytes = content.at_least(max_size);
    stream.next_out = reinterpret_cast<Bytef*>(bytes);
    stream.avail_out = static_cast<uInt>(max_size);
    while (stream.avail_out && !ended) {
      if (!stream.avail_in && left) {
        TRY(const auto more, read_packed(step));
        feed(more);
      }
      const int status = inflate(&stream, Z_NO_FLUSH);
      if (status == Z_STREAM_END) ended = true;
      else if (status != Z_OK) return fail("Its compressed data is damaged");
    }
    return std::string_view(bytes, max_size - stream.avail_out);
  }

  Result<std::string_view> next_piece() {
    if (!entry->deflated) {
      ended = !left;
      return read_packed(block_size);
    }
    if (position == entry->start && entry->size <= max_one_shot_size && entry->packed_size <= max_one_shot_size) {
      TRY(const auto all, read_packed(max_one_shot_size));
      char* const bytes = content.at_least(entry->size);
      std::size_t size = 0;
      const auto outcome = libdeflate_deflate_decompress(unpacker, all.data(), all.size(), bytes, entry->size, &size);
      if (outcome == LIBDEFLATE_SUCCESS && size == entry->size) {
        ended = true;
        return std::string_view(bytes, size);
      }
      feed(all);  // the size differs from the declared one, or the data is damaged: the streaming path tells which
    }
    return inflate_piece(block_size, block_size);
  }
};

ZipReader::ZipReader(const ZipArchive& archive) : state_(std::make_unique<State>(archive.file())) {}
ZipReader::ZipReader(ZipReader&&) noexcept = default;
ZipReader::~ZipReader() = default;

Result<void> ZipReader::open(const ZipEntry& entry) {
  if (entry.unreadable_reason) return fail("{}", entry.unreadable_reason);
  state_->begin(entry);
  return {};
}

Result<std::string_view> ZipReader::next() {
  std::string_view piece;
  if (!state_->ended) {
    TRY(piece, state_->next_piece());
    state_->checksum = libdeflate_crc32(state_->checksum, piece.data(), piece.size());
  }
  if (piece.empty() && state_->checksum != state_->entry->checksum) return fail("Its checksum is wrong");
  return piece;
}

Result<std::string_view> ZipReader::peek(const ZipEntry& entry, std::size_t max_size) {
  TRY(open(entry));
  if (entry.deflated) return state_->inflate_piece(max_size, peek_size);
  return state_->read_packed(max_size);
}

}  // namespace hub
