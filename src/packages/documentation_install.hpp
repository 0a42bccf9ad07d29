#pragma once
// Copies an add-on's documents out of its archive into the store, each byte checked against what was signed. The folder
// appears whole, by one rename, or not at all.

#include "packages/documentation_store.hpp"

namespace hub {

/// The documentation step of a bundle install: takes the lock, and installs unless the store holds the same signed
/// documentation already. Other documentation of this version is refused.
Result<void> ensure_creator_documentation(const ZipArchive& archive, const CanonicalDocumentationBinding& files,
                                          const std::string& addon_id, const std::string& version,
                                          const std::string& archive_sha256);

/// At start-up: removes what killed installs and removals left in the staging folder. Fails, and leaves them, while
/// another Hub holds a documentation lock.
Result<void> remove_abandoned_documentation_transactions();

}  // namespace hub
