#include "shell/page_config.hpp"

#include "base/settings.hpp"

namespace hub {

WindowSettings main_window() {
  return {
      .name = "talvena-hub",
      .title = "Talvena Hub",
      .width = 1280,
      .height = 820,
      .min_width = 960,
      .min_height = 640,
      .light_background = "#dce8f5",  // --talv-page-bg of the page's palette
      .dark_background = "#07111e",
  };
}

std::string content_security_policy(std::span<const std::string_view> script_digests) {
  std::string scripts = "'self'";
  for (const auto digest : script_digests) scripts += fmt::format(" 'sha256-{}'", digest);
  using namespace settings;
  const auto hosts =
      fmt::format("https://{} https://{} https://{} https://{}", web_host, api_host, packages_host, downloads_host);
  return fmt::format(
      "default-src 'self'; base-uri 'self'; object-src 'none'; frame-src 'none'; form-action 'none'; script-src {}; "
      "style-src 'self'; font-src 'self' data:; img-src 'self' asset: data: blob: {}; connect-src 'self' ipc: {}",
      scripts, hosts, hosts);
}

}  // namespace hub
