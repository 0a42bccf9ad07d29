#pragma once
// What talvena-install.json says, the manifest that each managed package folder holds: which files are the Hub's, and
// what the registry should know of the installation. install/manifest_writer writes it. Its keys:
//
//   id, name, author, version                    the add-on
//   packageName                                  the folder's name, with which the paths below begin
//   managedFiles                                 the Hub's files; every other file in the folder is the user's
//   managedFileInventory                         the same, each with its sha256 and sizeBytes
//   requiredFiles                                what the simulator needs of them
//   installationId                               stays the same through updates
//   installedAt, installedBy                     of an install, and
//   unpackedFrom, unpackedUntil                  when its files were written, by the disk's clock, or
//   adoptedAt, adoptedBy                         of the user's own copy, which has no other managed file than this one
//   bundleOperationId, bundlePackageNames        the packages that were installed together
//   simulatorId, targetToken                     the folder for which it was installed
//   checksum, archiveSha256, archiveUrl,
//   cachePath, cacheHit                          the archive that it came from
//   catalogId, catalogSequence, catalogTrustId,
//   creatorAddonId, creatorAddonVersionId,
//   creatorPublicationId, packageProfile         what was signed. Older names of the last three are addonVersionId,
//                                                publicationId and formatVersion
//
// Keys that are not asked for here may hold anything.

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
