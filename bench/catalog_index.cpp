// An index of 10,000 publications, read, verified and recorded, beside `jq -cS . | openssl dgst -sha256`. Run it as:
//   service/with --addons 10000 build/release/bin/bench-catalog-index

#include <cstdlib>

#include "base/settings.hpp"
#include "catalog/client.hpp"
#include "platform/http_client.hpp"
#include "stopwatch.hpp"
#include "support/sandbox.hpp"

using namespace hub;

int main() {
  const auto address = fmt::format("https://{}/api/v2/creator/catalog-index.json", settings::api_host);
  const auto text = send_request({.url = parse_url(address).value()})->read_all(1 << 24).value().value();
  const TemporaryFolder folder;
  const ScopedVariable variable("TALVENA_HUB_CREATOR_SECURITY_STATE_DIR", folder.path().c_str());

  const auto jq = median_time(9, [&] {
    auto* const command = popen("jq -cS . | openssl dgst -sha256 >/dev/null", "w");
    if (std::fwrite(text.data(), 1, text.size(), command) != text.size() || pclose(command) != 0) std::abort();
  });
  const auto verify = [&] {
    if (!verify_submitted_catalog_document(text, address)) std::abort();
  };
  const auto first = median_time(1, verify), ours = median_time(9, verify);
  fmt::print("{:.1f} MB: {:.2f} of the time of jq and openssl ({:.0f} ms, the first time {:.0f} ms, jq {:.0f} ms)\n",
             static_cast<double>(text.size()) / 1e6, ours / jq, ours * 1000, first * 1000, jq * 1000);
}
