#include "platform/files.hpp"

#include <fcntl.h>
#include <mntent.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>

#include <algorithm>
#include <array>
#include <cstdlib>

#include "platform/file_calls.hpp"

namespace hub {

using namespace file_calls;

namespace {

EntryKind kind_of(mode_t mode) {
  return S_ISREG(mode) ? EntryKind::file : S_ISDIR(mode) ? EntryKind::folder : EntryKind::other;
}

EntryStatus to_status(const struct stat& found) {
  const auto instant = [](const timespec& time) {
    return Instant(std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec));
  };
  return {.kind = kind_of(found.st_mode),
          .size = static_cast<std::uint64_t>(found.st_size),
          .hard_links = found.st_nlink,
          .device = found.st_dev,
          .inode = found.st_ino,
          .modified = instant(found.st_mtim),
          .changed = instant(found.st_ctim)};
}

/// A lease (F_SETLEASE) blocks conflicting opens, and is refused while one exists. Its break is signalled, so a signal
/// that is ignored by default is chosen. Some file systems have no leases.
bool lease(int descriptor, int kind) {
  fcntl(descriptor, F_SETSIG, SIGURG);
  return fcntl(descriptor, F_SETLEASE, kind) == 0 || errno != EAGAIN;
}

/// Filling a large buffer costs more in page faults than in copying; with huge pages there are 512 times fewer.
void prefer_huge_pages(void* buffer, std::size_t size) {
  constexpr std::size_t huge_page = 2 << 20;
  if (std::align(huge_page, huge_page, buffer, size)) madvise(buffer, size - size % huge_page, MADV_HUGEPAGE);
}

/// Sets errno. `flags` as for fstatat(): by default links are followed.
bool find(const fs::path& path, struct stat& found, int flags = 0) {
  const auto at = locate(path);
  if (at) return fstatat(at->folder(), at->name(), &found, flags) == 0;
  errno = at.error().system_code;
  return false;
}

Result<std::optional<FolderEntry>> next_entry(DIR* stream) {
  for (;;) {
    errno = 0;
    const dirent* const entry = readdir(stream);
    if (!entry) {
      if (errno) return system_failure();
      return std::nullopt;
    }
    const std::string_view name = entry->d_name;
    if (name == "." || name == "..") continue;
    auto mode = static_cast<mode_t>(DTTOIF(entry->d_type));
    if (entry->d_type == DT_UNKNOWN) {
      struct stat found;
      if (fstatat(dirfd(stream), entry->d_name, &found, AT_SYMLINK_NOFOLLOW) != 0) {
        if (errno == ENOENT) continue;
        return system_failure();
      }
      mode = found.st_mode;
    }
    return FolderEntry{std::string(name), kind_of(mode)};
  }
}

Result<FolderStream> open_stream(const fs::path& folder) {
  TRY(const auto at, locate(folder));
  Descriptor opened(openat(at.folder(), at.name(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (opened < 0) return system_failure();
  return as_stream(std::move(opened));
}

}  // namespace

namespace file_calls {

Result<const char*> system_path(const fs::path& path) {
  if (path.native().find('\0') != std::string::npos) return system_failure(EINVAL);
  return path.c_str();
}

Result<struct stat> descriptor_status(int descriptor) {
  struct stat found;
  TRY(checked(fstat(descriptor, &found)));
  return found;
}

Result<EntryStatus> status_of(int descriptor) {
  TRY(const auto found, descriptor_status(descriptor));
  return to_status(found);
}

Result<void> require_regular(int descriptor) {
  TRY(const auto status, status_of(descriptor));
  if (status.kind == EntryKind::folder) return system_failure(EISDIR);
  if (status.kind == EntryKind::other) return system_failure(EINVAL);
  return {};
}

Result<FolderStream> as_stream(Descriptor folder) {
  FolderStream stream(fdopendir(folder));
  if (!stream) return system_failure();
  folder.release();
  return stream;
}

Result<std::vector<FolderEntry>> sorted_entries(DIR* stream) {
  std::vector<FolderEntry> entries;
  for (;;) {
    TRY(auto entry, next_entry(stream));
    if (!entry) break;
    entries.push_back(std::move(*entry));
  }
  std::ranges::sort(entries, {}, &FolderEntry::name);
  return entries;
}

}  // namespace file_calls

// ---- looking -------------------------------------------------------------------------------------------------------

Result<EntryStatus> inspect(const fs::path& path) {
  struct stat found;
  if (!find(path, found, AT_SYMLINK_NOFOLLOW)) return system_failure();
  return to_status(found);
}

bool is_not_found(const Failure& failure) { return failure.system_code == ENOENT || failure.system_code == ENOTDIR; }

bool is_disk_full(const Failure& failure) { return failure.system_code == ENOSPC || failure.system_code == EDQUOT; }

Result<std::optional<EntryStatus>> inspect_if_present(const fs::path& path) {
  const auto status = inspect(path);
  if (status) return *status;
  if (is_not_found(status.error())) return std::nullopt;
  return std::unexpected(status.error());
}

Result<bool> path_exists(const fs::path& path) {
  struct stat found;
  if (find(path, found)) return true;
  auto failure = system_failure();
  if (is_not_found(failure.error())) return false;
  return failure;
}

bool is_present(const fs::path& path) {
  struct stat found;
  return find(path, found);
}

bool is_file(const fs::path& path) {
  struct stat found;
  return find(path, found) && S_ISREG(found.st_mode);
}

bool is_folder(const fs::path& path) {
  struct stat found;
  return find(path, found) && S_ISDIR(found.st_mode);
}

Result<fs::path> canonical_path(const fs::path& path) {
  TRY(const auto* const name, system_path(path));
  const std::unique_ptr<char, decltype(&std::free)> resolved(realpath(name, nullptr), &std::free);
  if (!resolved) return system_failure();
  return fs::path(resolved.get());
}

std::optional<fs::path> find_mount_point_in(const fs::path& folder) {
  const std::unique_ptr<FILE, decltype(&endmntent)> table(setmntent("/proc/self/mounts", "re"), &endmntent);
  mntent entry;
  std::array<char, 16 * 1024> text;
  while (table && getmntent_r(table.get(), &entry, text.data(), text.size()))
    if ((std::string(entry.mnt_dir) + '/').starts_with(folder.native() + '/')) return entry.mnt_dir;
  return std::nullopt;
}

Result<std::vector<FolderEntry>> list_folder(const fs::path& folder) {
  TRY(const auto stream, open_stream(folder));
  return sorted_entries(stream.get());
}

Result<FolderReader> FolderReader::open(const fs::path& folder) {
  TRY(auto stream, open_stream(folder));
  FolderReader reader;
  reader.stream_.reset(stream.release());
  return reader;
}

Result<std::optional<FolderEntry>> FolderReader::next() { return next_entry(static_cast<DIR*>(stream_.get())); }

void FolderReader::Close::operator()(void* stream) const { closedir(static_cast<DIR*>(stream)); }

// ---- reading -------------------------------------------------------------------------------------------------------

Result<std::string> read_file(const fs::path& file, std::size_t max_size) {
  TRY(auto reader, FileReader::open(file));
  TRY(const auto status, reader.status());
  if (status.size > max_size) return system_failure(EFBIG);
  std::string bytes;
  Result<std::size_t> outcome = 0;
  // One byte more than announced: the read that finds the end fits too, and so does a file that grew.
  for (std::size_t have = 0, capacity = status.size + 1;; capacity *= 2) {
    bytes.resize_and_overwrite(capacity, [&](char* buffer, std::size_t size) {
      prefer_huge_pages(buffer, size);
      outcome = reader.read(buffer + have, size - have);
      return have + outcome.value_or(0);
    });
    TRY(const auto got, outcome);
    have += got;
    if (have > max_size) return system_failure(EFBIG);
    if (have < capacity) return bytes;
  }
}

Result<FileReader> FileReader::open(const fs::path& file, bool link_refused) {
  TRY(const auto at, link_refused ? locate_without_links(file) : locate(file));
  // Without O_NONBLOCK a pipe would hold the caller until somebody writes.
  const int flags = O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY | (link_refused ? O_NOFOLLOW : 0);
  TRY(const int number, uninterrupted([&] { return openat(at.folder(), at.name(), flags); }));
  FileReader reader{Descriptor(number)};
  TRY(require_regular(number));
  return reader;
}

Result<std::size_t> FileReader::read(char* buffer, std::size_t size) {
  std::size_t have = 0;
  while (have < size) {
    TRY(const auto got, uninterrupted([&] { return ::read(descriptor_, buffer + have, size - have); }));
    if (got == 0) break;
    have += static_cast<std::size_t>(got);
  }
  return have;
}

Result<std::size_t> FileReader::read_at(std::uint64_t offset, char* buffer, std::size_t size) const {
  std::size_t have = 0;
  while (have < size) {
    TRY(const auto got, uninterrupted([&] {
          return ::pread(descriptor_, buffer + have, size - have, static_cast<off_t>(offset + have));
        }));
    if (got == 0) break;
    have += static_cast<std::size_t>(got);
  }
  return have;
}

Result<EntryStatus> FileReader::status() const { return status_of(descriptor_); }

bool FileReader::is_open_elsewhere() { return !lease(descriptor_, F_WRLCK); }
bool FileReader::keep_writers_out() { return lease(descriptor_, F_RDLCK); }

Result<std::uint64_t> free_space(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  struct statvfs disk;
  TRY(checked(statvfs(name, &disk)));
  return std::uint64_t{disk.f_bavail} * disk.f_frsize;
}

Result<HashedFile> hash_file_with_size(const fs::path& file, std::stop_token cancelled) {
  TRY(auto reader, FileReader::open(file).or_say("Unable to read file: "));
  TRY(const auto status, reader.status().or_say("Unable to inspect file: "));
  Sha256 sum;
  std::array<char, 64 * 1024> block;
  for (;;) {
    if (cancelled.stop_requested()) return fail("Unable to hash file: cancelled");
    TRY(const auto size, reader.read(block.data(), block.size()).or_say("Unable to hash file: "));
    if (size == 0) return HashedFile{lower_hex(sum.finish()), status.size};
    sum.add({block.data(), size});
  }
}

Result<std::optional<std::string>> read_attribute(const fs::path& file, std::string_view name, std::size_t max_size) {
  TRY(const auto* const path, system_path(file));
  std::string value(max_size, '\0');
  const auto size = lgetxattr(path, fmt::format("user.{}", name).c_str(), value.data(), value.size());
  if (size < 0) {
    if (errno == ENODATA) return std::nullopt;
    return system_failure();
  }
  value.resize(static_cast<std::size_t>(size));
  return value;
}

}  // namespace hub
