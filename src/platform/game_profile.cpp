#include "platform/game_profile.hpp"

#include <algorithm>
#include <cstdlib>

#include "base/limits.hpp"
#include "platform/files.hpp"
#include "platform/letter_case.hpp"

namespace hub {
namespace {

/// Both paths are relative to the user's home folder.
struct SteamInstallation {
  std::string_view folder, flatpak_home;
};
// Flatpak comes first so that it wins the tie when `.steam/steam` links to it.
constexpr SteamInstallation steam_installations[]{
    {".var/app/com.valvesoftware.Steam/.local/share/Steam", ".var/app/com.valvesoftware.Steam"},
    {".steam/steam"},
    {".local/share/Steam"},
    {"snap/steam/common/.local/share/Steam"},
};

fs::path home_folder() {
  const char* const home = std::getenv("HOME");
  return home ? home : "";
}

/// What a path means to Flatpak's Steam. A real folder that the user shares with it leaves an empty mount point in its
/// home, so only a folder with content counts there.
fs::path as_steam_sees(const fs::path& path, const fs::path& flatpak_home) {
  if (flatpak_home.empty()) return path;
  std::error_code error;
  for (auto parent = path; parent.has_relative_path(); parent = parent.parent_path()) {
    if (!fs::equivalent(parent, home_folder(), error)) continue;
    const auto inside = child_in_any_case(flatpak_home, path.lexically_relative(parent));
    return !fs::is_empty(inside, error) && !error ? inside : path;
  }
  return path;
}

/// Every quoted text that begins with "/": this fits both the old and the new format of libraryfolders.vdf.
std::vector<fs::path> parse_library_folders(std::string_view vdf) {
  std::vector<fs::path> folders;
  std::string text;
  bool quoted = false;
  for (std::size_t i = 0; i < vdf.size(); ++i) {
    if (vdf[i] == '"') {
      if (text.starts_with('/')) folders.emplace_back(text);
      text.clear();
      quoted = !quoted;
    } else if (quoted) {
      if (vdf[i] == '\\' && i + 1 < vdf.size()) ++i;
      text += vdf[i];
    }
  }
  return folders;
}

std::vector<fs::path> libraries_of(const fs::path& steam, const fs::path& flatpak_home) {
  const auto vdf = read_file(child_in_any_case(steam, "steamapps/libraryfolders.vdf"), limits::simulator_config);
  std::vector libraries{steam};
  for (const auto& folder : parse_library_folders(vdf.value_or("")))
    libraries.push_back(as_steam_sees(folder, flatpak_home));
  return libraries;
}

std::optional<GameProfile> find_proton_profile(const fs::path& home, std::string_view steam_app) {
  std::optional<GameProfile> newest;
  Instant newest_use;
  for (const auto& steam : steam_installations) {
    const auto flatpak_home = steam.flatpak_home.empty() ? fs::path() : home / steam.flatpak_home;
    for (const auto& library : libraries_of(home / steam.folder, flatpak_home)) {
      const auto data = child_in_any_case(library, "steamapps/compatdata") / steam_app, prefix = data / "pfx";
      if (!is_folder(prefix)) continue;
      const auto last_use = inspect(data / "pfx.lock").value_or(EntryStatus()).modified;
      if (newest && last_use <= newest_use) continue;
      newest = {child_in_any_case(prefix, "drive_c/users/steamuser/AppData/Roaming"), prefix, flatpak_home};
      newest_use = last_use;
    }
  }
  return newest;
}

}  // namespace

std::optional<GameProfile> find_game_profile(const char* variable, std::string_view steam_app) {
  if (const char* const folder = std::getenv(variable)) return GameProfile{folder};
  const auto home = home_folder();
  if (steam_app.empty() || !home.is_absolute()) return {};
  return find_proton_profile(home, steam_app);
}

std::optional<fs::path> path_from_game(const GameProfile& profile, std::string_view text) {
  if (profile.prefix.empty()) return text.starts_with('/') ? std::optional<fs::path>(text) : std::nullopt;

  std::string path(text);
  std::ranges::replace(path, '\\', '/');
  if (path.starts_with("//?/")) path.erase(0, 4);
  if (path.find(":/") != 1) return {};

  const auto drives = profile.prefix / "dosdevices";
  std::error_code error;
  const auto drive = fs::read_symlink(drives / ascii_lower(path.substr(0, 2)), error);
  if (error) return {};
  // Normalised while it has a root, so that ".." cannot leave the drive.
  const auto on_drive = fs::path(path.substr(2)).lexically_normal().relative_path();
  const auto found = child_in_any_case(drives / drive, on_drive);
  return drive.is_absolute() ? as_steam_sees(found, profile.flatpak_home) : found;
}

}  // namespace hub
