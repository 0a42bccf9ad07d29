#pragma once
// What files.cpp and file_changes.cpp share.

#include <dirent.h>
#include <sys/stat.h>

#include "platform/files.hpp"
#include "platform/system_error.hpp"

namespace hub::file_calls {

/// Refuses a path with a NUL byte, where the system would truncate it.
Result<const char*> system_path(const fs::path& path);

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
