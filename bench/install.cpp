// Installs through hub-call, from a warm cache to the command's answer. A large scenery, and 60,000 files as one
// package and as fifty, run beside the fastest way by hand; small add-ons beside jq rewriting their large registry.
//   service/with build/release/bin/bench-install [FOLDER] [ROUNDS]
// The folder needs 5 GB on a real disk; bsdtar is in Debian's libarchive-tools.

#include "scenery.hpp"
#include "stopwatch.hpp"
#include "support/catalog_install.hpp"
#include "support/install_examples.hpp"
#include "support/installed_examples.hpp"

using namespace hub;

namespace {

constexpr std::string_view by_hand = "openssl dgst, bsdtar and sync";

void require(const std::string& error) {
  if (!error.empty()) throw std::runtime_error(error);
}

void run(const std::string& command) { require(std::system(command.c_str()) == 0 ? "" : "This failed: " + command); }

double median(std::vector<double> values) {
  std::ranges::sort(values);
  return values[values.size() / 2];
}

struct Bench {
  Bench(const fs::path& place, int round_count) : simulator(place), rounds(round_count) {}

  /// Publishes the package as a new add-on, and puts its archive into the cache.
  InstallAddonRequest offer(const std::string& slug, TestPackage package) {
    const auto profile = package.authorization().contract.profile;
    const auto id = publish_addon(slug, package.identity.version,
                                  fmt::format(R"("profile":"{}","targets":["msfs-2024-community"])", profile));
    package.identity.addon_id = *catalog_line(slug).find<std::string>("addonId");
    const auto file = simulator.home / (slug + ".zip");
    put_file(file, package.archive());
    control("PUT", "/catalog/publications/" + id,
            fmt::format(R"({{"archiveFile":"{}","payload":{{"canonicalManifestSha256":"{}","installation":{}}}}})",
                        file.string(), sha256_lower_hex(package.manifest()), package.installation));
    auto request = catalog_request(hub, slug, simulator.token);
    const auto cached = resolve_package_cache_folder().value() / request.package_name / (*request.sha256 + ".zip");
    fs::create_directories(cached.parent_path());
    fs::copy_file(file, cached);
    return request;
  }

  /// In seconds, from a flushed disk.
  double time(const std::function<void()>& work) const {
    run(fmt::format("sync -f '{}'", simulator.home.path().string()));
    return median_time(1, work);
  }
  double install(const InstallAddonRequest& request) {
    return time([&] { require(error_of(install_through(hub, request))); });
  }
  double uninstall(const InstallAddonRequest& request) {
    return time([&] { require(error_of(uninstall_through(hub, request))); });
  }

  /// Hashing, unpacking and flushing an offered archive with the fastest tools.
  double install_by_hand(const std::string& slug) const {
    const auto seconds = time([&] {
      run(
          fmt::format("cd '{0}' && mkdir by-hand && openssl dgst -sha256 {1}.zip >/dev/null && "
                      "bsdtar -xf {1}.zip -C by-hand && sync -f by-hand",
                      simulator.home.path().string(), slug));
    });
    fs::remove_all(simulator.home / "by-hand");
    return seconds;
  }

  void scenery() {
    auto package = large_scenery();
    add_simulator_files(package, package.identity.package_name);
    const auto request = offer("large-scenery", std::move(package));
    std::vector<double> first, update, rival;
    for (int i = 0; i < rounds; ++i) {
      first.push_back(install(request));
      update.push_back(install(request));
      uninstall(request);
      rival.push_back(install_by_hand("large-scenery"));
    }
    for (const auto& [what, times, goal] : {std::tuple("first install", first, 0.45), {"update", update, 0.6}})
      fmt::print("3,400 files, {}: {:.2f} of the time of {} (at most {}; {:.2f} s against {:.2f} s)\n", what,
                 median(times) / median(rival), by_hand, goal, median(times), median(rival));
  }

  /// The bundle would take many times as long if it scanned its archive for each package.
  void many_files() {
    for (const int count : {1, 50}) {
      std::map<std::string, Files> folders;
      for (int i = 0; i < 60'000; ++i)
        folders[fmt::format("part-{}", i % count)][fmt::format("{}/{}.txt", i / 5000, i)] = std::to_string(i);
      const auto slug = fmt::format("many-files-{}", count);
      const auto request =
          offer(slug, count == 1 ? single_package("1.0.0", folders["part-0"]) : bundle_package("1.0.0", folders));
      const auto first = install(request);
      const auto mine = simulator.community / request.package_name / "0/mine.txt";
      put_file(mine, "mine");
      const auto update = install(request);
      require(HubCall().value("get_installed_addons").if_array()->size() == folders.size() ? "" : "Not listed.");
      const auto removal = uninstall(request);
      require(everything_in(simulator.community).size() == 3 && is_file(mine) ? ""
                                                                              : "Not only the user's file is left.");
      fs::remove_all(simulator.community / request.package_name);
      fmt::print(
          "60,000 files in {} package(s): {:.2f} of the time of {} ({:.2f} s; update {:.2f} s, uninstall {:.2f} s)\n",
          count, first / install_by_hand(slug), by_hand, first, update, removal);
    }
  }

  void large_registry() {
    const auto single = offer("small-single", single_package("1.0.0", {{"a.txt", "a"}})),
               bundle = offer("small-bundle", bundle_package("1.0.0", {{"A", {{"a.txt", "a"}}}, {"B", {}}}));
    const auto time_of = [&](const InstallAddonRequest& request) {
      std::vector<double> times;
      for (int i = 0; i < rounds; ++i) times.push_back(install(request));
      return median(times);
    };
    const auto single_alone = time_of(single), bundle_alone = time_of(bundle);
    std::vector<NativeRegistryEntry> entries(500);
    for (std::size_t i = 0; i < 200'000; ++i) {
      auto& entry = entries[i % 500];
      entry.package_name = fmt::format("example-scenery-{:04}", i % 500);
      entry.managed_files.push_back(fmt::format(
          "{}/SimObjects/Airplanes/Example_Aircraft/TEXTURE/EXTERIOR_{:06}_ALBD.PNG.DDS", entry.package_name, i));
      entry.managed_file_inventory.push_back({entry.managed_files.back(), fmt::format("{:064x}", i), 4'194'304});
    }
    require(replace_registry_records(simulator.community, std::move(entries)) ? "" : "No registry.");
    const auto jq = time([] {
      run(fmt::format("cd '{}' && jq . installed.json >rewritten && sync rewritten && rm rewritten",
                      resolve_registry_folder().value().string()));
    });
    for (const auto& [what, own, alone] :
         {std::tuple("package", time_of(single), single_alone), {"bundle", time_of(bundle), bundle_alone}})
      fmt::print(
          "a small {} beside a registry of 200,000 files: {:.2f} of the time of jq rewriting that registry "
          "({:.2f} s; beside an empty one {:.2f} s)\n",
          what, own / jq, own, alone);
  }

  const InventedSimulator simulator;
  const int rounds;
  HubCall hub;
};

}  // namespace

int main(int count, char** arguments) try {
  Bench bench(count > 1 ? arguments[1] : fs::temp_directory_path(), count > 2 ? std::atoi(arguments[2]) : 5);
  bench.scenery();
  bench.many_files();
  bench.large_registry();
} catch (const std::exception& error) {
  fmt::print(stderr, "{}\n", error.what());
  return 1;
}
