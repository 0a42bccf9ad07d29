#pragma once
// The one client of the account API: addresses, requests, bounded answers and their failure texts. It follows no
// redirect and retries nothing. A request reads:
//
//   TRY(const auto session, refresh_hub_account_session());
//   TRY(auto url, account_endpoint_url(session.metadata, "install-queue"));
//   TRY(auto response, send_account_request({.url = url, .access_token = session.access_token}, "Unable to …"));
//   if (is_access_refused(response)) return fail_authorization_expired();
//   TRY(auto answer, read_account_record<Answer>(response, "installation list", "… response is invalid: "));
//   TRY(ensure_account_unchanged(session.metadata));

#include "account/account_file.hpp"
#include "platform/http_client.hpp"

namespace hub {

/// Names the stored `baseUrl` in the refusals of the origin rule.
inline constexpr std::string_view account_base_url_label = "Joomla account base URL";

/// The site of a PC without an account.
std::string default_account_origin();
/// False for the bare domain, which the origin rule accepts too.
bool is_production_web_host(const Url& origin);

/// An endpoint of the API, named without the common prefix: "token", "install-queue/claim". Whatever came from outside
/// must have been validated before it goes into `endpoint`.
Url account_endpoint_url(const Url& origin, std::string_view endpoint);
/// The same on the account's site, which passes the origin rule first.
Result<Url> account_endpoint_url(const HubAccountMetadata& account, std::string_view endpoint);
/// "devices/ID" and the suffix, such as "/installations". Checks the origin, then the device id.
Result<Url> device_endpoint_url(const HubAccountMetadata& account, std::string_view suffix = "");

struct AccountRequest {
  std::string_view method = "GET";
  Url url;
  std::string_view access_token;  // empty for a guest, and for pairing and renewal
  std::string body;               // JSON, if any
  std::vector<HttpHeader> headers;
  std::stop_token cancelled;
};

/// Fails only when no answer arrives: with the label and ": network unavailable." or ": request failed.".
Result<HttpResponse> send_account_request(AccountRequest request, std::string_view label);

/// 200 to 299.
bool is_success(const HttpResponse& response);
/// 401 or 403.
bool is_access_refused(const HttpResponse& response);
/// The Location header, unless it holds anything but visible ASCII and tabs.
std::optional<std::string_view> redirect_location(const HttpResponse& response);

/// The body as JSON, whatever the status. Of a repeated key the last value counts.
Result<Json> parse_account_response_json(HttpResponse& response, std::size_t max_size);
/// The same with the ordinary limit of 1 MiB.
Result<Json> read_account_json_body(HttpResponse& response);
/// The same, but any status outside 200 to 299 fails unread with "Talvena LABEL returned HTTP N.".
Result<Json> read_account_success_body(HttpResponse& response, std::string_view label);

/// The member "data" where there is one, else the whole document.
Json unwrap_jsonapi_data(Json document);

/// The record in a successful answer. `invalid` stands before the record reader's failure.
template <class T>
Result<T> read_account_record(HttpResponse& response, std::string_view label, std::string_view invalid) {
  TRY(auto document, read_account_success_body(response, label));
  return read_record<T>(unwrap_jsonapi_data(std::move(document))).or_say(invalid);
}

}  // namespace hub
