#include "platform/zip_archive.hpp"

#include <algorithm>

#include <libdeflate.h>
#include <zip.h>
#include <zlib.h>

#include "platform/system_error.hpp"

namespace hub {
namespace {

// Entries up to this size are inflated in one call (libdeflate), which is much faster. Larger ones are streamed (zlib),
// to bound memory.
constexpr std::size_t max_one_shot_size = 8 << 20;
constexpr std::size_t block_size = 256 << 10;
constexpr std::size_t peek_size = 512;

/// The archive file as a libzip source. libzip does not expose an entry's data offset, so it is taken from the first
/// read.
struct Source {
  const FileReader& file;
  std::uint64_t size = 0, position = 0, last_read = 0;
  zip_error_t error{};
  std::vector<char> ahead = std::vector<char>(16 << 10);  // libzip reads a few bytes at a time
  std::uint64_t ahead_from = 0, ahead_to = 0;
  std::string trailer;  // appears after the file's last byte; see open_directory

  Result<std::size_t> read(char* to, std::size_t length) {
    if (position >= size) return trailer.copy(to, length, std::min(position - size, trailer.size()));
    if (length > ahead.size()) return file.read_at(position, to, length);
    if (position < ahead_from || position + length > ahead_to) {
      TRY(const auto got, file.read_at(position, ahead.data(), ahead.size()));
      ahead_from = position;
      ahead_to = position + got;
    }
    const auto size_here = std::min<std::size_t>(length, ahead_to - position);
    std::copy_n(ahead.data() + (position - ahead_from), size_here, to);
    return size_here;
  }

  zip_int64_t report_error(int code, int system_code) {
    zip_error_set(&error, code, system_code);
    return -1;
  }

  static zip_int64_t serve(void* state, void* data, zip_uint64_t length, zip_source_cmd_t command) {
    return static_cast<Source*>(state)->serve(data, length, command);
  }

