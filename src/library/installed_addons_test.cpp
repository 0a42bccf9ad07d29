#include "library/installed_addons.hpp"

#include <gtest/gtest.h>

#include "base/limits.hpp"
#include "candidates/candidate_store.hpp"
#include "platform/user_folders.hpp"
#include "registry/registry_updates.hpp"
#include "support/installed_examples.hpp"
#include "support/ordinary_user.hpp"

namespace hub {
namespace {

class InstalledAddons : public testing::Test {
 protected:
  static std::string listed() {
    const auto entries = get_installed_addons();
    if (!entries) return entries.error().message;
    std::string text;
    for (const auto& entry : *entries)
      text += entry.package_name + " " + entry.version + " " + entry.integrity_state + ", ";
    return text;
  }
  /// One package of a bundle.
  void put_member(const std::string& name, const std::string& version, const std::string& bundle) const {
    simulator_.write(fs::path(name) / install_manifest_name,
                     fmt::format(R"({{"id":"addon","version":"{}","packageName":"{}","managedFiles":[],)"
                                 R"("bundlePackageNames":{}}})",
                                 version, name, bundle));
  }
  static Instant written() { return inspect(*resolve_registry_folder() / "installed.json")->modified; }

  InventedSimulator simulator_;
  const fs::path& community_ = simulator_.community;
};

TEST_F(InstalledAddons, AreThoseThatStandInTheCommunityFolders) {
  EXPECT_EQ(listed(), "");
  simulator_.install("beta", {"a"});
  simulator_.install("alpha", {"a"});
  simulator_.write("not ours/a", "a");
  simulator_.write("a file", "a");
  simulator_.install("odd.", {"a"});
  EXPECT_EQ(listed(), "alpha 1.0 unknown, beta 1.0 unknown, ");
  const auto before = written();
  EXPECT_EQ(listed(), "alpha 1.0 unknown, beta 1.0 unknown, ");
  EXPECT_EQ(written(), before);

  const auto entry = get_installed_addons()->front();
  EXPECT_EQ(entry.target_path, community_.string());
  EXPECT_EQ(entry.target_token, simulator_.token);
  EXPECT_EQ(entry.target_name, "MSFS 2024 Steam · Community (compatibilité 2020)");

  simulator_.install("beta", {"a"}, "", "2.0");
  simulator_.install("aardvark", {});
  EXPECT_EQ(listed(), "alpha 1.0 unknown, beta 2.0 unknown, aardvark 1.0 unknown, ");
  EXPECT_EQ(listed(), "aardvark 1.0 unknown, alpha 1.0 unknown, beta 2.0 unknown, ");
  fs::remove_all(community_ / "alpha");
  EXPECT_EQ(listed(), "aardvark 1.0 unknown, beta 2.0 unknown, ");
}

/// Without its record, nothing would lead to the end of the test.
TEST_F(InstalledAddons, StayWhileTheirTestHoldsThem) {
  const std::string candidate = "0a000000-0000-4000-8000-000000000001";
  const auto same_id = R"("installationId":"00000000-0000-4000-8000-000000000001")";
  simulator_.install("demo", {"a"}, fmt::format(R"({},"catalogId":"review-candidate:{}")", same_id, candidate));
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  ASSERT_TRUE(write_reviewer_state({.candidate_id = candidate}));
  fs::remove_all(community_ / "demo");
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  simulator_.install("demo", {"a"}, same_id, "0.9");
  EXPECT_EQ(listed(), "demo 1.0 unknown, ") << "with the user's copy of the former version in its place";
  fs::remove_all(community_ / "demo");
  simulator_.install("copy", {"a"}, same_id, "0.9");
  EXPECT_EQ(listed(), "demo 1.0 unknown, copy 0.9 unknown, ") << "of the version before the test";
  ASSERT_TRUE(clear_reviewer_state(candidate));
  EXPECT_EQ(listed(), "copy 0.9 unknown, ");
}

TEST_F(InstalledAddons, GoWithTheirFolderWhenNoTestCanHoldThem) {
  simulator_.write("another", "");
  simulator_.install("demo", {"a"}, R"("catalogId":"review-candidate:odd")");
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  fs::remove_all(community_ / "demo");
  EXPECT_EQ(listed(), "");
}

TEST_F(InstalledAddons, AreListedWhenTheRegistryCannotBeWritten) {
  simulator_.install("demo", {"a"});
  set_change_hook([](std::string_view, const fs::path&) { return ENOSPC; });
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  set_change_hook(nullptr);
}

TEST_F(InstalledAddons, KeepTheirRecordsWhileTheirDiskIsAbsent) {
  simulator_.install("demo", {"a"}, R"("installationId":"00000000-0000-4000-8000-000000000001")");
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  const auto disk = simulator_.home / "disk";
  const auto recorded = [] { return read_native_registry().value().document.entries.size(); };
  fs::rename(community_, disk);
  EXPECT_EQ(listed(), "");
  fs::create_directory(community_);
  EXPECT_EQ(listed(), "");
  EXPECT_EQ(recorded(), 1u);

  const auto moved = simulator_.home / "roaming/Microsoft Flight Simulator 2024/Packages/Community2024";
  fs::rename(disk, moved);
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  EXPECT_EQ(recorded(), 1u) << "of the folder that it has moved to";
  simulator_.install("demo", {"a"}, R"("installationId":"00000000-0000-4000-8000-000000000001")");
  EXPECT_EQ(listed(), "demo 1.0 unknown, demo 1.0 unknown, ") << "copied by hand";
  fs::rename(community_, disk);
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  EXPECT_EQ(recorded(), 2u);
  fs::rename(disk, community_);
  fs::remove_all(community_ / "demo");
  fs::rename(moved / "demo", simulator_.home / "demo");
  simulator_.write("other/a", "");
  fs::create_directory(moved / "other");
  EXPECT_EQ(listed(), "");
  EXPECT_EQ(recorded(), 0u);
}

TEST_F(InstalledAddons, AreListedOnceAfterTheirCommunityFolderHasMoved) {
  const auto disk = simulator_.home / "disk", other_disk = simulator_.home / "other disk";
  const auto folders = [] {
    std::vector<std::string> recorded;
    const auto registry = read_native_registry().value();
    for (const auto& entry : registry.document.entries) recorded.push_back(entry.target_path);
    return recorded;
  };
  simulator_.install("demo", {"a"});
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  fs::create_directory(disk);
  fs::rename(community_, disk / "Community");
  fs::create_directory_symlink(disk / "Community", community_);
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  EXPECT_EQ(folders(), std::vector{(disk / "Community").string()});

  // Damaged, and at last recorded in both places.
  simulator_.write("worn/talvena-install.json", "{");
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(replace_registry_records(community_, {{.installation_id = derive_installation_id("worn", "", ""),
                                                       .version = "1.0",
                                                       .package_name = "worn",
                                                       .target_path = community_.string(),
                                                       .simulator_id = "msfs-2024"}}));
    EXPECT_EQ(listed(), "demo 1.0 unknown, worn 1.0 repair, ");
    EXPECT_EQ(get_installed_addons()->back().target_token,
              compute_community_target_token("msfs-2024", (disk / "Community").string()));
  }
  fs::remove_all(community_ / "worn");
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");

