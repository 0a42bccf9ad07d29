#pragma once
// What a signed publication says about an installation. Later steps trust this and the archive's digest, never the
// request.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json.hpp"

namespace hub {

struct SignedConflict {
  std::string package_name, label, severity, note;
};

struct SignedDependency {
  std::string id, label, kind;
  bool required = false;
  std::string note;
  std::optional<std::string> addon_id;  // always there for the kind "addon"
};

/// One folder of the archive that becomes one package folder of a target.
struct PackageMapping {
  std::optional<std::string> source_id;
  std::string source;  // "." is the whole archive
  std::string target, destination;
};

/// Which files of a plain archive go where; texts as signed.
struct InstallRecipe {
  struct Operation {
    std::string operation, source, target, destination;
    std::optional<std::string> source_sha256;
  };
  struct SourceFile {
    std::string path;
    std::optional<std::string> sha256;
  };
  struct InstalledFile {
    std::string path, target, sha256;
  };

  std::string root_folder;
  std::vector<Operation> operations;
  std::vector<SourceFile> source_required_files;
  std::vector<InstalledFile> installed_required_files;
};

/// The signed installation object, read whole. A profile has either a root folder or mappings.
struct InstallationContract {
  std::string profile;
  std::vector<std::string> targets;
  std::string root_folder;
  std::vector<std::string> required_files;  // of tvpkg-1 alone
  std::optional<InstallRecipe> recipe;      // of install-recipe-1 alone
  std::vector<PackageMapping> mappings;
  std::vector<SignedDependency> dependencies;
  std::vector<SignedConflict> conflicts;
};

/// What exactly was signed for one package and one target.
struct SignedInstallAuthorization {
  std::optional<std::uint64_t> catalog_sequence, package_byte_size;
  std::optional<std::string> publication_id, addon_version_id, catalog_id, canonical_manifest_sha256;
  std::vector<std::string> required_files;  // relative to the package folder
  std::vector<SignedConflict> conflicts;
  std::optional<Json> installation;
  std::optional<InstallRecipe> recipe;  // of install-recipe-1 alone
};

/// The profiles that map an archive to several package folders.
bool is_bundle_profile(std::string_view profile);
/// The installation if it has such a profile, else nullptr.
const Json* is_profile_v2_package(const Json* installation);

Result<InstallationContract> read_installation_contract(const Json& installation);

/// Whether it was signed for this target, and the target is one of this simulator.
bool is_signed_for(const InstallationContract& contract, std::string_view target, std::string_view simulator_id);

/// The contract's part of the authorisation for this target. The caller adds the ids, the size and the digest.
SignedInstallAuthorization authorization_for(const InstallationContract& contract, const Json& installation,
                                             std::string_view target);

/// The mappings alone, of a bundle profile.
Result<std::vector<PackageMapping>> parse_package_mappings(const Json& installation);

}  // namespace hub
