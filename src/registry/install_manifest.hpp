#pragma once
// What talvena-install.json says, the manifest that each managed package folder holds: which files are the Hub's, and
// what the registry should know of the installation. Keys that are not asked for here may hold anything.

#include "operations/managed_files.hpp"
#include "registry/records.hpp"

namespace hub {

/// The files of the package that the Hub put there, as paths inside its folder; every other file is the user's. The
/// first of paths that differ in letter case alone stands for all. The disk may spell accented letters in another way:
/// PackageFile::on_disk says how.
Result<std::vector<std::string>> read_managed_file_manifest(const fs::path& package_folder,
                                                            std::string_view package_name);

/// As written, which may be empty or no id at all. nullptr stands for a manifest that can't be read.
std::optional<std::string> read_manifest_installation_id(const Json* manifest);

/// Where a package folder was found.
struct InstallationPlace {
  fs::path community;
  std::string target_name;
  std::optional<std::string> target_token;
  std::optional<std::string> simulator_id;
};

Result<NativeRegistryEntry> registry_entry_from_install_manifest(const InstallationPlace& place,
                                                                 std::string_view package_name, const Json& manifest);

}  // namespace hub
