// How fast and how frugally packages are judged and unpacked, beside openssl dgst and bsdtar on the same archive:
//   cmake --build --preset release --target bench-packages && build/release/bin/bench-packages run [FOLDER] [ROUNDS]
// The folder needs 4 GB. Every measured run is a process of its own; ratios are those of medians.

#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <fstream>

#include "packages/extraction.hpp"
#include "scenery.hpp"

using namespace hub;

namespace {

// ---- the measured work, each in its own process --------------------------------------------------------------------

/// "prove" first reads the archive for its own digest, as that of a package from the cache is, and unpacks it then.
Result<void> work(std::string_view what, const fs::path& folder) {
  const auto archive = folder / "package.zip";
  auto authorization = TestPackage().authorization();
  TRY(authorization.canonical_manifest_sha256, read_file(folder / "manifest", 64));
  const auto identity = TestPackage().identity;
  constexpr auto target = "msfs-2024-community";
  if (what == "prove") TRY(hash_file_with_size(archive));
  TRY(auto package, open_package(archive, identity, authorization));
  if (what == "judge") {
    TRY(validate_signed_package_archive(package, identity.package_name, authorization, target));
    return {};
  }
  InstallProgressReporter silent(nullptr, "bench", "", "");
  TRY(extract_validated_package(package, folder / "unpacked", identity.package_name, authorization, target, silent));
  return {};
}

// ---- material ------------------------------------------------------------------------------------------------------

void write(const fs::path& file, const std::string& bytes) { std::ofstream(file, std::ios::binary) << bytes; }

void make(const fs::path& folder, const TestPackage& package) {
  write(folder / "package.zip", package.archive());
  write(folder / "manifest", sha256_lower_hex(package.manifest()));
}

/// About as many as a manifest can list.
TestPackage small_files() {
  return make_package(80000, [](std::size_t) { return 40; });
}

// ---- measuring -----------------------------------------------------------------------------------------------------

struct Cost {
  double seconds = 0;
  std::size_t peak = 0;  // bytes of memory
};

Cost measure(const std::string& command) {
  const auto start = std::chrono::steady_clock::now();
  const char* const arguments[] = {"sh", "-c", command.c_str(), nullptr};
  pid_t shell;
  int status = 1;
  rusage used{};
  if (posix_spawn(&shell, "/bin/sh", nullptr, nullptr, const_cast<char**>(arguments), environ) == 0)
    wait4(shell, &status, 0, &used);
  if (status != 0) throw std::runtime_error("This failed: " + command);
  return {std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
          static_cast<std::size_t>(used.ru_maxrss) * 1024};
}

void compare(std::string_view what, int rounds, const fs::path& folder, const std::string& ours,
             const std::string& theirs) {
  std::vector<double> own, other;
  std::size_t peak = 0;
  const auto run = [&](const std::string& command) {
    fs::remove_all(folder / "unpacked");
    fs::create_directory(folder / "unpacked");
    return measure(command);
  };
  for (int i = 0; i < rounds; ++i) {
    const auto cost = run(ours);
    own.push_back(cost.seconds);
    peak = std::max(peak, cost.peak);
    other.push_back(run(theirs).seconds);
  }
  const auto median = [](std::vector<double>& values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
  };
  fmt::print("{}: {:.2f} s against {:.2f} s, {:.2f} of its time, {} MB of memory\n", what, median(own), median(other),
             median(own) / median(other), peak >> 20);
  std::fflush(stdout);
}

void run_all(const fs::path& folder, int rounds) {
  const auto ours = [&, self = fs::read_symlink("/proc/self/exe").string()](std::string_view what) {
    return fmt::format("{} {} {}", self, what, folder.string());
  };
  const auto compare_with = [&](std::string_view what, std::string_view own_work, std::string_view rival) {
    compare(fmt::format("{}, beside `{}`", what, rival), rounds, folder, ours(own_work),
            fmt::format("cd {} && ({}) >/dev/null", folder.string(), rival));
  };
  measure(ours("make-scenery"));
  compare_with("3,400 files proved and unpacked", "prove",
               "openssl dgst -sha256 package.zip && bsdtar -xf package.zip -C unpacked");
  measure(ours("make-small-files"));
  compare_with("80,000 small entries judged", "judge", "bsdtar -tf package.zip");
  compare_with("80,000 small entries unpacked", "unpack", "bsdtar -xf package.zip -C unpacked");
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return 2;
  const std::string_view what = arguments[1];
  const fs::path folder = count > 2 ? arguments[2] : fs::temp_directory_path();
  if (what == "run") {
    const auto own = folder / fmt::format("bench-packages-{}", getpid());
    fs::create_directories(own);
    run_all(own, count > 3 ? std::atoi(arguments[3]) : 5);
    fs::remove_all(own);
  } else if (what == "make-scenery") {
    make(folder, large_scenery());
  } else if (what == "make-small-files") {
    make(folder, small_files());
  } else if (const auto done = work(what, folder); !done) {
    fmt::print(stderr, "{}\n", done.error().message);
    return 1;
  }
}