  zip_int64_t serve(void* data, zip_uint64_t length, zip_source_cmd_t command) {
    switch (command) {
      case ZIP_SOURCE_SUPPORTS:
        return ZIP_SOURCE_SUPPORTS_SEEKABLE;
      case ZIP_SOURCE_OPEN:
        position = 0;
        return 0;
      case ZIP_SOURCE_READ: {
        last_read = position;
        const auto got = read(static_cast<char*>(data), length);
        if (!got) return report_error(ZIP_ER_READ, got.error().system_code);
        position += *got;
        return static_cast<zip_int64_t>(*got);
      }
      case ZIP_SOURCE_SEEK: {
        const auto to = zip_source_seek_compute_offset(position, size + trailer.size(), data, length, &error);
        if (to < 0) return -1;
        position = static_cast<std::uint64_t>(to);
        return 0;
      }
      case ZIP_SOURCE_TELL:
        return static_cast<zip_int64_t>(position);
      case ZIP_SOURCE_STAT: {
        auto* const found = static_cast<zip_stat_t*>(data);
        zip_stat_init(found);
        found->size = size + trailer.size();
        found->valid = ZIP_STAT_SIZE;
        return sizeof *found;
      }
      case ZIP_SOURCE_ERROR:
        return zip_error_to_data(&error, data, length);
      case ZIP_SOURCE_CLOSE:
      case ZIP_SOURCE_FREE:
        return 0;
      default:
        return report_error(ZIP_ER_OPNOTSUPP, 0);
    }
  }
};

using Zip = std::unique_ptr<zip_t, decltype([](zip_t* zip) { zip_discard(zip); })>;
using ZipFile = std::unique_ptr<zip_file_t, decltype([](zip_file_t* file) { zip_fclose(file); })>;

// Record layouts: APPNOTE.TXT, 4.3.12 to 4.3.16.
constexpr std::size_t entry_size = 46, zip64_end_size = 56, locator_size = 20, end_size = 22, max_comment_size = 0xFFFF;
constexpr std::size_t end_search_size = locator_size + end_size + max_comment_size;

/// Padded with zeros past the end of the file.
Result<std::string> read_bytes(Source& source, std::uint64_t offset, std::size_t size) {
  std::string bytes(size, '\0');
  source.position = offset;
  TRY(source.read(bytes.data(), size));
  return bytes;
}

std::uint64_t little_endian(std::string_view record, std::size_t offset, std::size_t size) {
  std::uint64_t number = 0;
  while (size--) number = number << 8 | static_cast<unsigned char>(record[offset + size]);
  return number;
}

/// The last end-of-central-directory record, without its comment, preceded by its ZIP64 locator if it has one.
Result<std::string> read_end_record(Source& source) {
  const auto tail_size = std::min(source.size, end_search_size);
  TRY(const auto tail, read_bytes(source, source.size - tail_size, tail_size));
  for (auto end = tail.size(); end >= end_size; --end) {
    const auto start = end - end_size;
    if (tail.compare(start, 4, "PK\5\6") != 0 || little_endian(tail, end - 2, 2) > tail.size() - end) continue;
    const bool is_zip64 = start >= locator_size && tail.compare(start - locator_size, 4, "PK\6\7") == 0;
    const auto from = is_zip64 ? start - locator_size : start;
    return tail.substr(from, end - 2 - from) + std::string(2, '\0');
  }
  return fail("Not a zip archive");
}

/// libzip loads the whole directory, even beyond the declared count, at about 300 bytes for each entry.
Result<void> check_entry_count(Source& source, std::string_view end_record, std::uint64_t max_entries) {
  auto offset = little_endian(end_record, 16, 4);
  if (end_record.size() > end_size) {
    TRY(const auto zip64_end, read_bytes(source, little_endian(end_record, 8, 8), zip64_end_size));
    if (!zip64_end.starts_with("PK\6\6")) return fail("Not a zip archive");
    if (little_endian(zip64_end, 32, 8) > max_entries) return system_failure(E2BIG);
    offset = little_endian(zip64_end, 48, 8);
  }
  for (std::uint64_t count = 0; count <= max_entries; ++count) {
    TRY(const auto entry, read_bytes(source, offset, entry_size));
    if (!entry.starts_with("PK\1\2")) return {};
    offset += entry_size + little_endian(entry, 28, 2) + little_endian(entry, 30, 2) + little_endian(entry, 32, 2);
  }
  return system_failure(E2BIG);
}

Result<Zip> open_directory(Source& source, std::uint64_t max_entries) {
  TRY(const auto end_record, read_end_record(source));
  TRY(check_entry_count(source, end_record, max_entries));
  // libzip loads a directory for every end record in the last 64 KiB and may prefer that of a nested archive. Padding
  // pushes them all out of its sight, and a copy of the last one follows.
  source.trailer = std::string(end_search_size, '\0') + end_record;
  zip_error_t error;
  zip_error_init(&error);
  auto* const from = zip_source_function_create(&Source::serve, &source, &error);
  Zip zip(from ? zip_open_from_source(from, ZIP_RDONLY, &error) : nullptr);
  source.trailer = {};
  if (zip) return zip;
  if (from) zip_source_free(from);
  const auto refused = fail("{}", zip_error_strerror(&error));
  zip_error_fini(&error);
  return refused;
}

std::string_view name_of(zip_t* zip, zip_uint64_t index) {
  const char* name = zip_get_name(zip, index, ZIP_FL_ENC_RAW);
  if (name && !is_valid_utf8(name)) name = zip_get_name(zip, index, ZIP_FL_ENC_GUESS);  // code page 437
  return name ? name : "";
}

/// Finds the entry's data behind its local header. Returns why it is unreadable, if it is.
const char* locate(zip_t* zip, zip_uint64_t index, const zip_stat_t& found, const Source& source, ZipEntry& entry) {
  if (found.encryption_method != ZIP_EM_NONE) return "Password required to read it";
  if (found.comp_method != ZIP_CM_DEFLATE && found.comp_method != ZIP_CM_STORE)
    return "Compression method not supported";
  const ZipFile file(zip_fopen_index(zip, index, ZIP_FL_COMPRESSED));
  if (file && !found.comp_size) return nullptr;
  char first;
  if (!file || zip_fread(file.get(), &first, 1) != 1) return "Its bytes are missing";
  entry.start = source.last_read;
  return found.comp_size > source.size - entry.start ? "Its bytes are missing" : nullptr;
}

ZipEntry describe(zip_t* zip, zip_uint64_t index, const Source& source) {
  zip_stat_t found;
  if (zip_stat_index(zip, index, 0, &found) != 0) return {.unreadable_reason = "Damaged directory entry"};
  zip_uint8_t system;
  zip_uint32_t attributes = 0;
  zip_file_get_external_attributes(zip, index, 0, &system, &attributes);
  ZipEntry entry{.size = found.size,
                 .packed_size = found.comp_size,
                 .checksum = found.crc,
                 .deflated = found.comp_method == ZIP_CM_DEFLATE,
                 .link = (attributes >> 16 & 0xA000) == 0xA000};
  entry.unreadable_reason = locate(zip, index, found, source, entry);
  return entry;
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
  Source source{archive.file_, status.size};
  TRY(const auto zip, open_directory(source, max_entries));
  const auto count = static_cast<zip_uint64_t>(zip_get_num_entries(zip.get(), 0));
  if (count > max_entries) return system_failure(E2BIG);

  std::size_t name_bytes = 0;
  for (zip_uint64_t i = 0; i < count; ++i) name_bytes += name_of(zip.get(), i).size();
  archive.names_.reserve(name_bytes);
  archive.entries_.reserve(count);
  std::uint64_t unclaimed = status.size;
  for (zip_uint64_t i = 0; i < count; ++i) {
    auto& entry = archive.entries_.emplace_back(describe(zip.get(), i, source));
    const auto name = name_of(zip.get(), i);
    const auto at = archive.names_.insert(archive.names_.end(), name.begin(), name.end());
    entry.name = {std::to_address(at), name.size()};
    // Overlapping entries make a ZIP bomb: one gigabyte could be unpacked a hundred thousand times.
    if (entry.packed_size > unclaimed) return fail("Its entries overlap");
    unclaimed -= entry.packed_size;
  }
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
