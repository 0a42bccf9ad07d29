#pragma once
// Judges a whole archive before a byte of it is written: names, kinds, sizes and first bytes of its entries, and that
// they are exactly the files that were signed. Says which entry goes where.

#include "packages/recipe_expansion.hpp"

namespace hub {

/// An archive opened and read once for an operation, whatever the number of packages in it.
struct OpenedPackage {
  ZipArchive archive;
  std::optional<CanonicalPackageManifest> manifest;
  std::optional<SourceInventory> sources;  // since the first package of an archive with instructions was planned
};

Result<ExtractionPlan> validate_signed_package_archive(OpenedPackage& package, std::string_view package_name,
                                                       const SignedInstallAuthorization& authorization,
                                                       std::string_view logical_target);

}  // namespace hub
