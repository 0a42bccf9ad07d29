#include "account/commands.hpp"

#include "account/requests.hpp"

namespace hub {

std::vector<Command> account_commands() {
  return {
      {.name = "begin_hub_pairing",
       .exception_text = "Pairing worker failed: ",
       .read = reads(not_built_yet, request_as<BeginHubPairingRequest>)},
      {.name = "poll_hub_pairing",
       .exception_text = "Pairing worker failed: ",
       .read = reads(not_built_yet, request_as<PollHubPairingRequest>)},
      {.name = "cancel_hub_pairing", .in_order = true, .read = reads(not_built_yet, request_as<PollHubPairingRequest>)},
      {.name = "open_hub_pairing_browser",
       .in_order = true,
       .read = reads(not_built_yet, request_as<OpenHubPairingBrowserRequest>)},
      {.name = "open_hub_korva_browser", .in_order = true, .read = reads(not_built_yet)},
      {.name = "get_hub_account_status",
       .exception_text = "Account status worker failed: ",
       .read = reads(not_built_yet)},
      {.name = "disconnect_hub_account",
       .exception_text = "Disconnection worker failed: ",
       .read = reads(not_built_yet)},
      {.name = "get_saved_addons",
       .exception_text = "Saved list worker unavailable.",
       .read = reads(not_built_yet, Argument<std::vector<std::string>>{"addonIds"})},
      {.name = "set_saved_addon",
       .exception_text = "Saved list worker unavailable.",
       .read = reads(not_built_yet, Argument<std::string>{"addonId"}, Argument<bool>{"enabled"})},
  };
}

}  // namespace hub
