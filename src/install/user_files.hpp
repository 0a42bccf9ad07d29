#pragma once
// The user's own files in a package folder, which outlive every update and removal: all that its install manifest does
// not list. A folder without a manifest holds nothing else.

#include "platform/files.hpp"

namespace hub {

/// The add-on as which the folder was adopted; nothing for a folder that the Hub installed or does not know.
std::optional<std::string> read_adopted_addon_id(const fs::path& package_folder);

/// Whether its install manifest exists, but is not JSON: an interrupted copy leaves an empty file. Nothing says then
/// which files are the add-on's, as in an adopted copy.
bool has_malformed_manifest(const fs::path& package_folder);

/// Links or copies the user's files from the previous version of a package into its staging folder.
///
/// An adopted add-on never told the Hub which files are its own, so there a path that the new version brings too counts
/// as the add-on's, and is replaced. Anywhere else such a collision fails.
class UserFileCarrier {
 public:
  /// `brought`: the managed files of the new version, as in its manifest. `in_adopted_bundle`: another folder of the
  /// same add-on was adopted, which covers this one if it has no manifest.
  UserFileCarrier(std::string package_name, fs::path staging, const std::vector<std::string>& brought,
                  bool in_adopted_bundle = false);

  /// Does nothing when there is no previous version. The caller flushes the volume.
  Result<void> carry_over(const fs::path& community);

  /// Call it once the previous version has become the backup: whatever the user added, edited or deleted since
  /// carry_over() is brought up to date and flushed, so that deleting the backup loses nothing.
  Result<void> catch_up(const fs::path& backup);

 private:
  struct UserFile {
    std::string on_disk;
    std::uint64_t size = 0;
    Instant modified;
    bool operator==(const UserFile&) const = default;
  };

  Result<std::vector<std::string>> managed_files_of(const fs::path& previous) const;
  /// False when nothing had changed.
  Result<bool> update(const fs::path& previous);

  std::string package_name_;
  fs::path staging_;
  std::vector<std::string> brought_;  // inside the package folder
  bool in_adopted_bundle_;
  std::vector<UserFile> carried_;
};

/// Makes a new package folder with the user's files of `source`, a package that was moved aside, and flushes it.
/// Creates nothing when there are none. Where the manifest is malformed, they stay in `source`.
Result<void> recreate_bundle_folder(const fs::path& source, const fs::path& package_folder,
                                    const std::string& package_name);

}  // namespace hub
