#include "install_queue/commands.hpp"

#include "install_queue/claims.hpp"
#include "install_queue/refresh.hpp"

namespace hub {

std::vector<Command> install_queue_commands() {
  return {
      {.name = "get_hub_install_queue", .exception_text = "Queue unavailable", .read = reads(get_hub_install_queue)},
      {.name = "set_hub_install_queue_preferences",
       .exception_text = "Queue unavailable",
       .read = reads(set_hub_install_queue_preferences, request_as<QueuePreferences>)},
      {.name = "preview_hub_install_queue_targets",
       .exception_text = "Queue unavailable",
       .read = reads(preview_hub_install_queue_targets, Argument<std::string>{"id"})},
      {.name = "claim_hub_install_queue",
       .exception_text = "Queue unavailable",
       .read = reads(claim_hub_install_queue, Argument<std::string>{"id"},
                     Argument<std::optional<std::vector<std::string>>>{"targetTokens"})},
      {.name = "check_hub_install_queue_target",
       .exception_text = "Queue unavailable",
       .read = reads(check_hub_install_queue_target, Argument<std::string>{"id"},
                     Argument<std::optional<std::string>>{"targetToken"})},
      {.name = "update_hub_install_queue",
       .exception_text = "Queue unavailable",
       .read = reads(update_hub_install_queue, request_as<QueueStatus>)},
  };
}

}  // namespace hub
