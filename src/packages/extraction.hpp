#pragma once
// Unpacks what was signed into a new package folder, on all cores: each file is unpacked, hashed and written once, and
// every limit holds while its bytes flow. After a failure the folder holds a part of the files; it is the caller's.

#include "operations/progress.hpp"
#include "packages/archive_validation.hpp"

namespace hub {

struct ExtractedPackage {
  ManagedFileInventory inventory;  // ordered; as on disk, where a folder spelled in several ways has its first spelling
  std::optional<ManagedFileInventory> as_signed;  // only where that differs

  /// For comparisons with what the package says about itself, such as its layout.json.
  const ManagedFileInventory& signed_inventory() const { return as_signed ? *as_signed : inventory; }
};

/// For an archive whose own digest has been verified.
Result<OpenedPackage> open_package(const fs::path& archive, const PackageIdentity& identity,
                                   const SignedInstallAuthorization& authorization);
Result<FileReader> open_package_archive(const fs::path& archive);

/// `staging_folder`: the package folder to be, empty.
Result<ExtractedPackage> extract_validated_package(OpenedPackage& package, const fs::path& staging_folder,
                                                   std::string_view package_name,
                                                   const SignedInstallAuthorization& authorization,
                                                   std::string_view logical_target, InstallProgressReporter& reporter);

/// Before documentation is copied out of an archive that was not unpacked in this operation.
Result<void> check_documentation_archive_limits(const ZipArchive& archive);

}  // namespace hub
