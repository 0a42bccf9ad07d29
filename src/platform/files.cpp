#include "platform/files.hpp"

#include <dirent.h>
#include <fcntl.h>
#include <linux/openat2.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>

#include "platform/system_error.hpp"

namespace hub {
namespace {

constexpr mode_t own_folder = 0700, own_file = 0600;

ChangeHook* change_hook = nullptr;

Result<void> announce(std::string_view what, const fs::path& path) {
  if (change_hook)
    if (const int refusal = (*change_hook)(what, path)) return system_failure(refusal);
  return {};
}

Result<void> announce(std::string_view what, int descriptor) {
  if (!change_hook) return {};
  std::error_code unknown;
  return announce(what, fs::read_symlink(fmt::format("/proc/self/fd/{}", descriptor), unknown));
}

Result<const char*> system_path(const fs::path& path) {
  if (path.native().find('\0') != std::string::npos) return system_failure(EINVAL);
  return path.c_str();
}

/// The answer of a call that may be interrupted, or its failure.
template <class Call>
auto uninterrupted(Call call) -> Result<decltype(call())> {
  for (;;) {
    const auto answer = call();
    if (answer >= 0) return answer;
    if (errno != EINTR) return system_failure();
  }
}

Result<void> checked(int answer) {
  if (answer < 0) return system_failure();
  return {};
}

/// A descriptor that closes itself.
class Descriptor {
 public:
  explicit Descriptor(int number) : number_(number) {}
  Descriptor(const Descriptor&) = delete;
  ~Descriptor() {
    if (number_ >= 0) ::close(number_);
  }
  operator int() const { return number_; }

