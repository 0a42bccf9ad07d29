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
  std::optional<std::string> addon_id;  // always there for the kind "addon"
};

/// One folder of the archive that becomes one package folder of a target.
struct PackageMapping {
  std::optional<std::string> source_id;
  std::string source;  // "." is the whole archive
  std::string target, destination;
};

/// One step of a recipe, which copies files of a plain archive into a package folder; texts as signed.
struct RecipeOperation {
  std::string operation, source, target, destination;
  std::optional<std::string> source_sha256, source_id = {};
};

struct RequiredSourceFile {
  std::string path;
  std::optional<std::string> sha256;
};

struct RequiredInstalledFile {
  std::string path, target;  // the path begins with the package's folder in a bundle profile only
  std::optional<std::string> sha256;
};

/// The signed installation object, read whole. A profile has either a root folder or mappings.
struct InstallationContract {
  Json as_signed;  // the package's own manifest must repeat parts of it
  std::string profile;
  std::vector<std::string> targets;
  std::string root_folder;
  std::vector<std::string> required_files;  // of tvpkg-1 alone; the others name theirs below
  std::vector<RequiredSourceFile> source_required_files;
  std::vector<RequiredInstalledFile> installed_required_files;
  std::vector<RecipeOperation> operations;  // of the recipes
  std::vector<PackageMapping> mappings;
  std::vector<SignedDependency> dependencies;
  std::vector<SignedConflict> conflicts;
};

/// What exactly was signed for one package.
struct SignedInstallAuthorization {
  std::optional<std::uint64_t> catalog_sequence, package_byte_size;
  std::optional<std::string> publication_id, addon_version_id, catalog_id;
  std::string canonical_manifest_sha256;
  InstallationContract contract;
};

/// The profiles that map an archive to several package folders.
bool is_bundle_profile(std::string_view profile);

Result<InstallationContract> read_installation_contract(const Json& installation);

/// Whether it was signed for this target, and the target is one of this simulator.
bool is_signed_for(const InstallationContract& contract, std::string_view target, std::string_view simulator_id);

/// The folders that the installation makes in this target, in signed order.
std::vector<std::string> package_names_for(const InstallationContract& contract, std::string_view target);

}  // namespace hub
