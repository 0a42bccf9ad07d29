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

TEST_F(RegistryUpdates, RecordAnInstallationInPlaceOfTheFormerOne) {
  ASSERT_TRUE(upsert_native_registry_entry(installation("1", "Ähre"), folder_ / "way"));
  ASSERT_TRUE(upsert_native_registry_entry(installation("2", "demo"), folder_ / "gone"));
  ASSERT_TRUE(upsert_native_registry_entry(installation("3", "demo"), community_));
  EXPECT_EQ(records(), "3 demo@Community, 1 Ähre@Community, 2 demo@gone, ");
  ASSERT_TRUE(upsert_native_registry_entry(installation("4", "DEMO"), community_));
  ASSERT_TRUE(upsert_native_registry_entry(installation("2", "other"), community_));
  EXPECT_EQ(records(), "4 DEMO@Community, 2 other@Community, 1 Ähre@Community, ");
  ASSERT_TRUE(upsert_native_registry_entry(installation("5", "äHRE"), community_));
  EXPECT_EQ(records(), "4 DEMO@Community, 2 other@Community, 1 Ähre@Community, 5 äHRE@Community, ");

  ASSERT_TRUE(upsert_bundle_registry_records({installation("6", "ÄHRE"), installation("2", "new")}, community_));
  EXPECT_EQ(records(), "4 DEMO@Community, 2 new@Community, 6 ÄHRE@Community, ");
  EXPECT_EQ(upsert_bundle_registry_records({}, community_).error().message,
            "Bundle registry update has no installation records.");
}

TEST_F(RegistryUpdates, RemoveOnlyFromTheNamedFolder) {
  ASSERT_TRUE(upsert_bundle_registry_records({installation("1", "a"), installation("2", "b"), installation("3", "Ö")},
                                             community_));
  ASSERT_TRUE(upsert_native_registry_entry(installation("4", "a"), folder_ / "gone"));
  const auto before = inspect(folder_ / "Registry" / "installed.json")->modified;
  ASSERT_TRUE(remove_native_registry_entry("a", folder_ / "way"));
  ASSERT_TRUE(remove_native_registry_entries_for_packages({}, community_));
  EXPECT_EQ(remove_native_registry_entries_for_packages({"a", ".."}, community_).error().message,
            "Invalid package name.");
  EXPECT_EQ(inspect(folder_ / "Registry" / "installed.json")->modified, before);
  ASSERT_TRUE(remove_native_registry_entry("A", community_));
  ASSERT_TRUE(remove_native_registry_entries_for_packages({"ö"}, community_));
  EXPECT_EQ(records(), "2 b@Community, 4 a@gone, ");
}

TEST_F(RegistryUpdates, ReturnTheRecordsBeforeAnOperation) {
  ASSERT_TRUE(upsert_bundle_registry_records(
      {installation("1", "b", "Addon"), installation("2", "A"), installation("3", "c", "other")}, community_));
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

  ASSERT_TRUE(upsert_bundle_registry_records({installation("4", "d"), installation("5", "D")}, community_));
  EXPECT_EQ(capture_bundle_registry_baseline({"d"}, community_).error().message,
            "Native install registry contains duplicate entries for this bundle.");
  EXPECT_EQ(find_registry_entries_for_addon_target("addon", community_).error().message,
            "Native install registry contains duplicate entries for this add-on target.");
}

TEST_F(RegistryUpdates, LoseNothingWhenManyThreadsRecord) {
  ASSERT_TRUE(on_all_cores(20, [&](std::size_t i) {
    return upsert_native_registry_entry(installation(std::to_string(i), "package" + std::to_string(i)), community_);
  }));
  EXPECT_EQ(read_native_registry()->document.entries.size(), 20u);
}

TEST(PackageNames, AdjacentDuplicatesAreDropped) {
  std::vector<std::string> names{"a", "A", "b", "a"};
  dedupe_sorted_package_names(names);
  EXPECT_EQ(names, (std::vector<std::string>{"a", "b", "a"}));
}

}  // namespace
}  // namespace hub
