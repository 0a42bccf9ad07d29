#pragma once
// URLs, parsed by libcurl, which also connects to them: no check can be fooled by a parser differential. What a browser
// would silently repair is refused: control characters, spaces, backslashes, unusual notations of IP addresses.

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.hpp"

namespace hub {

struct Url {
  std::string scheme;  // lower case
  std::string user, password;
  std::string host;  // lower case, international names as ASCII
  std::uint16_t port = 0;
  std::string path;
  std::optional<std::string> query, fragment;  // an empty query is not an absent one

  /// The whole URL, without a default port.
  std::string text() const;
  /// https://host, with the port where it isn't the standard one.
  std::string origin() const;
  /// The same origin with another path and nothing behind it.
  Url with_path(std::string_view other) const;
};

std::optional<Url> parse_url(std::string_view text);

std::string percent_decoded(std::string_view text);

/// The decoded parameters of a form-encoded query; nothing when a name is repeated.
std::optional<std::map<std::string, std::string>> parse_query(std::string_view query);

/// The URLs that the signed catalogue may name: the maker's hosts over HTTPS. The label starts the error for the
/// staging site.
Result<Url> parse_production_https_url(std::string_view text, std::string_view label);

/// The site of an account. The label opens every refusal but the one for the staging site.
Result<Url> parse_approved_account_origin(std::string_view text, std::string_view label);

}  // namespace hub
