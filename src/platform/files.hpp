#pragma once
// File system access. Only file_changes.cpp changes the disk, and it reports each change that matters to recovery to a
// hook, by which tests kill the process or fail the call at any single step. A failure holds strerror's text and errno,
// never a path; the caller adds what it was doing with or_say(). Paths with a NUL byte are refused. Descriptors are
// close-on-exec.

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/digest.hpp"
#include "base/result.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "platform/descriptor.hpp"

namespace hub {

// ---- looking -------------------------------------------------------------------------------------------------------

/// What lstat() finds. Symlinks, pipes, sockets and devices are `other`.
enum class EntryKind { file, folder, other };

struct EntryStatus {
  EntryKind kind = EntryKind::other;
  std::uint64_t size = 0;
  std::uint64_t hard_links = 1;
  std::uint64_t device = 0;  // st_dev
  std::uint64_t inode = 0;
  Instant modified;
  Instant changed;  // st_ctime, which no program can set
};

Result<EntryStatus> inspect(const fs::path& path);
/// True for ENOENT and ENOTDIR; any other failure does not tell whether the path exists.
bool is_not_found(const Failure& failure);
/// True for ENOSPC and EDQUOT.
bool is_disk_full(const Failure& failure);
/// Nothing for ENOENT and ENOTDIR.
Result<std::optional<EntryStatus>> inspect_if_present(const fs::path& path);
/// Links followed. False for ENOENT and ENOTDIR only: "cannot look" is a failure. Use it wherever the answer leads to a
/// move, a removal or the end of a journal.
Result<bool> path_exists(const fs::path& path);
/// Links followed. A failure of any kind counts as absent.
bool is_present(const fs::path& path);
bool is_file(const fs::path& path);
bool is_folder(const fs::path& path);

Result<fs::path> canonical_path(const fs::path& path);

/// The folder itself, or one below it, on which something is mounted. `folder` is a canonical path.
std::optional<fs::path> find_mount_point_in(const fs::path& folder);

struct FolderEntry {
  std::string name;
  EntryKind kind;
};
/// All entries, sorted by the bytes of their names.
Result<std::vector<FolderEntry>> list_folder(const fs::path& folder);

/// Streams entries in directory order, for folders that may be too large to list.
class FolderReader {
 public:
  static Result<FolderReader> open(const fs::path& folder);
  /// Nothing at the end.
  Result<std::optional<FolderEntry>> next();

 private:
  struct Close {
    void operator()(void* stream) const;
  };
  std::unique_ptr<void, Close> stream_;
};

// ---- reading -------------------------------------------------------------------------------------------------------

/// A regular file as a whole, links followed; more than `max_size` bytes fail with EFBIG.
Result<std::string> read_file(const fs::path& file, std::size_t max_size);

/// An open regular file that is read in pieces; folders, pipes and devices are refused unread. `link_refused`: a link
/// in its place fails with ELOOP.
class FileReader {
 public:
  static Result<FileReader> open(const fs::path& file, bool link_refused = false);

  /// Fills the buffer as far as the file goes; 0 at its end.
  Result<std::size_t> read(char* buffer, std::size_t size);
  /// pread(): thread-safe.
  Result<std::size_t> read_at(std::uint64_t offset, char* buffer, std::size_t size) const;
  Result<EntryStatus> status() const;
  /// Whether anybody else has the file open or runs it. Takes a write lease: until this reader closes, other opens
  /// block.
  bool is_open_elsewhere();
  /// Takes a read lease: writers block until this reader closes. False when the file is already open for writing.
  bool keep_writers_out();
  /// A /proc/self/fd path to this very file, for the functions that take paths.
  fs::path path() const;
  int descriptor() const { return descriptor_; }

 private:
  explicit FileReader(Descriptor descriptor) : descriptor_(std::move(descriptor)) {}
  Descriptor descriptor_;
};

/// The bytes available to this user on the folder's file system.
Result<std::uint64_t> free_space(const fs::path& folder);

struct HashedFile {
  std::string sha256;
  std::uint64_t size = 0;
  bool operator==(const HashedFile&) const = default;
};
/// Reads in small blocks: memory does not grow with the file. Fails once `cancelled` is stopped.
Result<HashedFile> hash_file_with_size(const fs::path& file, std::stop_token cancelled = {});

// ---- changing ------------------------------------------------------------------------------------------------------

enum class Opening {
  create_new,  // fails with EEXIST when the name is taken, by a link too
  replace,     // empties an existing file
  append,
  keep,  // creates it when absent, leaves its content
};

/// A file being written; a symlink in its place is never followed. Closing without close() loses no data, but errors
/// from close() go unreported.
class FileWriter {
 public:
  static Result<FileWriter> open(const fs::path& file, Opening how);

