#pragma once
// An invented simulator in a temporary folder, with packages as the Hub installs them.

#include "base/digest.hpp"
#include "platform/files.hpp"
#include "registry/install_manifest.hpp"
#include "simulators/community_targets.hpp"
#include "support/sandbox.hpp"

namespace hub {

class InventedSimulator {
 public:
  explicit InventedSimulator(const fs::path& place = fs::temp_directory_path()) : home(place) {
    fs::create_directories(community);
  }

  /// Writes the files and an install manifest that lists them. `members` are further members of the manifest.
  void install(const std::string& package, const std::vector<std::string>& files, const std::string& members = "",
               const std::string& version = "1.0") const {
    std::vector<std::string> managed{package + "/" + std::string(install_manifest_name)};
    std::vector<ManagedFileInventoryEntry> inventory;
    for (const auto& path : files) {
      const auto content = "content of " + path;
      write(fs::path(package) / path, content);
      managed.push_back(package + "/" + path);
      inventory.push_back({managed.back(), sha256_lower_hex(content), content.size()});
    }
    write(fs::path(package) / install_manifest_name,
          fmt::format(R"({{{}"id":"addon-{}","version":"{}","packageName":"{}","managedFiles":{},)"
                      R"("managedFileInventory":{}}})",
                      members.empty() ? "" : members + ",", package, version, package, write_record(managed),
                      write_record(inventory)));
  }

  void write(const fs::path& path, std::string_view content) const { put_file(community / path, content); }

  TemporaryFolder home;
  const fs::path community = home / "roaming/Microsoft Flight Simulator 2024/Packages/Community";
  const std::string token = compute_community_target_token("msfs-2024", community.string());

 private:
  ScopedVariable local_{"LOCALAPPDATA", (home / "local").c_str()}, roaming_{"APPDATA", (home / "roaming").c_str()};
};

}  // namespace hub
