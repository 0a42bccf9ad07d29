#pragma once
// The one rule by which the Hub deletes from a package folder: only what it can bring back.

#include <unordered_map>

#include "platform/files.hpp"

namespace hub {

/// A package folder that has to go, or the files that an uninstall has moved out of one.
struct Leftover {
  fs::path folder;
  /// The folder in its place, or the one that will be: what it holds too is no loss.
  fs::path successor = {};
  /// An interrupted copy from or to the successor may lie in the folder, so the beginning of a file counts as a copy.
  bool may_hold_cut_copies = false;
  /// By path in the folder: the files as they were before they moved one by one, which changes their change time.
  std::unordered_map<std::string, EntryStatus> before_move = {};
};

/// The files of a leftover that the Hub can bring back: their very bytes are listed in the folder's own install
/// manifest, or stand in its successor. An installed layout.json counts even when it has changed: tools write it anew,
/// and it fits no other version.
class ReplaceableFiles {
 public:
  explicit ReplaceableFiles(const Leftover& leftover);

  /// False for a folder that the Hub did not install.
  bool has_inventory() const { return !installed_.empty(); }

  /// `file`: its path in the folder, as spelled on disk. Reads only what was changed, moved or copied since the
  /// install. Thread-safe.
  bool contains(const std::string& file) const;

 private:
  bool is_untouched(const std::string& file, const EntryStatus& status) const;
  bool stands_in_successor(const std::string& file, const EntryStatus& status) const;

  const Leftover& leftover_;
  std::unordered_map<std::string, HashedFile> installed_;  // by lower-cased path in the folder
  Instant unpacked_from_, unpacked_until_;
};

}  // namespace hub
