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

}  // namespace hub
