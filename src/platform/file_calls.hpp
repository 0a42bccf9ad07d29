#pragma once
// What the files that access the disk share.

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include "platform/files.hpp"
#include "platform/system_error.hpp"

namespace hub::file_calls {

/// Refuses a path with a NUL byte, where the system would truncate it.
Result<const char*> system_path(const fs::path& path);

/// A path for the *at() calls. Below a held folder (held_folder.hpp) it starts at that folder's descriptor.
struct Location {
  std::shared_ptr<const Descriptor> start;
  std::string path;

  int folder() const { return start ? int{*start} : AT_FDCWD; }
  const char* name() const { return path.c_str(); }
};
Result<Location> locate(const fs::path& path);
/// For changes: fails with ELOOP when a symlink lies between a held folder and the last name. The name itself may be
/// one.
Result<Location> locate_without_links(const fs::path& path);

/// With openat2() the kernel refuses a path that leaves the folder or meets a symlink or a mount point, even one put
/// there meanwhile.
Result<Descriptor> open_below(int folder, const std::string& path, int flags, mode_t mode = 0,
                              bool crosses_mounts = false);

Result<struct stat> descriptor_status(int descriptor);
Result<EntryStatus> status_of(int descriptor);
Result<void> require_regular(int descriptor);

struct CloseFolder {
  void operator()(DIR* stream) const { closedir(stream); }
};
using FolderStream = std::unique_ptr<DIR, CloseFolder>;
Result<FolderStream> as_stream(Descriptor folder);
/// By the bytes of their names.
Result<std::vector<FolderEntry>> sorted_entries(DIR* stream);

}  // namespace hub::file_calls
