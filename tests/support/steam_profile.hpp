#pragma once
// A temporary home folder with Steam's Proton prefixes in it. APPDATA is unset, so the Hub looks for Steam.
//
//   const SteamHome home;
//   const auto community = home.add_simulator(msfs_2024).set_packages("C:\\Packages", "drive_c/Packages");

#include "support/sandbox.hpp"

namespace hub {

struct SteamGame {
  std::string_view app_id, settings_folder;
};
inline constexpr SteamGame msfs_2020{"1250410", "Microsoft Flight Simulator"},
    msfs_2024{"2537590", "Microsoft Flight Simulator 2024"};

struct ProtonPrefix {
  fs::path folder, settings;

  /// `drive` as in "s:".
  void add_drive(std::string_view drive, const fs::path& target) const {
    fs::create_directory_symlink(target, folder / "dosdevices" / drive);
  }

  /// Writes `windows_path` into UserCfg.opt, and creates a Community folder in `packages` (absolute, or relative to the
  /// prefix). Returns that folder's canonical path.
  fs::path set_packages(std::string_view windows_path, const fs::path& packages) const {
    put_file(settings / "UserCfg.opt", fmt::format("Version 66\r\nInstalledPackagesPath \"{}\"\r\n", windows_path));
    fs::create_directories(folder / packages / "Community");
    return fs::canonical(folder / packages / "Community");
  }
};

class SteamHome {
 public:
  static constexpr std::string_view native = ".local/share/Steam";

  explicit SteamHome(const fs::path& place = fs::temp_directory_path()) : root(place) { fs::create_directory(home); }

  /// A prefix with the drives C: and Z:. `library` is absolute, or relative to the home folder.
  ProtonPrefix add_simulator(const SteamGame& game, const fs::path& library = native) const {
    const auto data = home / library / "steamapps/compatdata" / game.app_id;
    const ProtonPrefix prefix{data / "pfx",
                              data / "pfx/drive_c/users/steamuser/AppData/Roaming" / game.settings_folder};
    put_file(data / "pfx.lock");
    fs::create_directories(prefix.settings);
    fs::create_directories(prefix.folder / "dosdevices");
    prefix.add_drive("c:", "../drive_c");
    prefix.add_drive("z:", "/");
    return prefix;
  }

  TemporaryFolder root;  // also has room for other disks
  const fs::path home = root / "home";

 private:
  ScopedVariable home_{"HOME", home.c_str()}, local_{"LOCALAPPDATA", (home / ".local/share").c_str()},
      roaming_{"APPDATA", nullptr};
};

}  // namespace hub
