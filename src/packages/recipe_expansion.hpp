#pragma once
// Expands a signed recipe or mapping into the files to write: which archive entry goes where in the package folder.
// The messages of the destination checks say "install-recipe-1" in every profile.

#include "packages/canonical_manifest.hpp"
#include "registry/records.hpp"

namespace hub {

/// A payload file of the archive that the signed manifest lists.
struct ArchiveSource {
  std::string_view path;
  std::size_t entry_index = 0;
  std::uint64_t size_bytes = 0, packed_bytes = 0;
  const CanonicalManifestFile* listed = nullptr;
};
/// Ordered by path.
using SourceInventory = std::vector<ArchiveSource>;

/// One file to write.
struct ValidatedArchiveEntry {
  std::string path;  // below the package folder
  Digest sha256{};   // as the signed manifest lists it
  std::size_t entry_index = 0;
  std::uint64_t size_bytes = 0;
};
/// In archive order for tvpkg-1, else ordered by path.
using ExtractionPlan = std::vector<ValidatedArchiveEntry>;

Result<void> check_recipe1_required_sources(const InstallationContract& contract, std::string_view target,
                                            const SourceInventory& sources);
Result<ExtractionPlan> expand_recipe1(const InstallationContract& contract, std::string_view target,
                                      const SourceInventory& sources);

/// tvpkg-2 and install-recipe-2: the one package folder that the mapping makes.
Result<ExtractionPlan> expand_mapping(const InstallationContract& contract, const PackageMapping& mapping,
                                      const SourceInventory& sources);

// After the files were written. Their paths begin with the package's name; `inventory` is ordered by path.

using ManagedFileInventory = std::vector<ManagedFileInventoryEntry>;

Result<void> check_recipe1_installed_requirements(std::string_view package_name, const InstallationContract& contract,
                                                  std::string_view target, const ManagedFileInventory& inventory);
Result<void> check_profile_v2_installed_requirements(std::string_view package_name,
                                                     const InstallationContract& contract, std::string_view target,
                                                     const ManagedFileInventory& inventory);

}  // namespace hub
