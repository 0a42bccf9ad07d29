#pragma once
// The `documentation` section of a canonical manifest: manuals, which file each is, and its place in the add-on's
// documentation folder.

#include "packages/canonical_manifest.hpp"

namespace hub {

/// Ordered by path. Nothing when the section is absent; a null section is refused.
Result<std::optional<CanonicalDocumentationBinding>> read_canonical_documentation_binding(
    const Json* section, const CanonicalManifestFiles& files, const InstallationContract& contract);

}  // namespace hub
