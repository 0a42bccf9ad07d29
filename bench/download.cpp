// A body of 1 GiB over HTTPS, beside the curl command. Run it as: service/with build/release/bin/bench-download

#include <sys/resource.h>

#include <cstdlib>

#include "base/settings.hpp"
#include "platform/http_client.hpp"
#include "stopwatch.hpp"

using namespace hub;

namespace {

void run(const std::string& command) {
  if (std::system(command.c_str()) != 0) std::abort();
}

}  // namespace

int main() {
  const auto address = parse_url(fmt::format("https://{}/big", settings::packages_host)).value();
  run(R"(curl -sS -o /dev/null "$TALVENA_SERVICE_CONTROL/switches" -d '{"path": "/big", "bytes": 1073741824}')");

  const auto curl = median_time(5, [&] { run("curl -sS -o /dev/null " + address.text()); });
  const auto ours = median_time(5, [&] {
    auto response = send_request({.url = address});
    std::size_t size = 0;
    for (auto bytes = response->read(); !bytes->empty(); bytes = response->read()) size += bytes->size();
    if (size != 1 << 30) std::abort();
  });
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  fmt::print("1 GiB: {:.2f} times the speed of curl ({:.2f} s, curl {:.2f} s), at most {} MiB of memory\n", curl / ours,
             ours, curl, usage.ru_maxrss / 1024);
}
