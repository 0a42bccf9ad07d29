#include "registry/registry_updates.hpp"

#include <gtest/gtest.h>

#include "platform/jobs.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

class RegistryUpdates : public testing::Test {
 protected:
  RegistryUpdates() {
    fs::create_directories(community_);
    fs::create_directory_symlink(community_, folder_ / "way");
  }

  static NativeRegistryEntry installation(std::string id, std::string package, std::string addon = "addon") {
    NativeRegistryEntry entry;
    entry.installation_id = format_id(id);
    entry.package_name = std::move(package);
    entry.addon_id = std::move(addon);
    return entry;
  }
  static std::string format_id(const std::string& id) { return std::string(32 - id.size(), '0') + id; }

  /// "id package@folder" of each record, in the file's order.
  static std::string records() {
    std::string text;
    const auto registry = read_native_registry();
    for (const auto& entry : registry->document.entries)
      text += entry.installation_id.substr(31) + " " + entry.package_name + "@" +
              fs::path(entry.target_path).filename().string() + ", ";
    return text;
  }

  TemporaryFolder folder_;
  fs::path community_ = folder_ / "Community";
  ScopedVariable variable_{"TALVENA_HUB_REGISTRY_DIR", (folder_ / "Registry").c_str()};
};

TEST_F(RegistryUpdates, ReplaceWhatTheRecordsSupersede) {
  const auto elsewhere = folder_ / "elsewhere";
  const auto replace = [&](const fs::path& community, std::vector<NativeRegistryEntry> added,
                           const std::vector<std::string>& rekept = {}) {
    EXPECT_TRUE(replace_registry_records(community, std::move(added), rekept));
    return records();
  };
  ASSERT_EQ(replace(elsewhere, {installation("1", "demo"), installation("2", "kept")}),
            "1 demo@elsewhere, 2 kept@elsewhere, ");
  ASSERT_EQ(replace(community_, {installation("3", "demo"), installation("4", "Ähre"), installation("5", "old")}),
            "3 demo@Community, 5 old@Community, 4 Ähre@Community, 1 demo@elsewhere, 2 kept@elsewhere, ");
  EXPECT_EQ(replace(community_, {installation("6", "DEMO"), installation("2", "kept"), installation("7", "äHRE")},
                    {"OLD", "absent"}),
            "6 DEMO@Community, 2 kept@Community, 7 äHRE@Community, 1 demo@elsewhere, 2 kept@elsewhere, ");
  EXPECT_EQ(replace(community_, {}, {"demo", "ÄHRE"}), "2 kept@Community, 1 demo@elsewhere, 2 kept@elsewhere, ");

  const auto before = inspect(folder_ / "Registry" / "installed.json")->modified;
  replace(community_, {installation("2", "kept")}, {"absent"});
  EXPECT_EQ(inspect(folder_ / "Registry" / "installed.json")->modified, before);
}

TEST_F(RegistryUpdates, ReturnTheRecordsBeforeAnOperation) {
  ASSERT_TRUE(replace_registry_records(
      community_, {installation("1", "b", "Addon"), installation("2", "A"), installation("3", "c", "other")}));
  const auto baseline = capture_bundle_registry_baseline({"B", "a", "absent"}, community_);
  ASSERT_TRUE(baseline);
  ASSERT_EQ(baseline->size(), 2u);
  EXPECT_EQ(baseline->front().package_name, "A");
  EXPECT_EQ(find_registry_entries_for_addon_target("ADDON", community_)->size(), 2u);
  EXPECT_TRUE(capture_bundle_registry_baseline({"a"}, folder_ / "way")->empty());
  for (const auto& [names, failure] : std::initializer_list<std::pair<std::vector<std::string>, std::string_view>>{
           {{}, "Bundle registry operation has no package names."},
           {{"a", "A"}, "Bundle registry operation contains duplicate package names."},
           {{"a/b"}, "Invalid package name."}})
    EXPECT_EQ(capture_bundle_registry_baseline(names, community_).error().message, failure);

  ASSERT_TRUE(replace_registry_records(community_, {installation("4", "d"), installation("5", "D")}));
  EXPECT_EQ(capture_bundle_registry_baseline({"d"}, community_).error().message,
            "Native install registry contains duplicate entries for this bundle.");
  EXPECT_EQ(find_registry_entries_for_addon_target("addon", community_).error().message,
            "Native install registry contains duplicate entries for this add-on target.");
}

TEST_F(RegistryUpdates, LoseNothingWhenManyThreadsRecord) {
  ASSERT_TRUE(on_all_cores(20, [&](std::size_t i) {
    return replace_registry_records(community_, {installation(std::to_string(i), "package" + std::to_string(i))});
  }));
  EXPECT_EQ(read_native_registry()->document.entries.size(), 20u);
}

}  // namespace
}  // namespace hub
