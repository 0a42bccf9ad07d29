#include "packages/commands.hpp"

#include "packages/requests.hpp"

namespace hub {

std::vector<Command> package_commands() {
  return {
      {.name = "list_addon_documentation",
       .in_order = true,
       .read = reads(not_built_yet, request_as<DocumentationInstallationRequest>)},
      {.name = "open_addon_documentation",
       .in_order = true,
       .read = reads(not_built_yet, request_as<DocumentationFileRequest>)},
      {.name = "reveal_addon_documentation",
       .in_order = true,
       .read = reads(not_built_yet, request_as<DocumentationInstallationRequest>)},
  };
}

}  // namespace hub