 private:
  int number_;
};

/// The system itself refuses a path that leaves the folder or meets a link.
Result<int> open_below(int folder, const std::string& path, int flags, mode_t mode = 0) {
  TRY(system_path(path));
  open_how how{};
  how.flags = static_cast<std::uint64_t>(flags | O_CLOEXEC);
  how.mode = mode;
  how.resolve = RESOLVE_BENEATH | RESOLVE_NO_SYMLINKS;
  return uninterrupted([&] { return static_cast<int>(syscall(SYS_openat2, folder, path.c_str(), &how, sizeof how)); });
}

EntryKind kind_of(mode_t mode) {
  return S_ISREG(mode) ? EntryKind::file : S_ISDIR(mode) ? EntryKind::folder : EntryKind::other;
}

EntryStatus status_of(const struct stat& found) {
  const auto since = std::chrono::seconds(found.st_mtim.tv_sec) + std::chrono::nanoseconds(found.st_mtim.tv_nsec);
  return {kind_of(found.st_mode), static_cast<std::uint64_t>(found.st_size), found.st_nlink, Instant(since)};
}

Result<struct stat> descriptor_status(int descriptor) {
  struct stat found;
  TRY(checked(fstat(descriptor, &found)));
  return found;
}

Result<EntryStatus> status_of(int descriptor) {
  TRY(const auto found, descriptor_status(descriptor));
  return status_of(found);
}

Result<void> require_regular(int descriptor) {
  TRY(const auto status, status_of(descriptor));
  if (status.kind == EntryKind::folder) return system_failure(EISDIR);
  if (status.kind == EntryKind::other) return system_failure(EINVAL);
  return {};
}

/// A lease makes others wait who open the file in a way that conflicts with it; the system tells its holder by a
/// signal, here by one that nobody hears. It is refused while such an opening exists. Some disks know no leases.
bool lease(int descriptor, int kind) {
  fcntl(descriptor, F_SETSIG, SIGURG);
  return fcntl(descriptor, F_SETLEASE, kind) == 0 || errno != EAGAIN;
}

bool followed(const fs::path& path, struct stat& found) {
  return path.native().find('\0') == std::string::npos && ::stat(path.c_str(), &found) == 0;
}

const fs::path& folder_of(const fs::path& path, fs::path& parent) {
  parent = path.parent_path();
  if (parent.empty()) parent = ".";
  return parent;
}

/// Some disks cannot flush a folder. One that fails to says so again at the next flush of a file; what was moved has
/// moved all the same.
void flush_parent(const fs::path& path) {
  fs::path parent;
  const Descriptor folder(::open(folder_of(path, parent).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (folder >= 0) ::fsync(folder);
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

using FolderStream = std::unique_ptr<DIR, decltype([](DIR* stream) { closedir(stream); })>;

Result<FolderStream> open_folder(int parent, const char* name, int flags) {
  const int folder = openat(parent, name, O_RDONLY | O_DIRECTORY | O_CLOEXEC | flags);
  if (folder < 0) return system_failure();
  FolderStream stream(fdopendir(folder));
  if (!stream) {
    const int code = errno;
    ::close(folder);
    return system_failure(code);
  }
  return stream;
}

Result<void> remove_one(int parent, const char* name, const fs::path& path, int flags) {
  TRY(announce("remove", path));
  if (unlinkat(parent, name, flags) != 0 && errno != ENOENT) return system_failure();
  return {};
}

/// Holds every folder open while its content goes, so that nobody can slip a link under the rest.
Result<void> remove_below(int parent, const char* name, const fs::path& path) {
  {
    TRY(const auto stream, open_folder(parent, name, O_NOFOLLOW));
    TRY(const auto entries, sorted_entries(stream.get()));
    for (const auto& entry : entries) {
      const auto inner = path / entry.name;
      if (entry.kind == EntryKind::folder) TRY(remove_below(dirfd(stream.get()), entry.name.c_str(), inner));
      else TRY(remove_one(dirfd(stream.get()), entry.name.c_str(), inner, 0));
    }
  }
  return remove_one(parent, name, path, AT_REMOVEDIR);
}

Result<void> rename_no_replace(const fs::path& from, const fs::path& to) {
  TRY(const auto* const old_name, system_path(from));
  TRY(const auto* const new_name, system_path(to));
  TRY(announce("move", to));
  if (renameat2(AT_FDCWD, old_name, AT_FDCWD, new_name, RENAME_NOREPLACE) == 0) return {};
  if (errno != EINVAL && errno != ENOSYS) return system_failure();
  // This disk cannot refuse by itself.
  struct stat taken;
  if (lstat(new_name, &taken) == 0) return system_failure(EEXIST);
  return checked(::rename(old_name, new_name));
}

Result<void> copy_content(int from, int to) {
  TRY(announce("write", to));
  for (;;) {
    const auto copied = copy_file_range(from, nullptr, to, nullptr, SSIZE_MAX & ~0xffff, 0);
    if (copied == 0) return {};
    if (copied < 0 && errno != EINTR) break;
  }
  if (errno != EXDEV && errno != EINVAL && errno != ENOSYS && errno != EOPNOTSUPP) return system_failure();
  // From one disk to another, or one that cannot copy by itself: both files stand where the last copied byte left them.
  std::array<char, 64 * 1024> block;
  for (;;) {
    TRY(const auto size, uninterrupted([&] { return ::read(from, block.data(), block.size()); }));
    if (size == 0) return {};
    for (ssize_t done = 0; done < size;) {
      TRY(const auto written, uninterrupted([&] { return ::write(to, block.data() + done, size - done); }));
      done += written;
    }
  }
}

void copy_user_attributes(int from, int to) {
  std::array<char, 16 * 1024> names;
  const auto size = flistxattr(from, names.data(), names.size());
  for (const char* name = names.data(); size > 0 && name < names.data() + size; name += std::strlen(name) + 1) {
    if (!std::string_view(name).starts_with("user.")) continue;
    std::array<char, 64 * 1024> value;
    const auto length = fgetxattr(from, name, value.data(), value.size());
    if (length >= 0) fsetxattr(to, name, value.data(), static_cast<std::size_t>(length), 0);
  }
}

Result<void> copy_into(const FileReader& source, int to) {
  TRY(const auto found, descriptor_status(source.descriptor()));
  TRY(copy_content(source.descriptor(), to));
  copy_user_attributes(source.descriptor(), to);
  TRY(checked(fchmod(to, found.st_mode & 07777)));
  const timespec times[] = {{0, UTIME_OMIT}, found.st_mtim};
  return checked(futimens(to, times));
}

std::string attribute_name(std::string_view name) { return fmt::format("user.{}", name); }

}  // namespace

// ---- looking -------------------------------------------------------------------------------------------------------

Result<EntryStatus> inspect(const fs::path& path) {
  TRY(const auto* const name, system_path(path));
  struct stat found;
  TRY(checked(lstat(name, &found)));
  return status_of(found);
}

bool is_not_found(const Failure& failure) { return failure.system_code == ENOENT || failure.system_code == ENOTDIR; }

bool is_present(const fs::path& path) {
  struct stat found;
  return followed(path, found);
}

bool is_file(const fs::path& path) {
  struct stat found;
  return followed(path, found) && S_ISREG(found.st_mode);
}

bool is_folder(const fs::path& path) {
  struct stat found;
  return followed(path, found) && S_ISDIR(found.st_mode);
}

Result<fs::path> canonical_path(const fs::path& path) {
  TRY(const auto* const name, system_path(path));
  const std::unique_ptr<char, decltype(&std::free)> resolved(realpath(name, nullptr), &std::free);
  if (!resolved) return system_failure();
  return fs::path(resolved.get());
}

Result<std::vector<FolderEntry>> list_folder(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  TRY(const auto stream, open_folder(AT_FDCWD, name, 0));
  return sorted_entries(stream.get());
}

Result<FolderReader> FolderReader::open(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  TRY(auto stream, open_folder(AT_FDCWD, name, 0));
  FolderReader reader;
  reader.stream_.reset(stream.release());
  return reader;
}

Result<std::optional<FolderEntry>> FolderReader::next() { return next_entry(static_cast<DIR*>(stream_.get())); }

void FolderReader::Close::operator()(void* stream) const { closedir(static_cast<DIR*>(stream)); }

Result<HeldFolder> HeldFolder::open(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  const int descriptor = ::open(name, O_PATH | O_NOFOLLOW | O_CLOEXEC);
  if (descriptor < 0) return system_failure();
  HeldFolder held(descriptor);
  TRY(const auto found, descriptor_status(descriptor));
  if (!S_ISDIR(found.st_mode)) return system_failure(S_ISLNK(found.st_mode) ? ELOOP : ENOTDIR);
  return held;
}

HeldFolder::HeldFolder(HeldFolder&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

HeldFolder& HeldFolder::operator=(HeldFolder&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  return *this;
}

HeldFolder::~HeldFolder() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

fs::path HeldFolder::path() const { return fmt::format("/proc/self/fd/{}", descriptor_); }

// ---- reading -------------------------------------------------------------------------------------------------------

Result<std::string> read_file(const fs::path& file, std::size_t most) {
  TRY(auto reader, FileReader::open(file));
  TRY(const auto status, reader.status());
  if (status.size > most) return system_failure(EFBIG);
  std::string bytes;
  Result<std::size_t> outcome = 0;
  // One byte more than announced: the read that finds the end fits too, and so does a file that grew.
  for (std::size_t have = 0, room = status.size + 1;; room *= 2) {
    bytes.resize_and_overwrite(room, [&](char* buffer, std::size_t size) {
      outcome = reader.read(buffer + have, size - have);
      return have + outcome.value_or(0);
    });
    TRY(const auto got, outcome);
    have += got;
    if (have > most) return system_failure(EFBIG);
    if (have < room) return bytes;
  }
}

Result<FileReader> FileReader::open(const fs::path& file, bool link_refused) {
  TRY(const auto* const name, system_path(file));
  // Without O_NONBLOCK a pipe would hold the caller until somebody writes.
  const int flags = O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY | (link_refused ? O_NOFOLLOW : 0);
  TRY(const int descriptor, uninterrupted([&] { return ::open(name, flags); }));
  FileReader reader(descriptor);
  TRY(require_regular(descriptor));
  return reader;
}

FileReader::FileReader(FileReader&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

FileReader& FileReader::operator=(FileReader&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  return *this;
}

FileReader::~FileReader() {
  if (descriptor_ >= 0) ::close(descriptor_);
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

Result<HashedFile> hash_file_with_size(const fs::path& file) {
  TRY(auto reader, FileReader::open(file).or_say("Unable to read cached file: "));
  TRY(const auto status, reader.status().or_say("Unable to inspect cached file: "));
  Sha256 sum;
  std::array<char, 64 * 1024> block;
  for (;;) {
    TRY(const auto size, reader.read(block.data(), block.size()).or_say("Unable to hash cached file: "));
    if (size == 0) return HashedFile{lower_hex(sum.finish()), status.size};
    sum.add({block.data(), size});
  }
}

// ---- changing ------------------------------------------------------------------------------------------------------

Result<FileWriter> FileWriter::open(const fs::path& file, Opening how) {
  TRY(const auto* const name, system_path(file));
  TRY(announce("create", file));
  const int special = how == Opening::create_new ? O_EXCL
                      : how == Opening::replace  ? O_TRUNC
                      : how == Opening::append   ? O_APPEND
                                                 : 0;
  // Some disks of other computers give a shared lock only to those who can read.
  const int access = how == Opening::keep ? O_RDWR : O_WRONLY;
  const int flags = access | O_CREAT | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | special;
  TRY(const int descriptor, uninterrupted([&] { return ::open(name, flags, own_file); }));
  FileWriter writer(descriptor);
  if (how != Opening::create_new) TRY(require_regular(descriptor));
  return writer;
}

FileWriter::FileWriter(FileWriter&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

FileWriter& FileWriter::operator=(FileWriter&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  return *this;
}

FileWriter::~FileWriter() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

Result<void> FileWriter::write(std::string_view bytes) {
  TRY(announce("write", descriptor_));
  while (!bytes.empty()) {
    TRY(const auto written, uninterrupted([&] { return ::write(descriptor_, bytes.data(), bytes.size()); }));
    bytes.remove_prefix(static_cast<std::size_t>(written));
  }
  return {};
}

Result<void> FileWriter::write_at(std::uint64_t offset, std::string_view bytes) {
  TRY(announce("write", descriptor_));
  while (!bytes.empty()) {
    TRY(const auto written,
        uninterrupted([&] { return ::pwrite(descriptor_, bytes.data(), bytes.size(), static_cast<off_t>(offset)); }));
    bytes.remove_prefix(static_cast<std::size_t>(written));
    offset += static_cast<std::uint64_t>(written);
  }
  return {};
}

Result<void> FileWriter::truncate(std::uint64_t size) {
  TRY(announce("truncate", descriptor_));
  return checked(ftruncate(descriptor_, static_cast<off_t>(size)));
}

void FileWriter::begin_flush() { sync_file_range(descriptor_, 0, 0, SYNC_FILE_RANGE_WRITE); }

Result<void> FileWriter::flush() {
  TRY(announce("flush", descriptor_));
  return checked(fsync(descriptor_));
}

Result<void> FileWriter::close() {
  // Closed in any case: the number may already belong to another file.
  if (::close(std::exchange(descriptor_, -1)) != 0 && errno != EINTR) return system_failure();
  return {};
}

Result<EntryStatus> FileWriter::status() const { return status_of(descriptor_); }

Result<OpenFolder> OpenFolder::open(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  constexpr int flags = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;
  TRY(const int descriptor, uninterrupted([&] { return ::open(name, flags); }));
  return OpenFolder(folder, descriptor);
}

OpenFolder::OpenFolder(OpenFolder&& other) noexcept
    : path_(std::move(other.path_)), descriptor_(std::exchange(other.descriptor_, -1)) {}

OpenFolder& OpenFolder::operator=(OpenFolder&& other) noexcept {
  std::swap(path_, other.path_);
  std::swap(descriptor_, other.descriptor_);
  return *this;
}

OpenFolder::~OpenFolder() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

Result<void> OpenFolder::create_folder(const std::string& path) const {
  TRY(system_path(path));
  TRY(announce("create folder", path_ / path));
  const auto slash = path.rfind('/');
  if (slash == path.npos) return checked(mkdirat(descriptor_, path.c_str(), own_folder));
  TRY(const int above, open_below(descriptor_, path.substr(0, slash), O_PATH | O_DIRECTORY));
  const Descriptor parent(above);
  return checked(mkdirat(parent, path.c_str() + slash + 1, own_folder));
}

Result<FileWriter> OpenFolder::create_file(const std::string& path) const {
  TRY(announce("create", path_ / path));
  TRY(const int descriptor, open_below(descriptor_, path, O_WRONLY | O_CREAT | O_EXCL, own_file));
  return FileWriter(descriptor);
}

Result<void> create_folder(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  TRY(announce("create folder", folder));
  return checked(mkdir(name, own_folder));
}

Result<void> create_folders(const fs::path& folder) {
  if (folder.empty() || is_folder(folder)) return {};
  if (const auto parent = folder.parent_path(); parent != folder) TRY(create_folders(parent));
  auto created = create_folder(folder);
  if (!created && created.error().system_code == EEXIST && is_folder(folder)) return {};  // by somebody else just now
  return created;
}

Result<void> remove_file(const fs::path& file) {
  TRY(const auto* const name, system_path(file));
  TRY(announce("remove", file));
  return checked(unlink(name));
}

Result<void> remove_empty_folder(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  TRY(announce("remove", folder));
  return checked(rmdir(name));
}

Result<void> remove_tree(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  const auto status = inspect(folder);
  if (!status && is_not_found(status.error())) return {};
  TRY(status);
  if (status->kind == EntryKind::folder) return remove_below(AT_FDCWD, name, folder);
  return remove_one(AT_FDCWD, name, folder, 0);
}

Result<void> move_no_replace_unflushed(const fs::path& from, const fs::path& to) { return rename_no_replace(from, to); }

Result<void> move_no_replace(const fs::path& from, const fs::path& to) {
  TRY(rename_no_replace(from, to));
  flush_parent(to);
  if (from.parent_path() != to.parent_path()) flush_parent(from);
  return {};
}

Result<void> replace_file_write_through(const fs::path& from, const fs::path& to) {
  TRY(const auto* const old_name, system_path(from));
  TRY(const auto* const new_name, system_path(to));
  TRY(announce("replace", to));
  TRY(checked(::rename(old_name, new_name)));
  flush_parent(to);
  return {};
}

Result<void> copy_file_to_free_place(const fs::path& from, const fs::path& to) {
  TRY(const auto source, FileReader::open(from));
  TRY(const auto target, FileWriter::open(to, Opening::create_new));
  auto copied = copy_into(source, target.descriptor());
  if (!copied) ignore(remove_file(to), "the copy has failed already, and the caller hears of that");
  return copied;
}

Result<void> set_modified(const fs::path& file, Instant when) {
  TRY(const auto* const name, system_path(file));
  TRY(announce("set time", file));
  const auto since = when.time_since_epoch();
  const auto seconds = std::chrono::floor<std::chrono::seconds>(since);
  const timespec times[] = {{0, UTIME_OMIT}, {seconds.count(), (since - seconds).count()}};
  return checked(utimensat(AT_FDCWD, name, times, AT_SYMLINK_NOFOLLOW));
}

Result<std::optional<std::string>> read_attribute(const fs::path& file, std::string_view name, std::size_t most) {
  TRY(const auto* const path, system_path(file));
  std::string value(most, '\0');
  const auto size = lgetxattr(path, attribute_name(name).c_str(), value.data(), value.size());
  if (size < 0) {
    if (errno == ENODATA) return std::nullopt;
    return system_failure();
  }
  value.resize(static_cast<std::size_t>(size));
  return value;
}

Result<void> write_attribute(const fs::path& file, std::string_view name, std::string_view value) {
  TRY(const auto* const path, system_path(file));
  TRY(announce("mark", file));
  return checked(lsetxattr(path, attribute_name(name).c_str(), value.data(), value.size(), 0));
}

Result<void> flush_volume(const fs::path& folder) {
  TRY(const auto* const name, system_path(folder));
  TRY(announce("flush", folder));
  const Descriptor opened(::open(name, O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (opened < 0) return system_failure();
  return checked(syncfs(opened));
}

Result<void> publish_file(const fs::path& folder, std::string_view name, std::string_view bytes,
                          const PublishTexts& texts) {
  const auto aside = folder / fmt::format("{}.tmp", name);
  TRY(auto file, FileWriter::open(aside, Opening::replace).or_say(texts.create));
  TRY(file.write(bytes).or_say(texts.write));
  TRY(file.flush().or_say(texts.flush));
  TRY(file.close().or_say(texts.flush));
  return replace_file_write_through(aside, folder / name).or_say(texts.publish);
}

void set_change_hook(ChangeHook hook) {
  delete std::exchange(change_hook, hook ? new ChangeHook(std::move(hook)) : nullptr);
}

}  // namespace hub
