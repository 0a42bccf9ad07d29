// Package downloads: a gigabyte into a file beside `curl -o`, a cache hit, the pacing, and how soon a pause and a
// cancellation take effect. Run it as: service/with build/release/bin/bench-download

#include <sys/resource.h>

#include <future>

#include "downloads/package_download.hpp"
#include "operations/download_controls.hpp"
#include "stopwatch.hpp"
#include "support/paired_account.hpp"
#include "support/served_archive.hpp"

using namespace hub;
using namespace std::chrono_literals;

namespace {

void run(const std::string& command) {
  if (std::system(command.c_str()) != 0) std::abort();
}

rusage usage() {
  rusage used;
  getrusage(RUSAGE_SELF, &used);
  return used;
}

std::uint64_t bytes_read() {
  std::string name;
  std::uint64_t count = 0;
  std::ifstream("/proc/self/io") >> name >> count;
  return count;
}

struct Bench {
  Bench() { pair_with_service(); }

  PackageFetch serve(std::uint64_t size, std::string_view tier) {
    control("PATCH", "/account", fmt::format(R"({{"tier": "{}"}})", tier));
    run(fmt::format(R"((printf 'PK\003\004'; head -c {} /dev/urandom) > {}/served)", size - 4, folder.path().string()));
    return serve_as_package(folder / "served");
  }

  Result<std::uint64_t> download(const PackageFetch& fetch) {
    return download_package_archive({fetch.source, {fetch.expected_sha256, *fetch.expected_size}, file}, reporter);
  }

  void speed() {
    const auto fetch = serve(1 << 30, "korva");
    std::vector<double> ratios;
    for (int round = 0; round < 5; ++round) {
      const auto curl = median_time(1, [&] { run(fmt::format("curl -fsS -o {} {}", file.string(), fetch.source)); });
      fs::remove(file);
      ratios.push_back(curl / median_time(1, [&] { download(fetch).value(); }));
      fs::remove(file);
    }
    std::ranges::sort(ratios);
    fmt::print("1 GiB into a file: {:.2f} times the speed of curl ({:.2f} to {:.2f}), at most {} MiB of memory\n",
               ratios[2], ratios.front(), ratios.back(), usage().ru_maxrss / 1024);

    fetch_package_through_cache(fetch, reporter).value();
    const auto before = bytes_read();
    fetch_package_through_cache(fetch, reporter).value();
    fmt::print("A cache hit reads the archive {:.3f} times\n", double(bytes_read() - before) / (1 << 30));
  }

  void pacing() {
    const auto fetch = serve(30'000'000, "member");
    fmt::print("Paced at 3 MB/s: {:.3f} times that rate\n", 10 / median_time(1, [&] { download(fetch).value(); }));
    fs::remove(file);
  }

  void interruptions() {
    const auto fetch = serve(1'000'000, "member");
    const auto slot = "account:" + fetch_download_policy()->download_subject;
    control("POST", "/switches", R"({"path": "/packages/*", "chunkSize": 1000, "chunkDelay": 600000})");
    auto running = std::async(std::launch::async, [&] { return download(fetch); });

    eventually([&] { return regular_file_size(file) == 1000; });
    const auto pause = median_time(1, [&] {
      set_download_control_paused("bench", true).value();
      acquire_transfer_slot(slot, 1, reporter).value();
    });
    const auto before = std::clock();
    std::this_thread::sleep_for(2s);
    const auto while_paused = double(std::clock() - before) / CLOCKS_PER_SEC;
    set_download_control_paused("bench", false).value();

    eventually([&] { return regular_file_size(file) == 2000; });
    const auto cancel = median_time(1, [&] {
      cancel_install_operation("bench").value();
      running.wait();
    });
    fmt::print(
        "On a silent connection: paused in {:.1f} ms, cancelled in {:.1f} ms; {:.2f} ms of processor time in a 2 s "
        "pause\n",
        pause * 1000, cancel * 1000, while_paused * 1000);
  }

  const TemporaryFolder folder;
  const ScopedVariable data{"LOCALAPPDATA", folder.path().c_str()}, no_keyring{"APPDATA", folder.path().c_str()};
  const fs::path file = folder / "archive.download";
  InstallProgressReporter reporter{nullptr, "bench", "", ""};
};

}  // namespace

int main() {
  Bench bench;
  bench.speed();
  bench.pacing();
  bench.interruptions();
}
