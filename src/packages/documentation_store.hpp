#pragma once
// Where the manuals of installed add-ons live: outside the simulator, one folder for each version of an add-on, which
// exists only whole. Its manifest lists its files; each is marked as coming from the Internet.

#include <string>
#include <vector>

#include "base/record.hpp"
#include "packages/canonical_manifest.hpp"

namespace hub {

inline constexpr std::string_view documentation_manifest_name = ".talvena-documentation.json";
/// Below the root, for folders that are being installed or removed.
inline constexpr std::string_view documentation_staging_name = ".talvena-staging";
/// Below the root, for the locks.
inline constexpr std::string_view documentation_states_name = ".talvena-state";

struct InstalledDocumentationFile {
  std::string id, path, role, title, sha256;
  std::uint64_t size_bytes = 0;
  static constexpr RecordRules rules{.closed = true};
};
BOOST_DESCRIBE_STRUCT(InstalledDocumentationFile, (), (id, path, role, title, sha256, size_bytes))

struct InstalledDocumentationManifest {
  std::string schema_version, addon_id, version;
  std::string source_checksum;  // of the archive that the files came from
  std::vector<InstalledDocumentationFile> files;
  static constexpr RecordRules rules{.closed = true};
};
BOOST_DESCRIBE_STRUCT(InstalledDocumentationManifest, (), (schema_version, addon_id, version, source_checksum, files))

Result<fs::path> addon_documentation_folder(std::string_view addon_id, std::string_view version);
/// The state folder of the operation lock that guards it.
Result<fs::path> documentation_lock_path(std::string_view addon_id, std::string_view version);

InstalledDocumentationManifest build_installed_documentation_manifest(std::string addon_id, std::string version,
                                                                      std::string source_checksum,
                                                                      const CanonicalDocumentationBinding& files);
std::string serialize_installed_documentation_manifest(const InstalledDocumentationManifest& manifest);
Result<InstalledDocumentationManifest> read_installed_documentation_manifest(const fs::path& folder);

/// Marks the document, in an extended attribute, as coming from the Internet; a stricter mark is kept.
Result<void> mark_documentation_file(const fs::path& folder, const fs::path& document);
/// The same for every listed document that exists. A symlink on the way to one is a failure.
Result<void> protect_documentation_files(const fs::path& folder, const std::vector<InstalledDocumentationFile>& files);

}  // namespace hub
