#include "shell/commands.hpp"

#include "shell/requests.hpp"

namespace hub {

std::vector<Command> shell_commands() {
  return {
      {.name = "open_addon_description_link",
       .in_order = true,
       .read = reads(not_built_yet, Argument<std::string>{"url"})},
      {.name = "record_deep_link_processed",
       .in_order = true,
       .read = reads(not_built_yet, request_as<DeepLinkDiagnosticRequest>)},
  };
}

}  // namespace hub
