#include "shell/description_links.hpp"

#include "base/one_of.hpp"
#include "base/text.hpp"
#include "base/url.hpp"
#include "platform/external_open.hpp"

namespace hub {
namespace {

bool is_host_label(std::string_view label) {
  return is_ascii_identifier(label, "-", 63) && !label.starts_with('-') && !label.ends_with('-');
}

bool is_public_host(std::string_view host) {
  constexpr std::string_view private_names[] = {"localhost", "local",   "internal", "intranet", "lan", "home",
                                                "test",      "invalid", "example",  "onion",    "arpa"};
  const auto last = host.substr(host.rfind('.') + 1);
  if (host.size() > 253 || last == host || is_one_of(last, private_names)) return false;
  if (last.find_first_not_of("0123456789") == last.npos) return false;  // an IP address
  for (std::size_t dot; (dot = host.find('.')) != host.npos; host.remove_prefix(dot + 1))
    if (!is_host_label(host.substr(0, dot))) return false;
  return is_host_label(last);
}

}  // namespace

std::optional<std::string> public_https_address(std::string_view link) {
  if (link.size() > 4096 || has_white_space(link)) return {};
  const auto url = parse_url(link);
  if (!url || url->scheme != "https" || url->port != 443 || !url->user.empty() || !url->password.empty() ||
      !is_public_host(url->host))
    return {};
  return url->text();
}

Result<void> open_addon_description_link(const std::string& url) {
  const auto address = public_https_address(url);
  if (!address) return fail("Ce lien de description n’est pas une adresse HTTPS autorisée.");
  return open_url_in_browser(*address);
}

}  // namespace hub
