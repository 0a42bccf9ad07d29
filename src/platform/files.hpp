#pragma once
// The disk. Only this file changes it: every change passes one hook, by which tests end the process or let the call
// fail at any single step.
//
// A failure holds the system's own text and its errno, never a path; the caller says with or_say() what it was doing.
// Paths with a NUL byte are refused: the system would cut them. Every descriptor is closed in child processes. New
// folders and files belong to the user alone.

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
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

/// What a name stands for, itself, without following a link. Links, pipes, sockets and devices are `other`.
enum class EntryKind { file, folder, other };

struct EntryStatus {
  EntryKind kind = EntryKind::other;
  std::uint64_t size = 0;
  std::uint64_t hard_links = 1;
  std::uint64_t device = 0;  // the disk that it lies on
  Instant modified;
  bool offline = false;  // its content would first have to come from elsewhere; never so on Linux
};

Result<EntryStatus> inspect(const fs::path& path);
/// The failure says that nothing of that name is there; any other failure leaves it open.
bool is_not_found(const Failure& failure);
/// Links followed. A failure of any kind counts as absent.
bool is_present(const fs::path& path);
bool is_file(const fs::path& path);
bool is_folder(const fs::path& path);

Result<fs::path> canonical_path(const fs::path& path);

struct FolderEntry {
  std::string name;
  EntryKind kind;
};
/// All entries by the bytes of their names.
Result<std::vector<FolderEntry>> list_folder(const fs::path& folder);

/// One entry after the other in the disk's own order, for folders that may hold more than one wants to see.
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
  /// The same from any place in the file, for several threads at once.
  Result<std::size_t> read_at(std::uint64_t offset, char* buffer, std::size_t size) const;
  Result<EntryStatus> status() const;
  /// Whether anybody else has the file open or runs it. Until this reader closes, others who want to open it wait.
  bool is_open_elsewhere();
  /// Others who want to write the file wait until this reader closes. False when somebody writes it already.
  bool keep_writers_out();
  int descriptor() const { return descriptor_; }

 private:
  explicit FileReader(Descriptor descriptor) : descriptor_(std::move(descriptor)) {}
  Descriptor descriptor_;
};

/// What this user may still write on the disk that holds the folder.
Result<std::uint64_t> free_space(const fs::path& folder);

struct HashedFile {
  std::string sha256;
  std::uint64_t size = 0;
};
/// Reads in small blocks: memory does not grow with the file.
Result<HashedFile> hash_file_with_size(const fs::path& file);

// ---- changing ------------------------------------------------------------------------------------------------------

enum class Opening {
  create_new,  // fails with EEXIST when the name is taken, by a link too
  replace,     // empties an existing file
  append,
  keep,  // creates it when absent, leaves its content
};

/// A file being written; a link in its place is never followed. Closing without close() loses no bytes, only the news
/// of a late failure.
class FileWriter {
 public:
  static Result<FileWriter> open(const fs::path& file, Opening how);

  Result<void> write(std::string_view bytes);
  Result<void> write_at(std::uint64_t offset, std::string_view bytes);
  Result<void> truncate(std::uint64_t size);
  /// Lets the disk begin with what was written, without waiting: the flush of many files then finds little to do.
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

/// A folder held open, whatever happens to its name meanwhile. Its functions take paths relative to it that pass
/// through no link, and may be called from several threads.
class OpenFolder {
 public:
  /// A link or another thing in its place fails with ENOTDIR.
  static Result<OpenFolder> open(const fs::path& folder);

  /// One level; the folder above it must be there.
  Result<void> create_folder(const std::string& path) const;
  Result<FileWriter> create_file(const std::string& path) const;

  /// For all other functions: what is reached through this path lies in this very folder.
  fs::path path() const;

 private:
  OpenFolder(fs::path name, Descriptor descriptor) : name_(std::move(name)), descriptor_(std::move(descriptor)) {}
  fs::path name_;
  Descriptor descriptor_;
};

Result<void> create_folder(const fs::path& folder);
/// With every missing folder above it.
Result<void> create_folders(const fs::path& folder);

Result<void> remove_file(const fs::path& file);
Result<void> remove_empty_folder(const fs::path& folder);
/// A whole tree, links themselves and never what they point to. Nothing there is no failure.
Result<void> remove_tree(const fs::path& folder);

// After a failure of the next three nothing has moved. Parent folders are flushed, so that no later write can reach the
// disk before the move.

/// A file or folder gets another place on the same disk; fails with EEXIST when that is taken.
Result<void> move_no_replace(const fs::path& from, const fs::path& to);
/// The same for one file of many; the caller flushes the volume after the last.
Result<void> move_no_replace_unflushed(const fs::path& from, const fs::path& to);
/// A file takes the place of another, or a free one, in one step.
Result<void> replace_file_write_through(const fs::path& from, const fs::path& to);

/// Content, mode, time and the user's own attributes. `to` must be free.
Result<void> copy_file_to_free_place(const fs::path& from, const fs::path& to);

Result<void> set_modified(const fs::path& file, Instant when);

/// A note of the user's programs that travels with the file, not in its content (an extended attribute `user.NAME`).
/// Nothing when the file has none; the disk may not know them at all.
Result<std::optional<std::string>> read_attribute(const fs::path& file, std::string_view name, std::size_t max_size);
Result<void> write_attribute(const fs::path& file, std::string_view name, std::string_view value);

/// All that was written to the disk which holds this folder.
Result<void> flush_volume(const fs::path& folder);

/// What to say before each step's cause.
struct PublishTexts {
  std::string_view create, write, flush, publish;
};
/// A whole new file `name`, written aside as `name`.tmp, flushed and then put in place: afterwards it holds the old
/// content or the new one, whenever the power fails.
Result<void> publish_file(const fs::path& folder, std::string_view name, std::string_view bytes,
                          const PublishTexts& texts);
/// The same, given in pieces.
Result<void> publish_file(const fs::path& folder, std::string_view name, std::initializer_list<std::string_view> pieces,
                          const PublishTexts& texts);

/// Called before each change, from any thread. An answer other than 0 is the errno by which the change fails undone.
/// For tests alone; set it while nothing runs.
using ChangeHook = std::function<int(std::string_view what, const fs::path& path)>;
void set_change_hook(ChangeHook hook);

}  // namespace hub
