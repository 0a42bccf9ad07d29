#include "account/account_pages.hpp"

#include "account/api_client.hpp"
#include "platform/external_open.hpp"

namespace hub {
namespace {

/// The browser parses the text anew, so the text is what is checked last.
Result<void> open_account_page(const Url& page) {
  const auto text = page.text();
  TRY(parse_approved_account_origin(text, "Adresse Talvena"));
  return open_url_in_browser(text);
}

}  // namespace

Result<void> open_hub_pairing_browser(const OpenHubPairingBrowserRequest& request) {
  TRY(const auto page, parse_approved_account_origin(request.url, "pairing URL"));
  return open_account_page(page);
}

Result<void> open_hub_korva_browser() {
  TRY(const auto account, read_hub_account_metadata());
  TRY(const auto origin,
      parse_approved_account_origin(account ? account->base_url : default_account_origin(), "Korva account origin"));
  return open_account_page(origin.with_path("/fr/more/subscribe-the-korva-plan"));
}

}  // namespace hub
