// Simulators in Steam's Proton prefixes, as the page finds them.

#include <gmock/gmock.h>

#include "support/hub_call.hpp"
#include "support/steam_profile.hpp"

namespace hub {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr auto flatpak_home = ".var/app/com.valvesoftware.Steam";
const auto flatpak = fs::path(flatpak_home) / SteamHome::native;

/// The Community folders that exist, those of MSFS 2020 first.
std::vector<fs::path> detected() {
  const auto targets = HubCall().value("detect_msfs_community_folders");
  std::vector<fs::path> found;
  for (const auto& target : *targets.if_array())
    if (target.find<std::string>("targetToken")) found.push_back(*target.find<std::string>("path"));
  return found;
}

std::string on_drive_z(const fs::path& path) {
  auto text = "Z:" + path.string();
  std::ranges::replace(text, '/', '\\');
  return text;
}

class Steam : public testing::Test, protected SteamHome {
 protected:
  fs::path install(const SteamGame& game, const fs::path& library = native) const {
    return add_simulator(game, library).set_packages("C:\\Packages", "drive_c/Packages");
  }
  void list_libraries(std::string_view vdf, const fs::path& steam = native) const {
    put_file(home / steam / "steamapps/libraryfolders.vdf", vdf);
  }
};

TEST_F(Steam, BothSimulatorsAreFoundInEveryKindOfInstallation) {
  fs::create_directory(home / ".steam");
  fs::create_directory_symlink("debian-installation", home / ".steam/steam");
  for (const auto& steam :
       std::vector<fs::path>{native, ".steam/debian-installation", flatpak, "snap/steam/common/.local/share/Steam"}) {
    const auto older = install(msfs_2020, steam), newer = install(msfs_2024, steam);
    EXPECT_THAT(detected(), ElementsAre(older, newer));
    fs::remove_all(home / steam);
  }
  EXPECT_THAT(detected(), IsEmpty());
}

TEST_F(Steam, IsIgnoredWhereAppDataIsSet) {
  install(msfs_2024);
  const ScopedVariable invented("APPDATA", (root / "invented").c_str());
  EXPECT_THAT(detected(), IsEmpty());
}

TEST_F(Steam, OtherLibrariesAreSearchedAndABrokenListSpoilsNothingElse) {
  const auto library = root / "my \"games\"";
  const auto older = install(msfs_2020);
  install(msfs_2024, library);
  fs::rename(library / "steamapps", library / "SteamApps");
  const auto newer = library / "SteamApps/compatdata/2537590/pfx/drive_c/Packages/Community";
  const auto quoted = fmt::format(R"("{}/my \"games\"")", root.path().string());
  for (const auto& vdf : {R"("libraryfolders" { "0" { "path" "/unplugged" } "1" { "path" )" + quoted + " } }",
                          R"("LibraryFolders" { "1" )" + quoted + " }", quoted + R"( "/cut off\)"}) {
    list_libraries(vdf);
    EXPECT_THAT(detected(), ElementsAre(older, newer)) << vdf;
  }
  for (const auto& vdf : {std::string(), std::string("\"/\0\xFF\" {{{ \"", 11), std::string(2 << 20, '"')}) {
    list_libraries(vdf);
    EXPECT_THAT(detected(), ElementsAre(older));
  }
}

TEST_F(Steam, ThePrefixUsedLastWins) {
  list_libraries(fmt::format(R"("{}")", (root / "second").string()));
  const auto first = install(msfs_2024), second = install(msfs_2024, root / "second");
  auto used = fs::file_time_type::clock::now();
  for (const auto& community : {first, second}) {
    fs::last_write_time(community / "../../../../pfx.lock", used += std::chrono::hours(1));
    EXPECT_THAT(detected(), ElementsAre(community));
  }
}

TEST_F(Steam, WindowsPathsAreResolvedThroughTheDriveLinks) {
  const auto other = install(msfs_2020);
  const auto prefix = add_simulator(msfs_2024);
  prefix.add_drive("s:", root / "disk");
  prefix.add_drive("u:", root / "unplugged");
  const auto on_disk = root / "disk/Données/MSFS";
  for (const auto& [written, packages] : std::vector<std::pair<std::string, fs::path>>{
           {R"(c:\USERS\SteamUser\packages\)", "drive_c/users/steamuser/Packages"},
           {R"(\\?\C:\Sim)", "drive_c/Sim"},
           {R"(C:/absent/../../..//Sim)", "drive_c/Sim"},
           {ascii_lower(on_drive_z(on_disk)), on_disk},
           {R"(S:\DONNÉES\msfs)", on_disk},
           {R"(S:\)", root / "disk"}}) {
    const auto community = prefix.set_packages(written, packages);
    EXPECT_THAT(detected(), ElementsAre(other, community)) << written;
  }
  for (const auto& written : std::vector<std::string>{R"(D:\Sim)", R"(U:\Sim)", "C:Sim", "Sim", R"(\\server\Sim)",
                                                      R"(S:\..\disk)", on_disk, ""}) {
    prefix.set_packages(written, "drive_c/Sim");
    EXPECT_THAT(detected(), ElementsAre(other)) << written;
  }
}

TEST_F(Steam, InFlatpakPathsBelowTheHomeMeanItsOwnHomeUnlessEmptyThere) {
  list_libraries(fmt::format(R"("{}")", (home / "Games").string()), flatpak);
  const auto prefix = add_simulator(msfs_2024, home / flatpak_home / "Games");
  const auto real = prefix.set_packages(on_drive_z(home / "MSFS"), home / "MSFS");
  fs::create_directory(home / flatpak_home / "MSFS");
  EXPECT_THAT(detected(), ElementsAre(real));
  const auto inside = prefix.set_packages(on_drive_z(home / "msfs"), home / flatpak_home / "MSFS");
  EXPECT_THAT(detected(), ElementsAre(inside));
}

}  // namespace
}  // namespace hub
