// 500 add-ons with 200,000 managed files: the listing beside jq over the same manifests, and the registry's file. Then
// a scan of 8,000 files beside openssl dgst.

#include <cstdlib>

#include "library/community_scan.hpp"
#include "library/installed_addons.hpp"
#include "registry/registry_file.hpp"
#include "stopwatch.hpp"
#include "support/installed_examples.hpp"

using namespace hub;

namespace {

template <class T>
T must(Result<T> result) {
  if (!result) fmt::print(stderr, "{}\n", result.error().message), std::exit(1);
  return *std::move(result);
}

void run(const std::string& command) {
  if (std::system(command.c_str()) != 0) std::exit(1);
}

/// A manifest as large as an aircraft's, without the files.
void install_manifest_alone(const InventedSimulator& simulator, int addon) {
  const auto package = fmt::format("example-scenery-{:04}", addon);
  std::vector<std::string> managed{package + "/talvena-install.json"};
  std::vector<ManagedFileInventoryEntry> inventory;
  for (int file = 0; file < 400; ++file) {
    managed.push_back(fmt::format("{}/SimObjects/Airplanes/Example_Aircraft/TEXTURE.{:03}/EXTERIOR_{:05}_ALBD.PNG.DDS",
                                  package, addon, file));
    inventory.push_back({managed.back(), fmt::format("{:064x}", file * 7919 + addon), 4'194'304u});
  }
  simulator.write(package + "/talvena-install.json",
                  fmt::format(R"({{"id":"addon-{}","version":"1.0","packageName":"{}","managedFiles":{},)"
                              R"("managedFileInventory":{}}})",
                              addon, package, write_record(managed), write_record(inventory)));
}

void measure_listing() {
  const InventedSimulator simulator;
  for (int addon = 0; addon < 500; ++addon) install_manifest_alone(simulator, addon);
  must(get_installed_addons());
  const auto listing = median_time(5, [] { must(get_installed_addons()); });
  const auto jq = median_time(
      5, [&] { run("cat '" + simulator.community.string() + "'/*/talvena-install.json | jq -c . > /dev/null"); });
  fmt::print("listing 500 add-ons with 200,000 files: {:.1f} times the speed of jq ({:.2f} s, jq {:.2f} s)\n",
             jq / listing, listing, jq);

  const auto registry = must(read_native_registry());
  const auto reading = median_time(5, [] { must(read_native_registry()); });
  const auto writing = median_time(5, [&] {
    if (!write_native_registry(registry)) std::exit(1);
  });
  fmt::print("their registry: read in {:.2f} s, written and flushed in {:.2f} s\n", reading, writing);
}

void measure_scan() {
  const InventedSimulator simulator;
  const std::string content(64 * 1024, 'x');
  const auto digest = sha256_lower_hex(content);
  for (int addon = 0; addon < 20; ++addon) {
    const auto package = fmt::format("package-{}", addon);
    std::vector<ManagedFileInventoryEntry> inventory;
    for (int file = 0; file < 400; ++file) {
      inventory.push_back({fmt::format("{}/{}", package, file), digest, content.size()});
      simulator.write(inventory.back().path, content);
    }
    simulator.write(package + "/talvena-install.json",
                    fmt::format(R"({{"managedFileInventory":{}}})", write_record(inventory)));
  }
  const auto scan = median_time(5, [&] {
    for (const auto& folder : must(scan_community_folder({simulator.token, {}})).folders)
      if (folder.checked_managed_files.size() != 400 || !folder.corrupt_managed_files.empty()) std::exit(1);
  });
  const auto openssl = median_time(
      5, [&] { run("cd '" + simulator.community.string() + "' && openssl dgst -sha256 */[0-9]* > /dev/null"); });
  fmt::print("scan of 8,000 files in 500 MiB: {:.1f} times the speed of openssl dgst ({:.2f} s, openssl {:.2f} s)\n",
             openssl / scan, scan, openssl);
}

}  // namespace

int main() {
  measure_listing();
  measure_scan();
}
