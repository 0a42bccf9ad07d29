#include "simulators/community_targets.hpp"

#include <algorithm>

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

constexpr std::string_view store_2020 = "Packages/Microsoft.FlightSimulator_8wekyb3d8bbwe/LocalCache";

class CommunityTargets : public testing::Test {
 protected:
  fs::path make(const fs::path& folder) { return fs::create_directories(folder_ / folder), folder_ / folder; }
  void configure(const fs::path& folder, std::string_view config) {
    put_file(folder_ / folder / "UserCfg.opt", config);
  }
  void configure_packages(const fs::path& folder, const fs::path& packages) {
    configure(folder, "Version 66\r\nInstalledPackagesPath \"" + packages.string() + "\"\r\n");
  }

  /// The labels of the folders that exist, then the number of the others.
  static std::string detected(bool prune = false) {
    std::string text;
    const auto targets = detect_community_targets(prune);
    if (!targets) return targets.error().message;
    for (const auto& target : *targets)
      if (target.exists) text += target.label + ", ";
    return text + std::to_string(std::ranges::count(*targets, false, &CommunityTarget::exists));
  }

  TemporaryFolder folder_;
  ScopedVariable local_{"LOCALAPPDATA", folder_.path().c_str()}, roaming_{"APPDATA", (folder_ / "Roaming").c_str()};
};

TEST_F(CommunityTargets, NameTheFoldersOfAllEditions) {
  EXPECT_EQ(detected(), "6");
  const auto community = make(fs::path(store_2020) / "Packages/Community");
  make("Roaming/Microsoft Flight Simulator 2024/Packages/Community2024");
  EXPECT_EQ(detected(), "MSFS 2020 Microsoft Store · Community, MSFS 2024 Steam · Community2024, 4");
  const auto targets = detect_community_targets();
  EXPECT_EQ(write_record(targets->front()),
            R"({"simulatorId":"msfs-2020","logicalTarget":"msfs-2020-community","label":"MSFS 2020 Microsoft Store · )"
            R"(Community","path":")" +
                community.string() + R"(","exists":true,"source":"known-path","targetToken":")" +
                compute_community_target_token("msfs-2020", community.string()) + "\"}");
  EXPECT_EQ(*detect_community_targets(), *targets);

  const ScopedVariable no_local("LOCALAPPDATA", nullptr), no_roaming("APPDATA", nullptr),
      home("HOME", folder_.path().c_str());
  EXPECT_EQ(detected(), "0");
}

TEST_F(CommunityTargets, FollowTheSimulatorsOwnConfiguration) {
  const auto elsewhere = make("Sim Packages");
  make("Sim Packages/Community");
  const auto standard = make("Roaming/Microsoft Flight Simulator/Packages/Community");
  configure_packages("Roaming/Microsoft Flight Simulator", elsewhere);
  EXPECT_EQ(detected(), "MSFS 2020 Steam UserCfg · Community, MSFS 2020 Steam · Community, 5");
  EXPECT_EQ(detected(true), "MSFS 2020 Steam UserCfg · Community, 5");
  put_file(standard / "file");
  EXPECT_EQ(detected(true), "MSFS 2020 Steam UserCfg · Community, MSFS 2020 Steam · Community, 5");

  configure_packages("Roaming/Microsoft Flight Simulator", standard.parent_path());
  EXPECT_EQ(detected(), "MSFS 2020 Steam UserCfg · Community, 5");
}

TEST_F(CommunityTargets, TakeTheFirstUsableLineOfAConfiguration) {
  make("a/Community");
  const auto root = folder_.path().string();
  const std::string key = "InstalledPackagesPath ", found = "MSFS 2020 Steam UserCfg · Community, 6";
  for (const auto& [config, answer] : std::initializer_list<std::pair<std::string, std::string>>{
           {key + "\"" + root + "/a\"", found},
           {"  " + key + "\"" + root + "/a\" \n", found},
           {key + "\"\n" + key + "\"" + root + "/a\"", found},
           {key + "\"" + root + "/b\"\n" + key + "\"" + root + "/a\"", "7"},
           {key + "\"a\"\n" + key + "\"" + root + "/a\"", "6"},
           {"InstalledPackagesPathNextBoot \"" + root + "/b\"\n" + key + "\"" + root + "/a\"", found},
           {key + "\"\"", "6"},
           {key + "\"C:\\a\"", "6"},
           {"installedPackagesPath \"" + root + "/a\"", "6"},
           {key + "\"" + root + "/a\" \xFF", "6"}}) {
    configure("Roaming/Microsoft Flight Simulator", config);
    EXPECT_EQ(detected(), answer) << config;
  }
}

TEST_F(CommunityTargets, AreJudgedByTheFolderThatIsReallyThere) {
  make("roaming/microsoft flight simulator/packages/community");
  const ScopedVariable other("APPDATA", (folder_ / "roaming").c_str());
  EXPECT_EQ(detected(), "MSFS 2020 Steam · Community, 5");
  EXPECT_TRUE(detect_community_targets()->front().path.ends_with("/community"));

  const auto link = make("roaming/Microsoft Flight Simulator 2024/Packages") / "Community";
  for (const auto elsewhere : {"elsewhere", "no text \xE9/Community"}) {
    fs::create_directory_symlink(make(elsewhere), link);
    EXPECT_EQ(detected(), "MSFS 2020 Steam · Community, 5") << elsewhere;
    fs::remove(link);
  }
}

TEST(CommunityTargetToken, DependsOnSimulatorAndPath) {
  const std::string_view path = "/srv/sim/Packages/Community";
  EXPECT_EQ(compute_community_target_token("msfs-2020", path),
            "target-v1-ffdb4abefece7944805ab6b528a14622be560cc70e1af5f00a0859b94dc5f72f");
  EXPECT_EQ(compute_community_target_token("msfs-2024", path),
            "target-v1-aa0aad5d082ed6895f24632121ac8da4f57ea9e99f07bb75b21b9e6d62036fba");
}

}  // namespace
}  // namespace hub
