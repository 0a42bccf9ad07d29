#pragma once
// ZIP archives, read by any number of threads at once. An entry tells what the archive's directory declares; what it
// really holds may be more, less or damaged, and only reading it shows.
//
// Stored and deflated entries can be read, others and encrypted ones cannot. A failure holds the reason alone.

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files.hpp"

namespace hub {

struct ZipEntry {
  std::string_view name;  // UTF-8; not validated otherwise
  std::uint64_t size = 0, packed_size = 0;
  std::uint64_t start = 0;  // of its compressed data in the file
  std::uint32_t checksum = 0;
  bool deflated = false, link = false;
  const char* unreadable_reason = nullptr;  // why it cannot be read

  bool is_folder() const { return name.ends_with('/') || name.ends_with('\\'); }
};

class ZipArchive {
 public:
  /// More than `max_entries` fail with E2BIG, before memory is spent on them.
  static Result<ZipArchive> open(FileReader file, std::uint64_t max_entries = UINT64_MAX);

  /// In the order of the archive's directory. They live as long as the archive, and stay where they are when it moves.
  const std::vector<ZipEntry>& entries() const { return entries_; }
  const ZipEntry* find(std::string_view name) const;
  const FileReader& file() const { return file_; }

 private:
  explicit ZipArchive(FileReader file) : file_(std::move(file)) {}

  FileReader file_;
  std::deque<std::string> names_;
  std::vector<ZipEntry> entries_;
};

/// Reads entries one after the other and keeps its buffers: one for each thread, for as many entries as possible. The
/// archive must stay where it is meanwhile.
class ZipReader {
 public:
  explicit ZipReader(const ZipArchive& archive);
  ZipReader(ZipReader&&) noexcept;
  ~ZipReader();

  Result<void> open(const ZipEntry& entry);
  /// The next piece of the unpacked content, whatever size is declared; empty at the end. It holds until the next call.
  Result<std::string_view> next();

  /// The first bytes of an entry, fewer when it is shorter; it is open afterwards only for that.
  Result<std::string_view> peek(const ZipEntry& entry, std::size_t max_size);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace hub
