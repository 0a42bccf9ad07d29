#pragma once
// The documentation of installed add-ons, for the page; and its removal once no installation needs it.

#include <string>
#include <vector>

#include "packages/documentation_store.hpp"

namespace hub {

struct DocumentationListing {
  std::string addon_id, version;
  std::vector<InstalledDocumentationFile> files;
};
BOOST_DESCRIBE_STRUCT(DocumentationListing, (), (addon_id, version, files))

/// A package folder that the user copied to another Community folder has brought its id along: the token tells the two
/// apart.
struct InstallationReference {
  std::string installation_id;
  std::optional<std::string> target_token;
};

/// Nothing when the installation has no documentation.
Result<std::optional<DocumentationListing>> list_addon_documentation(const InstallationReference& installation);
Result<void> open_addon_documentation(const InstallationReference& installation, std::string_view document_id);
Result<void> reveal_addon_documentation(const InstallationReference& installation);

/// Removes what no installation refers to, and only folders that are complete and unchanged. Others stay for good.
/// Fails while the registry waits to be rebuilt.
Result<void> remove_unreferenced_documentation();

}  // namespace hub
