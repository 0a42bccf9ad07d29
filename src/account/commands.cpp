#include "account/commands.hpp"

#include "account/account_pages.hpp"
#include "account/pairing.hpp"
#include "account/saved_addons.hpp"

namespace hub {
namespace {

Result<HubAccountStatus> get_status_with_policy() {
  auto status = get_hub_account_status();
  if (const auto policy = fetch_download_policy()) status.download_policy = policy->download_policy;
  return status;
}

Result<std::vector<std::string>> get_saved_addons(const std::vector<std::string>& addon_ids) {
  return send_saved_addons_request(addon_ids, SavedAddonsMode::query);
}

Result<std::vector<std::string>> set_saved_addon(const std::string& addon_id, bool enabled) {
  return send_saved_addons_request({addon_id}, enabled ? SavedAddonsMode::add : SavedAddonsMode::remove);
}

}  // namespace

std::vector<Command> account_commands() {
  return {
      {.name = "begin_hub_pairing",
       .exception_text = "Pairing worker failed: ",
       .read = reads(begin_hub_pairing, request_as<BeginHubPairingRequest>)},
      {.name = "poll_hub_pairing",
       .exception_text = "Pairing worker failed: ",
       .read = reads(poll_hub_pairing, request_as<PollHubPairingRequest>)},
      {.name = "cancel_hub_pairing",
       .in_order = true,
       .read = reads(cancel_hub_pairing, request_as<PollHubPairingRequest>)},
      {.name = "open_hub_pairing_browser",
       .read = reads(open_hub_pairing_browser, request_as<OpenHubPairingBrowserRequest>)},
      {.name = "open_hub_korva_browser", .read = reads(open_hub_korva_browser)},
      {.name = "get_hub_account_status",
       .exception_text = "Account status worker failed: ",
       .read = reads(get_status_with_policy)},
      {.name = "disconnect_hub_account",
       .exception_text = "Disconnection worker failed: ",
       .read = reads(disconnect_hub_account)},
      {.name = "get_saved_addons",
       .exception_text = "Saved list worker unavailable.",
       .read = reads(get_saved_addons, Argument<std::vector<std::string>>{"addonIds"})},
      {.name = "set_saved_addon",
       .exception_text = "Saved list worker unavailable.",
       .read = reads(set_saved_addon, Argument<std::string>{"addonId"}, Argument<bool>{"enabled"})},
  };
}

}  // namespace hub
