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

/// Nothing when the installation has no documentation.
Result<std::optional<DocumentationListing>> list_addon_documentation(std::string_view installation_id);
Result<void> open_addon_documentation(std::string_view installation_id, std::string_view document_id);
Result<void> reveal_addon_documentation(std::string_view installation_id);

/// Removes what no installation refers to, and only folders that are complete and unchanged. Others stay for good.
Result<void> remove_unreferenced_documentation();

}  // namespace hub
