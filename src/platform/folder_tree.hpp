#pragma once
// Lists everything below a folder. No symlink is followed: a tree that holds anything but files and folders is refused.

#include "platform/files.hpp"

namespace hub {

/// Paths below the root, as spelled on disk.
struct FolderTree {
  std::vector<std::string> folders;  // each before those inside it
  std::vector<std::string> files;
};

struct TreeTexts {
  std::string_view list;   // the prefix of a failure to list a folder
  std::string_view other;  // the message for a symlink, pipe, socket or device, which its path follows
};

/// The caller has checked that the root itself is no symlink.
Result<FolderTree> list_tree(const fs::path& root, const TreeTexts& texts);

}  // namespace hub
