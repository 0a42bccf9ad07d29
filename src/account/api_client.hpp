#pragma once
// The one client of the account API: addresses, requests, bounded answers and their failure texts. It follows no
// redirect and retries nothing. A request reads:
//
//   constexpr ExchangeTexts texts{.unanswered = "Unable to …", .refused = "linked account", .invalid = "… invalid: "};
//   TRY(const auto session, refresh_hub_account_session());
//   TRY(const auto url, device_endpoint_url(session.metadata));
//   TRY(auto answer, request_account_record<Answer>(session, {.url = url}, texts));
//   TRY(ensure_account_unchanged(session.metadata));
//
// Without a session, as for a guest, the request is the first argument.

#include "account/account_file.hpp"
#include "base/limits.hpp"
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
  std::string_view access_token;  // set by the functions that take a session
  std::string body;               // JSON, if any
  std::vector<HttpHeader> headers;
  std::chrono::seconds timeout{15};  // for the headers, and for each read of the body
  std::stop_token cancelled;
};

/// How one endpoint words the failures of an exchange. A text that ends with a full stop is the whole message; any
/// other is completed as shown.
struct ExchangeTexts {
  std::string_view unanswered;               // "TEXT: network unavailable.", for example
  bool expires = true;                       // 401 fails with `authorization_expired`; else it counts as `refused`
  std::pair<int, std::string_view> special;  // one more status with a message of its own
  std::string_view refused;                  // outside 200 to 299: "Talvena TEXT returned HTTP 500."
  std::string_view invalid;                  // followed by the record reader's failure
};

/// Fails only when no answer arrives.
Result<HttpResponse> send_account_request(AccountRequest request, const ExchangeTexts& texts);

/// 200 to 299.
bool is_success(const HttpResponse& response);
/// Whether a refusal (401, 403, 410) comes from a proxy, or from a site under maintenance. A body that breaks off tells
/// nothing either. Reads the body.
bool is_web_page(HttpResponse& response);
/// 401 without a web page, or a 403 with a JSON object: proxies and firewalls answer both too, in HTML. Reads the body,
/// so the texts for what follows need `expires` off.
bool is_session_refused(HttpResponse& response);
/// The Location header, unless it holds anything but visible ASCII and tabs.
std::optional<std::string_view> redirect_location(const HttpResponse& response);

/// The body as JSON, whatever the status, up to 1 MiB. Of a repeated key the last value counts.
Result<Json> read_account_json_body(HttpResponse& response);
/// The same with a limit of its own, but any status outside 200 to 299 fails unread.
Result<Json> read_account_success_body(HttpResponse& response, const ExchangeTexts& texts, std::size_t max_size);

/// The member "data" where there is one, else the whole document.
Json unwrap_jsonapi_data(Json document);

/// The record in a successful answer.
template <class T>
Result<T> read_account_record(HttpResponse& response, const ExchangeTexts& texts,
                              std::size_t max_size = limits::account_response) {
  TRY(auto document, read_account_success_body(response, texts, max_size));
  auto record = read_record<T>(unwrap_jsonapi_data(std::move(document)));
  if (!record && texts.invalid.ends_with('.')) return fail("{}", texts.invalid);
  return std::move(record).or_say(texts.invalid);
}

/// The whole exchange, for callers to whom every answer but a record is a failure.
template <class T>
Result<T> request_account_record(AccountRequest request, const ExchangeTexts& texts,
                                 std::size_t max_size = limits::account_response) {
  TRY(auto response, send_account_request(std::move(request), texts));
  return read_account_record<T>(response, texts, max_size);
}

}  // namespace hub
