#include "shell/commands.hpp"

#include "shell/deep_links.hpp"
#include "shell/description_links.hpp"

namespace hub {

std::vector<Command> shell_commands() {
  return {
      {.name = "open_addon_description_link", .read = reads(open_addon_description_link, Argument<std::string>{"url"})},
      {.name = "record_deep_link_processed",
       .in_order = true,
       .read = reads(record_deep_link_processed, request_as<DeepLinkDiagnosticRequest>)},
  };
}

}  // namespace hub
