#pragma once
// The package's own list of its files, `_talvena/canonical-package-manifest.json`. The signed publication names its
// digest, so its content is signed too.

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/digest.hpp"
#include "catalog/publication.hpp"
#include "packages/content_policy.hpp"
#include "platform/zip_archive.hpp"

namespace hub {

inline constexpr std::string_view canonical_manifest_name = "_talvena/canonical-package-manifest.json";
inline constexpr std::string_view reserved_folder = "_talvena/";

struct CanonicalManifestFile {
  Digest sha256{};
  std::uint64_t byte_size = 0;
  FileReviewClass review_class = FileReviewClass::none;
};

struct PathHash : std::hash<std::string_view> {
  using is_transparent = void;
};
/// By path: below the package folder in tvpkg-1, else in the archive. No two collide on a case-insensitive file system.
using CanonicalManifestFiles = std::unordered_map<std::string, CanonicalManifestFile, PathHash, std::equal_to<>>;

/// A manual and the like, which goes to the documentation store, not into the simulator.
struct CanonicalDocumentationFile {
  std::string id, source_id, source, path, role, title;
  std::string sha256;
  std::uint64_t byte_size = 0;
};
using CanonicalDocumentationBinding = std::vector<CanonicalDocumentationFile>;

struct CanonicalPackageManifest {
  std::optional<CanonicalDocumentationBinding> documentation;
  CanonicalManifestFiles files;
};

/// The names under which the request asked for a package.
struct PackageIdentity {
  std::string package_name, addon_id, version;
};

Result<CanonicalPackageManifest> read_canonical_package_manifest(const ZipArchive& archive,
                                                                 const PackageIdentity& identity,
                                                                 const SignedInstallAuthorization& authorization);

/// The same for the manifest's text, whose digest has been verified.
Result<CanonicalPackageManifest> parse_canonical_manifest(std::string_view text, const PackageIdentity& identity,
                                                          const SignedInstallAuthorization& authorization);

}  // namespace hub
