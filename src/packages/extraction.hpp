#pragma once
// Unpacks what was signed into a new package folder, on all cores: each file is unpacked, hashed and written once, and
// the size limits are enforced while streaming. After a failure the caller removes the partly filled folder.

#include "operations/progress.hpp"
#include "packages/archive_validation.hpp"

namespace hub {

struct ExtractedPackage {
  ManagedFileInventory inventory;  // ordered; as on disk, where a folder spelled in several ways has its first spelling
  std::optional<ManagedFileInventory> as_signed;  // only where that differs

  /// For comparisons with what the package says about itself, such as its layout.json.
  const ManagedFileInventory& signed_inventory() const { return as_signed ? *as_signed : inventory; }
};

/// What an install needs on the disk beside its files: 512 MiB.
inline constexpr std::uint64_t disk_space_margin = 536870912;

Result<void> require_disk_space(std::uint64_t required, const fs::path& folder);

/// For an archive whose own digest has been verified.
Result<OpenedPackage> open_package(const fs::path& archive, const PackageIdentity& identity,
                                   const SignedInstallAuthorization& authorization);

/// Called before the free space is checked, with the same arguments as require_disk_space().
using MakeRoom = void(std::uint64_t required, const fs::path& folder);

/// `staging_folder`: the future package folder, empty.
Result<ExtractedPackage> extract_validated_package(OpenedPackage& package, const fs::path& staging_folder,
                                                   std::string_view package_name,
                                                   const SignedInstallAuthorization& authorization,
                                                   std::string_view logical_target, InstallProgressReporter& reporter,
                                                   MakeRoom* make_room = nullptr);

}  // namespace hub
