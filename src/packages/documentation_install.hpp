#pragma once
// Copies an add-on's documents out of its archive into the store, each byte checked against what was signed. The folder
// appears whole, by one rename, or not at all.

#include "packages/documentation_store.hpp"

namespace hub {

struct DocumentationInstall {
  const ZipArchive& archive;
  const CanonicalDocumentationBinding& files;
  ContentPolicyMode mode = ContentPolicyMode::strict;
  const InstalledDocumentationManifest& manifest;
  fs::path transaction_folder;  // empty; after a failure the caller removes it with all that it holds
  fs::path root, folder;        // the store, and the place in it, which must be free
};

/// The caller holds the documentation lock of this version.
Result<void> install_creator_documentation(const DocumentationInstall& install);

/// The documentation step of a bundle install: takes the lock, and installs unless the store holds the same signed
/// documentation already. Other documentation of this version is refused.
Result<void> ensure_creator_documentation(const ZipArchive& archive, const CanonicalDocumentationBinding& files,
                                          const std::string& addon_id, const std::string& version,
                                          const std::string& archive_sha256);

/// For the start: removes the transaction folders of installs that were killed. Fails, and leaves them, while another
/// Hub holds a documentation lock.
Result<void> remove_abandoned_documentation_transactions();

}  // namespace hub
