#pragma once
// Validates a whole archive before a byte is written: names, kinds, sizes and magic bytes of its entries, and that they
// are exactly the files that were signed. Plans which entry goes where.

#include "packages/recipe_expansion.hpp"

namespace hub {

/// An archive opened and read once for an operation, whatever the number of packages in it.
struct OpenedPackage {
  ZipArchive archive;
  CanonicalPackageManifest manifest;
  std::optional<SourceInventory> sources;  // set when the first package of a recipe archive is planned
};

/// Answers the files to write for one package of the archive, all of which is validated first.
Result<ExtractionPlan> validate_signed_package_archive(OpenedPackage& package, std::string_view package_name,
                                                       const SignedInstallAuthorization& authorization,
                                                       std::string_view logical_target);

}  // namespace hub
