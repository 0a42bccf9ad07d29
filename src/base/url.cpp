#include "base/url.hpp"

#include <arpa/inet.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <memory>
#include <ranges>

#include <curl/curl.h>
#include <unicode/idna.h>

#include "base/one_of.hpp"
#include "base/settings.hpp"
#include "base/text.hpp"

namespace hub {
namespace {

struct Free {
  void operator()(CURLU* url) const { curl_url_cleanup(url); }
  void operator()(char* text) const { curl_free(text); }
};

std::optional<std::string> part(CURLU* url, CURLUPart which) {
  char* text = nullptr;
  if (curl_url_get(url, which, &text, 0) != CURLUE_OK) return {};
  return std::string(std::unique_ptr<char, Free>(text).get());
}

std::uint16_t standard_port(std::string_view scheme) { return scheme == "https" ? 443 : scheme == "http" ? 80 : 0; }

/// The host as written in the URL.
std::string_view written_host(std::string_view text) {
  const auto start = text.find(':');
  if (start == text.npos || text.substr(start, 3) != "://") return {};
  text.remove_prefix(start + 3);
  text = text.substr(0, text.find_first_of("/?#"));
  text.remove_prefix(text.rfind('@') + 1);
  const auto port = text.rfind(':');
  return port == text.npos || text.find(']', port) != text.npos ? text : text.substr(0, port);
}

/// The URL with an international host name converted to Punycode; nothing when IDNA refuses the name.
std::optional<std::string> with_ascii_host(std::string text) {
  const auto host = written_host(text);
  if (std::ranges::none_of(host, [](char c) { return static_cast<unsigned char>(c) >= 0x80; })) return text;
  UErrorCode error = U_ZERO_ERROR;
  static const auto* const names = icu::IDNA::createUTS46Instance(
      UIDNA_USE_STD3_RULES | UIDNA_CHECK_BIDI | UIDNA_CHECK_CONTEXTJ | UIDNA_NONTRANSITIONAL_TO_ASCII, error);
  if (!names) return {};
  std::string ascii;
  icu::StringByteSink<std::string> sink(&ascii);
  icu::IDNAInfo info;
  names->nameToASCII_UTF8({host.data(), static_cast<std::int32_t>(host.size())}, sink, info, error);
  // Full-width letters and digits alone would map to an ordinary name or an IP address.
  if (U_FAILURE(error) || info.hasErrors() || !ascii.contains("xn--")) return {};
  text.replace(static_cast<std::size_t>(host.data() - text.data()), host.size(), ascii);
  return text;
}

/// A browser reads such a host as an IPv4 address, however it is spelled (WHATWG URL, "ends in a number").
bool ends_in_number(std::string_view host) {
  if (host.ends_with('.')) host.remove_suffix(1);
  const auto label = host.substr(host.rfind('.') + 1);
  if (label.starts_with("0x")) return label.find_first_not_of("0123456789abcdef", 2) == label.npos;
  return !label.empty() && label.find_first_not_of("0123456789") == label.npos;
}

bool is_dotted_address(const std::string& host) {
  in_addr address;
  return inet_pton(AF_INET, host.c_str(), &address) == 1;
}

/// Looks at the address as written: curl has dropped the segment in "/%2e%2e/../" from the path that it returns.
bool has_encoded_dot_segment(std::string_view text) {
  const auto path = ascii_lower(text.substr(0, text.find_first_of("?#"))) + '/';
  return std::ranges::any_of(std::array{"/%2e/", "/%2e%2e/", "/.%2e/", "/%2e./"},
                             [&](const char* segment) { return path.contains(segment); });
}

/// Browsers take "127.1", "0x7f.1" and "%31.0.0.1" for an IP address, and "%2e" for a "." that leads up the path.
bool is_written_plainly(std::string_view text, const Url& url) {
  return ascii_lower(written_host(text)) == url.host && (!ends_in_number(url.host) || is_dotted_address(url.host)) &&
         !has_encoded_dot_segment(text);
}

}  // namespace

std::string Url::text() const {
  std::string credentials = user;
  if (!password.empty()) credentials += ':' + password;
  if (!credentials.empty()) credentials += '@';
  return fmt::format("{}://{}{}{}{}{}", scheme, credentials, origin().substr(scheme.size() + 3), path,
                     query ? '?' + *query : "", fragment ? '#' + *fragment : "");
}

std::string Url::origin() const {
  return port == standard_port(scheme) ? fmt::format("{}://{}", scheme, host)
                                       : fmt::format("{}://{}:{}", scheme, host, port);
}

Url Url::with_path(std::string_view other) const {
  return {.scheme = scheme, .host = host, .port = port, .path = std::string(other)};
}

std::optional<Url> parse_url(std::string_view address) {
  if (!is_valid_utf8(address) || has_control_character(address) || address.find_first_of(" \\") != address.npos)
    return {};
  const auto ascii = with_ascii_host(std::string(address));
  if (!ascii) return {};
  const std::string& text = *ascii;
  const std::unique_ptr<CURLU, Free> parsed(curl_url());
  if (curl_url_set(parsed.get(), CURLUPART_URL, text.c_str(), CURLU_NON_SUPPORT_SCHEME | CURLU_URLENCODE)) return {};
  const auto scheme = part(parsed.get(), CURLUPART_SCHEME), host = part(parsed.get(), CURLUPART_HOST);
  if (!scheme || !host || host->empty()) return {};

  Url url{.scheme = ascii_lower(*scheme), .host = ascii_lower(*host)};
  url.user = part(parsed.get(), CURLUPART_USER).value_or("");
  url.password = part(parsed.get(), CURLUPART_PASSWORD).value_or("");
  url.port = standard_port(url.scheme);
  if (const auto port = part(parsed.get(), CURLUPART_PORT))
    std::from_chars(port->data(), port->data() + port->size(), url.port);
  url.path = part(parsed.get(), CURLUPART_PATH).value_or("/");
  // libcurl does not tell an empty query from none.
  const auto behind_path = text.find_first_of("?#");
  if (behind_path != text.npos && text[behind_path] == '?')
    url.query = part(parsed.get(), CURLUPART_QUERY).value_or("");
  if (text.contains('#')) url.fragment = part(parsed.get(), CURLUPART_FRAGMENT).value_or("");
  if (!is_written_plainly(text, url)) return {};
  return url;
}

std::string percent_decoded(std::string_view text) {
  if (text.empty()) return {};  // libcurl reads a length of 0 as "up to the NUL"
  int size = 0;
  const std::unique_ptr<char, Free> plain(
      curl_easy_unescape(nullptr, text.data(), static_cast<int>(text.size()), &size));
  return {plain.get(), static_cast<std::size_t>(size)};
}

std::optional<std::map<std::string, std::string>> parse_query(std::string_view query) {
  std::map<std::string, std::string> parameters;
  for (const auto part : query | std::views::split('&')) {
    std::string pair(part.begin(), part.end());
    if (pair.empty()) continue;
    std::ranges::replace(pair, '+', ' ');
    const auto equals = pair.find('=');
    const auto value = equals == pair.npos ? "" : percent_decoded(pair.substr(equals + 1));
    if (!parameters.emplace(percent_decoded(pair.substr(0, equals)), value).second) return {};
  }
  return parameters;
}

Result<Url> parse_production_https_url(std::string_view text, std::string_view label) {
  using namespace settings;
  auto url = parse_url(text);
  if (!url || url->scheme != "https" || url->port != 443 || !url->user.empty() || !url->password.empty() ||
      !is_one_of(url->host, {api_host, web_host, bare_host, packages_host, downloads_host, staging_host}))
    return fail("URL origin is not trusted by Talvena Hub.");
  if (url->host == staging_host) return fail("{} cannot contact staging from the production Hub.", label);
  return *std::move(url);
}

Result<Url> parse_approved_account_origin(std::string_view text, std::string_view label) {
  using namespace settings;
  auto url = parse_url(text);
  if (!url) return fail("{} is invalid.", label);
  if (url->scheme != "https" || !url->user.empty() || !url->password.empty())
    return fail("{} must use a credential-free HTTPS URL.", label);
  if (!is_one_of(url->host, {web_host, bare_host, staging_host}) || url->port != 443)
    return fail("{} must use an approved Talvena account origin.", label);
  if (url->host == staging_host) return fail("Ce profil du Hub accepte uniquement le site Talvena en production.");
  return *std::move(url);
}

}  // namespace hub
