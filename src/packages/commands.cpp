#include "packages/commands.hpp"

#include "packages/documentation.hpp"

namespace hub {
namespace {

auto list_documents(const DocumentationInstallationRequest& request) {
  return list_addon_documentation({request.installation_id, request.target_token});
}

Result<void> open_document(const DocumentationFileRequest& request) {
  return open_addon_documentation({request.installation_id, request.target_token}, request.document_id);
}

Result<void> reveal_documents(const DocumentationInstallationRequest& request) {
  return reveal_addon_documentation({request.installation_id, request.target_token});
}

}  // namespace

std::vector<Command> package_commands() {
  return {
      {.name = "list_addon_documentation",
       .in_order = true,
       .read = reads(list_documents, request_as<DocumentationInstallationRequest>)},
      {.name = "open_addon_documentation", .read = reads(open_document, request_as<DocumentationFileRequest>)},
      {.name = "reveal_addon_documentation",
       .read = reads(reveal_documents, request_as<DocumentationInstallationRequest>)},
  };
}

}  // namespace hub
