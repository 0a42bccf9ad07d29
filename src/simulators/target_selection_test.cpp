#include "simulators/target_selection.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

constexpr std::string_view unavailable =
    "The selected Community target is no longer available or does not match the simulator.";

TEST(TargetSelection, TurnsATokenBackIntoItsFolder) {
  const TemporaryFolder folder;
  const ScopedVariable local("LOCALAPPDATA", nullptr), roaming("APPDATA", folder.path().c_str());
  const auto community = folder / "Microsoft Flight Simulator 2024/Packages/Community2024";
  fs::create_directories(community);
  const auto token = compute_community_target_token("msfs-2024", community.string());
  const auto selected = resolve_selected_community_folder(token, "msfs-2024");
  ASSERT_TRUE(selected) << selected.error().message;
  EXPECT_EQ(selected->folder, community);
  EXPECT_EQ(selected->logical_target, "msfs-2024-community2024");

  EXPECT_EQ(resolve_selected_community_folder(" \u00A0").error().message,
            "A native Community target token from simulator detection is required.");
  EXPECT_EQ(resolve_selected_community_folder(token + " ").error().message, unavailable);
  EXPECT_EQ(resolve_selected_community_folder(token, "msfs-2020").error().message, unavailable);
  fs::remove(community);
  EXPECT_EQ(resolve_selected_community_folder(token).error().message, unavailable);
}

TEST(TargetSelection, ShowsAPackageAlsoWhenItIsLinkedFromAnotherDisk) {
  const TemporaryFolder folder;
  const RecordingDesktop desktop;
  const ScopedVariable local("LOCALAPPDATA", nullptr), roaming("APPDATA", folder.path().c_str());
  const auto community = folder / "Microsoft Flight Simulator 2024/Packages/Community2024";
  fs::create_directories(community);
  fs::create_directory(folder / "other disk");
  fs::create_symlink(folder / "other disk", community / "linked");
  put_file(community / "file");
  const auto token = compute_community_target_token("msfs-2024", community.string());
  EXPECT_FALSE(reveal_community_folder("file", token));
  EXPECT_TRUE(reveal_community_folder("linked", token));
  EXPECT_EQ(desktop.opened(1), (community / "linked").string() + "\n");
}

TEST(TargetSelection, FindsTheFolderThatAPublicationIsSignedFor) {
  const TemporaryFolder folder;
  std::vector<CommunityTarget> detected;
  const auto add = [&](std::string simulator, std::string logical_target, const fs::path& path) {
    fs::create_directories(folder / path);
    detected.push_back({.simulator_id = std::move(simulator),
                        .logical_target = std::move(logical_target),
                        .path = (folder / path).string(),
                        .exists = true,
                        .target_token = path.string()});
  };
  add("msfs-2020", "msfs-2020-community", "old/Community");
  add("msfs-2024", "msfs-2024-community", "new/Community");
  add("msfs-2024", "msfs-2024-community2024", "new/Community2024");
  add("msfs-2024", "msfs-2024-community2024", "alone/Community2024");

  struct Case {
    std::vector<Destination> destinations;
    std::vector<std::string> logical_targets;
    std::string_view answer;
  };
  for (const auto& [destinations, logical_targets, answer] : std::initializer_list<Case>{
           {{{"msfs-2024", "new/Community2024"}}, {"msfs-2020-community", "msfs-2024-community"}, "new/Community "},
           {{{"msfs-2024", "new/Community"}, {"msfs-2020", "old/Community"}},
            {"msfs-2020-community", "msfs-2024-community"},
            "new/Community old/Community "},
           {{{"msfs-2020", "gone"}, {"msfs-2024", "new/Community"}}, {"msfs-2024-community"}, "new/Community "},
           {{{"msfs-2024", "alone/Community2024"}}, {"msfs-2024-community"}, "target_unavailable"},
           {{{"msfs-2024", "old/Community"}}, {"msfs-2024-community"}, "target_unavailable"},
           {{{"msfs-2024", "new/Community"}}, {"msfs-2024-community", "msfs-2024-community2024"}, "simulator_mismatch"},
           {{{"msfs-2020", "old/Community"}}, {"msfs-2024-community"}, "simulator_mismatch"},
           {{{"msfs-2020", "old/Community"}}, {}, "simulator_mismatch"},
           {{}, {"msfs-2024-community"}, "simulator_mismatch"}}) {
    const auto resolved = resolve_publication_targets(destinations, logical_targets, detected);
    std::string text = resolved ? "" : resolved.error().message;
    if (resolved)
      for (const auto& destination : *resolved) text += destination.target_token + " ";
    EXPECT_EQ(text, answer);
  }
}

TEST(TargetSelection, KnowsAFolderByItsName) {
  constexpr std::string_view mismatch = "The selected folder does not match its signed logical target.";
  struct Case {
    std::optional<std::string> simulator_id;
    fs::path folder;
    std::string_view answer;
  };
  for (const auto& [simulator_id, folder, answer] :
       {Case{"msfs-2024", "/a/COMMUNITY2024", "msfs-2024-community2024"},
        Case{"msfs-2024", "/a/community", "msfs-2024-community"},
        Case{"msfs-2020", "/a/Community", "msfs-2020-community"}, Case{"msfs-2020", "/a/Community2024", mismatch},
        Case{{}, "/a/Community", mismatch}, Case{"msfs-2020", "/", "The Community target folder name is invalid."}}) {
    const auto found = logical_target_for_folder(simulator_id, folder);
    EXPECT_EQ(found ? *found : found.error().message, answer) << folder;
  }
  EXPECT_EQ(community_folder_name("/a/Community2024"), "Community2024");
  EXPECT_EQ(community_folder_name("/"), "Community");
}

}  // namespace
}  // namespace hub
