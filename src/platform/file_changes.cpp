#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/syscall.h>
#include <sys/xattr.h>

#include <array>
#include <atomic>
#include <climits>
#include <list>
#include <span>

#include "platform/file_calls.hpp"
#include "platform/jobs.hpp"

namespace hub {

using namespace file_calls;

Result<Descriptor> file_calls::open_below(int folder, const std::string& path, int flags, mode_t mode,
                                          bool crosses_mounts) {
  TRY(system_path(path));
  open_how how{};
  how.flags = static_cast<std::uint64_t>(flags | O_NOFOLLOW | O_CLOEXEC);
  how.mode = mode;
  how.resolve = RESOLVE_BENEATH | RESOLVE_NO_SYMLINKS | (crosses_mounts ? 0 : RESOLVE_NO_XDEV);
  TRY(const int number, uninterrupted([&] {
        const auto opened = static_cast<int>(syscall(SYS_openat2, folder, path.c_str(), &how, sizeof how));
        if (opened >= 0 || (errno != ENOSYS && errno != EPERM)) return opened;
        return openat(folder, path.c_str(), static_cast<int>(how.flags), mode);  // some containers forbid that call
      }));
  return Descriptor(number);
}

namespace {

/// Of new files and folders. What lies in a held folder is not the Hub's alone: other accounts may read it, as the
/// process's umask says.
struct Modes {
  explicit Modes(bool is_shared) : folder(is_shared ? 0777 : 0700), file(is_shared ? 0666 : 0600) {}
  explicit Modes(const Location& at) : Modes(at.start != nullptr) {}
  mode_t folder, file;
};

ChangeHook* change_hook = nullptr;

Result<void> announce(std::string_view what, const fs::path& path) {
  if (change_hook)
    if (const int refusal = (*change_hook)(what, path)) return system_failure(refusal);
  return {};
}

void report(std::string_view what, const fs::path& path) {
  if (change_hook) (*change_hook)(what, path);
}

fs::path descriptor_path(int descriptor) { return fmt::format("/proc/self/fd/{}", descriptor); }

Result<void> announce(std::string_view what, int descriptor) {
  if (!change_hook) return {};
  std::error_code unknown;
  return announce(what, fs::read_symlink(descriptor_path(descriptor), unknown));
}

Result<Descriptor> open_folder(const fs::path& folder, int flags) {
  TRY(const auto at, locate_without_links(folder));
  TRY(const int number, uninterrupted([&] { return openat(at.folder(), at.name(), flags | O_DIRECTORY | O_CLOEXEC); }));
  return Descriptor(number);
}

/// Some file systems cannot fsync a directory, so only what a failing or unplugged disk answers counts.
Result<void> flush_folder(const fs::path& folder) {
  const auto flushed = [&]() -> Result<void> {
    TRY(const auto opened, open_folder(folder.empty() ? "." : folder, O_RDONLY));
    return checked(::fsync(opened));
  }();
  if (flushed) report("flush folder", folder);
  else if (flushed.error().system_code == EIO || flushed.error().system_code == EROFS) return flushed;
  return {};
}

Result<void> remove_one(int parent, const char* name, const fs::path& path, int flags) {
  TRY(announce("remove", path));
  if (unlinkat(parent, name, flags) != 0 && errno != ENOENT) return system_failure();
  return {};
}

struct TreeContent {
  std::vector<std::string> folders{"."};                   // each before those inside it
  std::vector<std::pair<std::size_t, std::string>> files;  // the folder's place, the name
};

/// Lets the owner delete from a folder, whatever its mode. Others lose no right: what is not chosen stays in it.
/// fchmod() refuses the O_PATH descriptor, which is the only kind that a folder without read permission gives.
void unlock_folder(int folder) {
  const auto found = descriptor_status(folder);
  if (found && (~found->st_mode & S_IRWXU)) chmod(descriptor_path(folder).c_str(), (found->st_mode & 07777) | S_IRWXU);
}

Result<TreeContent> unlock_and_list(int root) {
  TreeContent tree;
  for (std::size_t i = 0; i < tree.folders.size(); ++i) {
    TRY(const auto locked, open_below(root, tree.folders[i], O_PATH | O_DIRECTORY));
    unlock_folder(locked);
    TRY(auto folder, open_below(locked, ".", O_RDONLY | O_DIRECTORY));
    TRY(const auto stream, as_stream(std::move(folder)));
    TRY(auto entries, sorted_entries(stream.get()));
    for (auto& entry : entries) {
      if (entry.kind == EntryKind::folder) tree.folders.push_back(tree.folders[i] + '/' + entry.name);
      else tree.files.emplace_back(i, std::move(entry.name));
    }
  }
  return tree;
}

/// An unlink may take a millisecond, but several can run in parallel. Without `goes`, the first failure ends it.
/// Answers whether all files are gone.
Result<bool> remove_files(int root, const TreeContent& tree, const fs::path& path, const FileChoice& goes) {
  const std::size_t share = goes ? 16 : 64;  // the choice may read the file
  std::atomic<bool> all = true;
  TRY(on_all_cores((tree.files.size() + share - 1) / share, [&](std::size_t turn) -> Result<void> {
    const auto mine = std::span(tree.files).subspan(turn * share);
    Descriptor folder;
    for (std::size_t i = 0; i < std::min(share, mine.size()); ++i) {
      const auto& [place, name] = mine[i];
      if (i == 0 || place != mine[i - 1].first) {
        TRY(folder, open_below(root, tree.folders[place], O_PATH | O_DIRECTORY));
      }
      const bool chosen = !goes || goes((tree.folders[place] + '/' + name).substr(2));
      auto removed = chosen ? remove_one(folder, name.c_str(), path / tree.folders[place] / name, 0) : Result<void>();
      if (!removed && !goes) return removed;
      if (!removed || !chosen) all = false;
    }
    return {};
  }));
  return all;
}

/// Lends the owner write permission on a read-only folder, such as one copied from a DVD, wherever it moves meanwhile.
class WritableFolder {
 public:
  explicit WritableFolder(const fs::path& folder)
      : folder_(open_folder(folder, O_RDONLY | O_NOFOLLOW).value_or(Descriptor())) {
    const auto found = descriptor_status(folder_);
    if (found && !(found->st_mode & S_IWUSR) && fchmod(folder_, found->st_mode | S_IWUSR) == 0) mode_ = found->st_mode;
  }
  ~WritableFolder() {
    if (mode_) fchmod(folder_, *mode_);
  }

