#include "account/api_client.hpp"

#include <algorithm>

#include "account/fields.hpp"
#include "base/settings.hpp"
#include "base/text.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

std::string describe_account_request_error(std::string_view label, HttpFailure kind) {
  return label.ends_with('.') ? std::string(label) : fmt::format("{}: {}.", label, describe_http_failure(kind));
}

Result<Json> parse_account_response_json(HttpResponse& response, std::size_t max_size) {
  const auto too_large = fail("Talvena account response exceeds the size limit.");
  if (response.content_length() > max_size) return too_large;
  const auto body = response.read_all(max_size);
  if (!body)
    return std::unexpected(Failure{.message = "Unable to read Talvena account response.", .http = body.error().http});
  if (!*body) return too_large;
  return parse_json(**body, Repeats::last_wins).or_say("Talvena account response is invalid JSON: ");
}

}  // namespace

std::string default_account_origin() { return fmt::format("https://{}", settings::web_host); }

bool is_production_web_host(const Url& origin) { return origin.host == settings::web_host; }

Url account_endpoint_url(const Url& origin, std::string_view endpoint) {
  return origin.with_path(fmt::format("/api/index.php/v1/talvena-hub/{}", endpoint));
}

Result<Url> account_endpoint_url(const HubAccountMetadata& account, std::string_view endpoint) {
  TRY(const auto origin, parse_approved_account_origin(account.base_url, account_base_url_label));
  return account_endpoint_url(origin, endpoint);
}

Result<Url> device_endpoint_url(const HubAccountMetadata& account, std::string_view suffix) {
  TRY(auto url, account_endpoint_url(account, fmt::format("devices/{}{}", account.device_id, suffix)));
  TRY(validate_device_identity(account.device_id));
  return url;
}

Result<HttpResponse> send_account_request(AccountRequest request, const ExchangeTexts& texts) {
  auto& headers = request.headers;
  headers.push_back({"User-Agent", fmt::format("Talvena-Hub/{}", settings::version)});
  headers.push_back({"Accept", "application/vnd.api+json"});
  if (!request.access_token.empty())
    headers.push_back({"Authorization", fmt::format("Bearer {}", request.access_token)});
  if (!request.body.empty()) headers.push_back({"Content-Type", "application/json"});
  auto response =
      send_request({.method = request.method,
                    .url = std::move(request.url),
                    .headers = std::move(headers),
                    .body = std::move(request.body),
                    .limits = {.connect = 8s, .head = request.timeout, .read = request.timeout, .whole = 120s},
                    .cancelled = request.cancelled});
  if (!response) response.error().message = describe_account_request_error(texts.unanswered, response.error().http);
  return response;
}

bool is_success(const HttpResponse& response) { return response.status() / 100 == 2; }

bool is_web_page(HttpResponse& response) {
  const auto beginning = response.read();
  if (!beginning) return true;
  const auto text = trim_white_space(*beginning);
  return text.starts_with('<') || text.starts_with("\xEF\xBB\xBF<");  // with a byte order mark
}

bool is_session_refused(HttpResponse& response) {
  if (response.status() == 401) return !is_web_page(response);
  if (response.status() != 403) return false;
  const auto body = read_account_json_body(response);
  return body && body->if_object();
}

std::optional<std::string_view> redirect_location(const HttpResponse& response) {
  const auto location = response.header("Location");
  const auto is_visible = [](char c) { return c == '\t' || (c >= ' ' && c <= '~'); };
  return location && std::ranges::all_of(*location, is_visible) ? location : std::nullopt;
}

Result<Json> read_account_json_body(HttpResponse& response) {
  return parse_account_response_json(response, limits::account_response);
}

Result<Json> read_account_success_body(HttpResponse& response, const ExchangeTexts& texts, std::size_t max_size) {
  if (is_success(response)) return parse_account_response_json(response, max_size);
  const bool is_outage = response.status() == 401 && is_web_page(response);
  if (response.status() == 401 && texts.expires && !is_outage) return fail_authorization_expired();
  if (response.status() == texts.special.first) return fail("{}", texts.special.second);
  if (texts.refused.ends_with('.')) return fail("{}", texts.refused);
  if (is_outage) return fail("Talvena {} returned a web page.", texts.refused);
  return fail("Talvena {} returned HTTP {}.", texts.refused, response.status());
}

Json unwrap_jsonapi_data(Json document) {
  if (auto* const members = document.if_object())
    for (auto& [key, value] : *members)
      if (key == "data") return std::move(value);
  return document;
}

}  // namespace hub
