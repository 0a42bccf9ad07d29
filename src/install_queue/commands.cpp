#include "install_queue/commands.hpp"

#include "install_queue/requests.hpp"

namespace hub {

std::vector<Command> install_queue_commands() {
  return {
      {.name = "get_hub_install_queue", .exception_text = "Queue unavailable", .read = reads(not_built_yet)},
      {.name = "set_hub_install_queue_preferences",
       .exception_text = "Queue unavailable",
       .read = reads(not_built_yet, request_as<QueuePreferences>)},
      {.name = "preview_hub_install_queue_targets",
       .exception_text = "Queue unavailable",
       .read = reads(not_built_yet, Argument<std::string>{"id"})},
      {.name = "claim_hub_install_queue",
       .exception_text = "Queue unavailable",
       .read = reads(not_built_yet, Argument<std::string>{"id"},
                     Argument<std::optional<std::vector<std::string>>>{"targetTokens"})},
      {.name = "check_hub_install_queue_target",
       .exception_text = "Queue unavailable",
       .read = reads(not_built_yet, Argument<std::string>{"id"}, Argument<std::optional<std::string>>{"targetToken"})},
      {.name = "update_hub_install_queue",
       .exception_text = "Queue unavailable",
       .read = reads(not_built_yet, request_as<QueueStatus>)},
  };
}

}  // namespace hub
