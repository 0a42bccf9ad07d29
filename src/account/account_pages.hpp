#pragma once
// Pages of the account site, opened in the user's browser.

#include "account/commands.hpp"

namespace hub {

/// Any page that passes the origin rule.
Result<void> open_hub_pairing_browser(const OpenHubPairingBrowserRequest& request);

/// Where the Korva plan is offered.
Result<void> open_hub_korva_browser();

}  // namespace hub