  Result<void> write(std::string_view bytes);
  Result<void> write_at(std::uint64_t offset, std::string_view bytes);
  Result<void> truncate(std::uint64_t size);
  /// Starts writeback without waiting (sync_file_range), so that a later flush of many files has little to do.
  void begin_flush();
  Result<void> flush();
  Result<void> close();
  Result<EntryStatus> status() const;
  int descriptor() const { return descriptor_; }

 private:
  friend class OpenFolder;
  explicit FileWriter(Descriptor descriptor) : descriptor_(std::move(descriptor)) {}
  Descriptor descriptor_;
};

/// A directory descriptor, valid even if the folder is renamed. Its functions take relative paths without symlinks, and
/// are thread-safe.
class OpenFolder {
 public:
  /// A link or another thing in its place fails with ENOTDIR.
  static Result<OpenFolder> open(const fs::path& folder);

  /// One level; the folder above it must be there.
  Result<void> create_folder(const std::string& path) const;
  Result<FileWriter> create_file(const std::string& path) const;

  /// A /proc/self/fd path to this folder, for the functions that take paths.
  fs::path path() const;

 private:
  OpenFolder(fs::path name, Descriptor descriptor, bool is_shared)
      : name_(std::move(name)), descriptor_(std::move(descriptor)), is_shared_(is_shared) {}
  fs::path name_;
  Descriptor descriptor_;
  bool is_shared_;  // lies in a held folder
};

// New files and folders are private to the user, but for those in a held folder (held_folder.hpp), which get the usual
// modes.

Result<void> create_folder(const fs::path& folder);
/// With the mode of the original, writable for its owner.
Result<void> create_folder_like(const fs::path& original, const fs::path& folder);
/// Like `mkdir -p`.
Result<void> create_folders(const fs::path& folder);

Result<void> remove_file(const fs::path& file);
Result<void> remove_file_if_present(const fs::path& file);
Result<void> remove_empty_folder(const fs::path& folder);
/// Removes a whole tree without following symlinks. A missing path is no failure. A folder mounted inside fails with
/// EXDEV before anything is removed. The parent folder is flushed, so that no power cut brings the tree back.
Result<void> remove_tree(const fs::path& folder);

/// Whether a file goes, by its path in the folder. Called from several threads, right before the removal.
using FileChoice = std::function<bool(const std::string& file)>;
/// The same for the chosen files, and the folders that are empty then. What cannot be deleted stays, and does not stop
/// the rest. Fails while anything is left.
Result<void> remove_from_tree(const fs::path& folder, const FileChoice& goes);

// After a failure of the next three nothing has moved, unless the disk itself fails (EIO, EROFS): then either place may
// hold it. Parent folders are flushed, so that no later write can reach the disk before the move.

/// Renames within one file system; fails with EEXIST when the target exists.
Result<void> move_no_replace(const fs::path& from, const fs::path& to);
/// The same for one file of many; the caller flushes the volume after the last. Works in the user's read-only folders
/// too, which keep their mode.
Result<void> move_no_replace_unflushed(const fs::path& from, const fs::path& to);
/// Atomically renames a file over another, or to a free name.
Result<void> replace_file_write_through(const fs::path& from, const fs::path& to);

/// Copies the content and, as far as the file system allows, permissions (0777), modification time and `user.` extended
/// attributes. `to` must not exist.
Result<void> copy_file_to_free_place(const fs::path& from, const fs::path& to);

/// A hard link, on the same mount. `to` must not exist. FAT and exFAT have none, and the kernel may refuse one
/// for another user's file (fs.protected_hardlinks).
Result<void> link_file(const fs::path& from, const fs::path& to);

/// Mode 0700.
Result<void> make_executable(const FileReader& file);

Result<void> set_modified(const fs::path& file, Instant when);

/// The extended attribute `user.NAME`; nothing when the file has none. The file system may not support them at all.
Result<std::optional<std::string>> read_attribute(const fs::path& file, std::string_view name, std::size_t max_size);
Result<void> write_attribute(const fs::path& file, std::string_view name, std::string_view value);

/// syncfs() of the file system that holds this folder.
Result<void> flush_volume(const fs::path& folder);

/// Called before each change, from any thread. A result other than 0 is the errno with which the change fails, undone.
/// Two calls only report, and their result is ignored: "move from" names the source right before a "move" or "replace",
/// and "flush folder" follows each fsync of a directory. For tests only; set it while nothing runs.
using ChangeHook = std::function<int(std::string_view what, const fs::path& path)>;
void set_change_hook(ChangeHook hook);

}  // namespace hub