  fs::remove(community_);
  fs::copy(disk, other_disk, fs::copy_options::recursive);
  put_file(simulator_.home / "roaming/Microsoft Flight Simulator 2024/UserCfg.opt",
           fmt::format("InstalledPackagesPath \"{}\"", other_disk.string()));
  EXPECT_EQ(listed(), "demo 1.0 unknown, ");
  EXPECT_EQ(get_installed_addons()->front().target_path, other_disk / "Community");
  EXPECT_EQ(folders().size(), 2u) << "the old folder may be used again";
  fs::remove_all(other_disk);
  EXPECT_EQ(get_installed_addons()->front().target_path, disk / "Community");
}

TEST_F(InstalledAddons, KeepTheirRecordsWhileAnotherHubIsAtWorkInTheirFolder) {
  simulator_.install("demo", {"a"});
  simulator_.install("other", {"a"});
  EXPECT_EQ(listed(), "demo 1.0 unknown, other 1.0 unknown, ");
  const auto before = written();
  {
    const auto other = hold_as_another_hub(community_);
    fs::rename(community_ / "demo", community_ / ".talvena-backup-demo-1");
    EXPECT_EQ(listed(), "other 1.0 unknown, ");
    EXPECT_EQ(written(), before);
  }
  EXPECT_EQ(listed(), "other 1.0 unknown, ");
  EXPECT_NE(written(), before);
}

TEST_F(InstalledAddons, NeedRepairWhenTheirFolderCannotBeTrusted) {
  simulator_.write("other/a", "");
  const auto manifest = [&](std::string_view text) { simulator_.write("demo/talvena-install.json", text); };
  const std::initializer_list<std::pair<std::string_view, std::function<void()>>> damages{
      {"broken manifest", [&] { manifest("{"); }},
      {"repeated brackets", [&] { manifest(std::string(200'000, '[')); }},
      {"another package", [&] { manifest(R"({"id":"a","version":"1","packageName":"Demo","managedFiles":[]})"); }},
      {"too large", [&] { fs::resize_file(community_ / "demo/talvena-install.json", limits::install_manifest + 1); }},
      {"link to the manifest",
       [&] {
         fs::rename(community_ / "demo/talvena-install.json", simulator_.home / "elsewhere");
         fs::create_symlink(simulator_.home / "elsewhere", community_ / "demo/talvena-install.json");
       }},
      {"link to the folder",
       [&] {
         fs::rename(community_ / "demo", simulator_.home / "folder");
         fs::create_directory_symlink(simulator_.home / "folder", community_ / "demo");
       }},
      {"broken manifest, like that of a folder with another spelling", [&] {
         manifest("{");
         simulator_.write("Demo/talvena-install.json", "{");
       }}};
  for (const auto& [name, damage] : damages) {
    fs::remove_all(community_ / "demo");
    EXPECT_EQ(listed(), "");
    simulator_.install("demo", {"a"});
    EXPECT_EQ(listed(), "demo 1.0 unknown, ") << name;
    damage();
    EXPECT_EQ(listed(), "demo 1.0 repair, ") << name;
    fs::remove_all(community_ / "demo");
    simulator_.install("demo", {"a"});
    EXPECT_EQ(listed(), "demo 1.0 repair, ") << "only an operation clears it";
  }
}

TEST_F(InstalledAddons, KeepTheirStateWhileTheyCannotBeLookedAt) {
  for (const auto* const name : {"a", "b"}) put_member(name, "1", R"(["a","b"])");
  const auto before = listed();
  EXPECT_EQ(before, "a 1 unknown, b 1 unknown, ");
  as_ordinary_user([&] {
    for (const auto* const path : {"b/talvena-install.json", "b"}) {
      fs::permissions(community_ / path, fs::perms::none);
      EXPECT_EQ(listed(), before) << path;
    }
  });
}

TEST_F(InstalledAddons, AreIncompleteWithoutTheirWholeBundle) {
  simulator_.write("other/a", "");
  const auto bundle = [](std::string_view names) { return fmt::format(R"("bundlePackageNames":{})", names); };
  simulator_.install("a", {}, bundle(R"(["A","B"])"));
  EXPECT_EQ(listed(), "a 1.0 incomplete, ");
  fs::remove_all(community_ / "a");
  EXPECT_EQ(listed(), "");
  put_member("a", "1", R"(["a","B"])");
  put_member("b", "1", R"(["A","b"])");
  EXPECT_EQ(listed(), "a 1 unknown, b 1 unknown, ");
  put_member("b", "2", R"(["A","b"])");
  EXPECT_EQ(listed(), "a 1 incomplete, b 2 incomplete, ");
  for (const std::string list : {"[]", "{}", R"(["b"])", R"(["c","C"])", R"(["c",5])", R"(["c","../d"])"}) {
    fs::remove_all(community_ / "c");
    listed();
    put_member("c", "1", list);
    EXPECT_EQ(listed(), "a 1 incomplete, b 2 incomplete, c 1 incomplete, ") << list;
  }
}

TEST_F(InstalledAddons, KeepTheSimulatorThatTheyWereInstalledFor) {
  simulator_.install("demo", {});
  auto entries = *get_installed_addons();
  auto other = detect_community_targets()->front();
  other.simulator_id = "msfs-2020";
  other.label = "other";
  other.target_token = "other token";
  const std::vector both{other, detect_community_targets()->front()};
  const auto reconcile = [&](std::vector<NativeRegistryEntry>& recorded) {
    auto folders = look_at_package_folders(recorded, both);
    return reconcile_installed_addons(recorded, folders, both);
  };
  EXPECT_FALSE(reconcile(entries));
  EXPECT_EQ(entries.front().simulator_id, "msfs-2024");

  auto twice = entries;
  twice.push_back(twice.front());
  twice.back().package_name = "DEMO";
  EXPECT_TRUE(reconcile(twice));
  EXPECT_EQ(twice, entries);
}

}  // namespace
}  // namespace hub
