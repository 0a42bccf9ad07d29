#include "reports/commands.hpp"

#include "reports/requests.hpp"

namespace hub {

std::vector<Command> report_commands() {
  return {
      {.name = "sync_hub_installations",
       .exception_text = "Synchronization worker failed: ",
       .read = reads(not_built_yet, request_as<SyncHubInstallationsRequest>)},
  };
}

}  // namespace hub
