#pragma once
// The `documentation` section of a canonical manifest: manuals, which file each is, and its place in the add-on's
// documentation folder.

#include "packages/canonical_manifest.hpp"

namespace hub {

/// Ordered by path. Nothing without a section; one that holds null is a section.
Result<std::optional<CanonicalDocumentationBinding>> read_canonical_documentation_binding(
    const Json* section, const CanonicalManifestFiles& files, const Json& signed_installation,
    std::string_view profile);

/// Such a file would land in the simulator.
bool documentation_source_inside_mapping(const std::vector<PackageMapping>& mappings, std::string_view source);

}  // namespace hub
