#include <algorithm>
#include <iterator>

#include "account/commands.hpp"
#include "catalog/commands.hpp"
#include "downloads/commands.hpp"
#include "hub_update/commands.hpp"
#include "install/commands.hpp"
#include "install_queue/commands.hpp"
#include "library/commands.hpp"
#include "packages/commands.hpp"
#include "reports/commands.hpp"
#include "reviewer/commands.hpp"
#include "reviewer_channel/commands.hpp"
#include "shell/commands.hpp"
#include "shell/dispatcher.hpp"

namespace hub {

std::vector<Command> all_commands() {
  std::vector<Command> all;
  for (const auto commands_of_layer :
       {catalog_commands, account_commands, reviewer_channel_commands, hub_update_commands, package_commands,
        library_commands, report_commands, install_queue_commands, download_commands, install_commands,
        reviewer_commands, shell_commands})
    std::ranges::move(commands_of_layer(), std::back_inserter(all));
  return all;
}

}  // namespace hub