 private:
  const Descriptor folder_;
  std::optional<mode_t> mode_;
};

Result<void> rename_no_replace(const Location& from, const Location& to) {
  if (renameat2(from.folder(), from.name(), to.folder(), to.name(), RENAME_NOREPLACE) == 0) return {};
  if (errno != EINVAL && errno != ENOSYS) return system_failure();
  // This file system does not support RENAME_NOREPLACE.
  struct stat taken;
  if (fstatat(to.folder(), to.name(), &taken, AT_SYMLINK_NOFOLLOW) == 0) return system_failure(EEXIST);
  if (errno != ENOENT) return system_failure();
  return checked(renameat(from.folder(), from.name(), to.folder(), to.name()));
}

/// After EACCES, tries again with the `involved` folders made writable.
Result<void> move_entry(const fs::path& from, const fs::path& to, const std::vector<fs::path>& involved) {
  TRY(const auto source, locate_without_links(from));
  TRY(const auto target, locate_without_links(to));
  report("move from", from);
  TRY(announce("move", to));
  if (auto moved = rename_no_replace(source, target); moved || moved.error().system_code != EACCES) return moved;
  const std::list<WritableFolder> writable(involved.begin(), involved.end());
  return rename_no_replace(source, target);
}

Result<void> copy_content(int from, int to) {
  TRY(announce("write", to));
  for (;;) {
    const auto copied = copy_file_range(from, nullptr, to, nullptr, SSIZE_MAX & ~0xffff, 0);
    if (copied == 0) return {};
    if (copied < 0 && errno != EINTR) break;
  }
  if (errno != EXDEV && errno != EINVAL && errno != ENOSYS && errno != EOPNOTSUPP) return system_failure();
  // copy_file_range() is unsupported here, or across file systems: continue from the current offsets.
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
  // Never setuid or setgid: the source may be another user's program, and the copy is ours.
  // Best effort: NTFS and exFAT mounted without uid= refuse both to everybody but root.
  fchmod(to, found.st_mode & 0777);
  const timespec times[] = {{0, UTIME_OMIT}, found.st_mtim};
  futimens(to, times);
  return {};
}

}  // namespace

Result<FileWriter> FileWriter::open(const fs::path& file, Opening how) {
  TRY(const auto at, locate_without_links(file));
  TRY(announce("create", file));
  const int special = how == Opening::create_new ? O_EXCL
                      : how == Opening::replace  ? O_TRUNC
                      : how == Opening::append   ? O_APPEND
                                                 : 0;
  // Some network file systems grant a shared lock only on a descriptor that is open for reading.
  const int access = how == Opening::keep ? O_RDWR : O_WRONLY;
  const int flags = access | O_CREAT | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | special;
  TRY(const int number, uninterrupted([&] { return openat(at.folder(), at.name(), flags, Modes(at).file); }));
  FileWriter writer{Descriptor(number)};
  if (how != Opening::create_new) TRY(require_regular(number));
  return writer;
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
  // Never retried: the descriptor is gone even when close() fails.
  if (::close(descriptor_.release()) != 0 && errno != EINTR) return system_failure();
  return {};
}

Result<EntryStatus> FileWriter::status() const { return status_of(descriptor_); }

Result<OpenFolder> OpenFolder::open(const fs::path& folder) {
  TRY(auto opened, open_folder(folder, O_PATH | O_NOFOLLOW));
  TRY(const auto at, locate(folder));
  return OpenFolder(folder, std::move(opened), /*is_shared=*/at.start != nullptr);
}

fs::path FileReader::path() const { return descriptor_path(descriptor_); }
fs::path OpenFolder::path() const { return descriptor_path(descriptor_); }

Result<void> OpenFolder::create_folder(const std::string& path) const {
  TRY(system_path(path));
  TRY(announce("create folder", name_ / path));
  const auto mode = Modes(is_shared_).folder;
  const auto slash = path.rfind('/');
  if (slash == path.npos) return checked(mkdirat(descriptor_, path.c_str(), mode));
  TRY(const auto parent, open_below(descriptor_, path.substr(0, slash), O_PATH | O_DIRECTORY));
  return checked(mkdirat(parent, path.c_str() + slash + 1, mode));
}

Result<FileWriter> OpenFolder::create_file(const std::string& path) const {
  TRY(announce("create", name_ / path));
  TRY(auto file, open_below(descriptor_, path, O_WRONLY | O_CREAT | O_EXCL, Modes(is_shared_).file));
  return FileWriter(std::move(file));
}

Result<void> create_folder(const fs::path& folder) {
  TRY(const auto at, locate_without_links(folder));
  TRY(announce("create folder", folder));
  return checked(mkdirat(at.folder(), at.name(), Modes(at).folder));
}

Result<void> create_folder_like(const fs::path& original, const fs::path& folder) {
  TRY(const auto found, open_folder(original, O_PATH | O_NOFOLLOW));
  TRY(const auto status, descriptor_status(found));
  TRY(create_folder(folder));
  TRY(const auto created, open_folder(folder, O_RDONLY | O_NOFOLLOW));
  // Best effort, as for copied files. On a folder, setgid and sticky lend no rights: they serve a shared library.
  fchmod(created, (status.st_mode & 07777) | S_IRWXU);
  return {};
}

Result<void> create_folders(const fs::path& folder) {
  if (folder.empty() || is_folder(folder)) return {};
  if (const auto parent = folder.parent_path(); parent != folder) TRY(create_folders(parent));
  auto created = create_folder(folder);
  if (!created && created.error().system_code == EEXIST && is_folder(folder)) return {};  // created concurrently
  return created;
}

Result<void> remove_file(const fs::path& file) {
  TRY(const auto at, locate_without_links(file));
  TRY(announce("remove", file));
  return checked(unlinkat(at.folder(), at.name(), 0));
}

Result<void> remove_file_if_present(const fs::path& file) {
  TRY(const auto found, inspect_if_present(file));
  return found ? remove_file(file) : Result<void>();
}

Result<void> remove_empty_folder(const fs::path& folder) {
  TRY(const auto at, locate_without_links(folder));
  TRY(announce("remove", folder));
  return checked(unlinkat(at.folder(), at.name(), AT_REMOVEDIR));
}

Result<void> remove_tree(const fs::path& folder) {
  TRY(const auto status, inspect_if_present(folder));
  if (!status) return {};
  if (status->kind == EntryKind::folder) return remove_from_tree(folder, {});
  TRY(const auto at, locate_without_links(folder));
  return remove_one(at.folder(), at.name(), folder, 0);
}

Result<void> remove_from_tree(const fs::path& folder, const FileChoice& goes) {
  TRY(const auto at, locate_without_links(folder));
  {
    TRY(const auto root, open_folder(folder, O_PATH | O_NOFOLLOW));
    unlock_folder(root);
    TRY(const auto tree, unlock_and_list(root));
    TRY(const bool all, remove_files(root, tree, folder, goes));
    for (std::size_t i = tree.folders.size(); --i > 0;) {
      auto removed = remove_one(root, tree.folders[i].c_str(), folder / tree.folders[i], AT_REMOVEDIR);
      if (!removed && !goes) return removed;  // with it, a folder that still holds something stays
    }
    if (!all) return system_failure(ENOTEMPTY);
  }
  TRY(remove_one(at.folder(), at.name(), folder, AT_REMOVEDIR));
  return flush_folder(folder.parent_path());
}

Result<void> move_no_replace_unflushed(const fs::path& from, const fs::path& to) {
  return move_entry(from, to, {from.parent_path(), to.parent_path()});
}

Result<void> move_no_replace(const fs::path& from, const fs::path& to) {
  TRY(move_entry(from, to, {from}));  // a folder that changes its parent has its ".." entry rewritten
  TRY(flush_folder(to.parent_path()));
  return from.parent_path() == to.parent_path() ? Result<void>() : flush_folder(from.parent_path());
}

Result<void> replace_file_write_through(const fs::path& from, const fs::path& to) {
  TRY(const auto source, locate_without_links(from));
  TRY(const auto target, locate_without_links(to));
  report("move from", from);
  TRY(announce("replace", to));
  TRY(checked(renameat(source.folder(), source.name(), target.folder(), target.name())));
  ignore(flush_folder(to.parent_path()), "the new content is in place, and its own flush has succeeded");
  return {};
}

Result<void> copy_file_to_free_place(const fs::path& from, const fs::path& to) {
  TRY(const auto at, locate_without_links(from));
  TRY(const auto source, FileReader::open(from, /*link_refused=*/at.start != nullptr));
  TRY(const auto target, FileWriter::open(to, Opening::create_new));
  auto copied = copy_into(source, target.descriptor());
  if (!copied) ignore(remove_file(to), "the copy has failed already, and the caller hears of that");
  return copied;
}

Result<void> link_file(const fs::path& from, const fs::path& to) {
  TRY(const auto source, locate_without_links(from));
  TRY(const auto target, locate_without_links(to));
  TRY(announce("create", to));
  return checked(linkat(source.folder(), source.name(), target.folder(), target.name(), 0));
}

Result<void> make_executable(const FileReader& file) { return checked(fchmod(file.descriptor(), S_IRWXU)); }

Result<void> set_modified(const fs::path& file, Instant when) {
  TRY(const auto at, locate_without_links(file));
  TRY(announce("set time", file));
  const auto since = when.time_since_epoch();
  const auto seconds = std::chrono::floor<std::chrono::seconds>(since);
  const timespec times[] = {{0, UTIME_OMIT}, {seconds.count(), (since - seconds).count()}};
  return checked(utimensat(at.folder(), at.name(), times, AT_SYMLINK_NOFOLLOW));
}

Result<void> write_attribute(const fs::path& file, std::string_view name, std::string_view value) {
  TRY(const auto* const path, system_path(file));
  TRY(announce("mark", file));
  return checked(lsetxattr(path, fmt::format("user.{}", name).c_str(), value.data(), value.size(), 0));
}

Result<void> flush_volume(const fs::path& folder) {
  TRY(announce("flush", folder));
  TRY(const auto opened, open_folder(folder, O_RDONLY));
  TRY(checked(syncfs(opened)));
  return flush_folder(folder);  // syncfs() never reaches a FUSE daemon
}

void set_change_hook(ChangeHook hook) {
  delete std::exchange(change_hook, hook ? new ChangeHook(std::move(hook)) : nullptr);
}

}  // namespace hub
