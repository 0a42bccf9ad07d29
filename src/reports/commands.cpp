#include "reports/commands.hpp"

#include "reports/installation_sync.hpp"

namespace hub {

std::vector<Command> report_commands() {
  return {
      {.name = "sync_hub_installations",
       .exception_text = "Synchronization worker failed: ",
       .read = reads(sync_hub_installations, request_as<SyncHubInstallationsRequest>)},
  };
}

}  // namespace hub
