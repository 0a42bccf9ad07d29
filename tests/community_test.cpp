// A Community folder that its owner changed by hand, as the page sees it.

#include <sys/stat.h>

#include <gmock/gmock.h>

#include "operations/operation_lock.hpp"
#include "platform/user_folders.hpp"
#include "support/hub_call.hpp"
#include "support/installed_examples.hpp"

namespace hub {
namespace {

std::string text(const Json& value, std::string_view key) {
  const auto* member = value.find(key);
  return member && member->if_text() ? *member->if_text() : "";
}

std::string joined(const Json& value, std::string_view key) {
  std::string all;
  for (const auto& element : *value.find(key)->if_array()) all += *element.if_text() + " ";
  return all;
}

TEST(CommunityFolder, IsListedAndScannedAsItStands) {
  const InventedSimulator simulator;
  const auto& community = simulator.community;
  const std::string composed = "caf\u00E9", decomposed = "cafe\u0301";
  for (const std::string name : {"deleted", "changed", "linked", "sound"}) simulator.install(name, {"a", composed});
  HubCall hub;
  const auto targets = hub.value("detect_msfs_community_folders");
  const auto& target = targets.if_array()->front();
  EXPECT_EQ(text(target, "path"), community.string());
  EXPECT_EQ(text(target, "targetToken"), simulator.token);
  EXPECT_EQ(hub.value("detect_msfs_community_folders"), targets);
  EXPECT_EQ(hub.value("get_installed_addons").if_array()->size(), 4u);
  const auto list_since = [&](const std::string& revision) {
    return hub.value("get_installed_addons", R"({"revision":")" + revision + "\"}");
  };
  const auto listed_first = list_since("");
  const auto revision = text(listed_first, "revision");
  ASSERT_EQ(listed_first.find("entries")->if_array()->size(), 4u);
  EXPECT_EQ(*listed_first.find("entries")->if_array()->front().find("managedFiles"),
            Json(Json::Array{Json("changed/talvena-install.json\n/a\n/" + composed)}));
  EXPECT_EQ(*list_since(revision).find("entries"), Json());

  fs::remove_all(community / "deleted");
  simulator.write("changed/a", "Content of a");
  fs::rename(community / "linked", simulator.home / "elsewhere");
  fs::create_directory_symlink(simulator.home / "elsewhere", community / "linked");
  simulator.install("copied", {"a"});
  fs::rename(community / "sound" / composed, community / "sound" / decomposed);
  fs::create_directory_symlink("/", community / "root");
  fs::create_directory(community / "pipe");
  for (const auto name : {"pipe/manifest.json", "pipe/talvena-install.json", "a pipe"})
    ASSERT_EQ(mkfifo((community / name).c_str(), 0600), 0);

  std::string listed;
  const auto addons = hub.value("get_installed_addons");
  for (const auto& addon : *addons.if_array()) {
    listed += text(addon, "packageName") + " " + text(addon, "integrityState") + ", ";
    EXPECT_FALSE(addon.find("targetPath"));
  }
  EXPECT_EQ(listed, "changed unknown, linked repair, sound unknown, copied unknown, ");
  EXPECT_TRUE(list_since(revision).find("entries")->if_array());

  const auto report = hub.value("scan_community_folder", R"({"request":{"targetToken":")" + simulator.token + "\"}}");
  EXPECT_EQ(text(report, "message"), "6 folder(s) detected.");
  std::string found;
  for (const auto& folder : *report.find("folders")->if_array())
    found += text(folder, "name") + ": " + joined(folder, "checkedManagedFiles") + "- " +
             joined(folder, "corruptManagedFiles") + "- " + joined(folder, "missingRequiredFiles") + "\n";
  EXPECT_EQ(found, "changed: changed/a changed/" + composed + " - changed/a - \n" + "copied: copied/a - - \n" +
                       "linked: linked/a linked/" + composed + " - - \n" +
                       "pipe: - - \n"
                       "root: - - \n" +
                       "sound: sound/a sound/" + composed + " - - \n");
}

TEST(CommunityFolder, LosesAConflictingFolderToTheQuarantine) {
  const InventedSimulator simulator;
  simulator.write("in the way/deep/file", "the user's own");
  HubCall hub;
  const auto quarantine = [&](std::string_view name) {
    return hub.call("quarantine_community_folder",
                    fmt::format(R"({{"request":{{"packageName":"{}","targetToken":"{}"}}}})", name, simulator.token));
  };
  EXPECT_EQ(quarantine("../Community"), R"({"error":"Invalid package name."})");
  EXPECT_EQ(quarantine("absent"), R"({"error":"Package folder does not exist."})");
  {
    // Else a failing uninstall would roll its files back into a new, incomplete folder.
    const auto uninstall = lock_packages_in_order(simulator.community, {"in the way"}, "uninstall").value();
    EXPECT_EQ(quarantine("in the way"),
              R"({"error":"Another operation is already running for this package and target."})");
  }
  const auto test_state = resolve_package_cache_folder().value() / ".reviewer-state/unreadable.json";
  put_file(test_state);
  EXPECT_THAT(quarantine("in the way"), testing::HasSubstr("The reviewer recovery state is unreadable"));
  fs::remove(test_state);
  const auto answer = parse_json(quarantine("in the way"));
  ASSERT_TRUE(answer && answer->find("ok"));
  EXPECT_EQ(text(*answer->find("ok"), "message"), "Conflict folder moved out of Community.");
  const fs::path place = text(*answer->find("ok"), "quarantinePath");
  EXPECT_EQ(place.parent_path(), simulator.community.parent_path() / "_talvena-quarantine");
  EXPECT_EQ(read_file(place / "deep/file", 100), "the user's own");
  EXPECT_TRUE(fs::is_empty(simulator.community));
}

}  // namespace
}  // namespace hub
