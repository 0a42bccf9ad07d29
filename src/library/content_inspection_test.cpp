#include "library/content_inspection.hpp"

#include <gtest/gtest.h>

#include "support/installed_examples.hpp"

namespace hub {
namespace {

class ContentInspection : public testing::Test {
 protected:
  /// An official package below the folder that holds the Community folder.
  void put_official(const fs::path& folder, std::string_view manifest = R"("package_version":"1","creator":"A")",
                    std::string_view layout = R"({"path":"data\\a.bin","size":3})") const {
    const auto package = fs::path("..") / folder;
    simulator_.write(package / "manifest.json", fmt::format(R"({{"content_type":"CORE",{}}})", manifest));
    simulator_.write(package / "layout.json", fmt::format(R"({{"content":[{}]}})", layout));
    simulator_.write(package / "data/a.bin", "abc");
  }
  PrerequisiteCheckItem inspect_one(const SignedDependency& dependency,
                                    std::string_view target = "msfs-2024-community") const {
    return inspect_required_simulator_content(simulator_.community, target, {dependency}).front();
  }
  std::string official(std::string_view id, std::string_view target = "msfs-2024-community") const {
    const auto item = inspect_one({std::string(id), "label", "sim-content", true}, target);
    return fmt::format("{}: {}", enum_texts<OfficialContentStatus>[static_cast<std::size_t>(item.status)],
                       item.detail.value_or("").substr(0, 60));
  }

  InventedSimulator simulator_;
};

TEST_F(ContentInspection, FindsTheSimulatorsOwnPackages) {
  EXPECT_EQ(official("asobo-a"), "unverifiable: Official package asobo-a could not be verified in this MSFS ");
  EXPECT_EQ(official("asobo-a", "msfs-2020-community"),
            "missing: Official package asobo-a is not installed in the selected si");
  put_official("Official2024/OneStore/Asobo-A");
  EXPECT_EQ(official("asobo-a"), "present: ");
  EXPECT_EQ(official("asobo-a", "msfs-2024-community2024"),
            "unverifiable: Official prerequisites require a selected MSFS Community dir");
  EXPECT_EQ(official("asobo-a", "fs"), "unverifiable: Official content cannot be verified for this simulator targe");
  EXPECT_EQ(official("../a"), "unverifiable: An exact, safe official package identifier is required.");
  put_official("OFFICIAL2020/steam/asobo-a");
  EXPECT_EQ(official("asobo-a"), "unverifiable: Official package asobo-a has multiple installations in the s");
}

TEST_F(ContentInspection, ComparesThemWithTheirLayout) {
  const std::string good = R"("package_version":"1","creator":"A")", file = R"({"path":"data/a.bin","size":3})";
  struct Case {
    std::string manifest, layout, answer;
  };
  for (const auto& [manifest, layout, answer] : {
           Case{good + R"(,"package_name":"ASOBO-a")", file, "present: "},
           Case{R"("package_version":" ","creator":"A")", file,
                "incomplete: Official package asobo-a has an incomplete manifest."},
           Case{good + R"(,"package_name":"b")", file,
                "unverifiable: Official package asobo-a has a conflicting manifest identity"},
           Case{good, R"({"path":"DATA/A.bin","size":3})", "present: "},
           Case{good, "", "incomplete: Official package layout is empty, invalid or exceeds the nat"},
           Case{good, R"({"path":"data/a.bin","size":4})",
                "incomplete: Official package asobo-a is incomplete or changed: data/a.bi"},
           Case{good, R"({"path":"data/b.bin","size":3})", "incomplete: Required local content is missing: /"},
           Case{good, file + "," + R"({"path":"DATA/a.bin","size":3})",
                "unverifiable: Official package layout has ambiguous duplicate paths."},
           Case{good, R"({"path":"data/../data/a.bin","size":3})",
                "unverifiable: Official layout contains an unsafe relative path."},
           Case{good, R"({"path":"C:/a.bin","size":3})",
                "unverifiable: Official layout contains an unsafe relative path."},
           Case{good, R"({"path":"data/a.bin","size":3.0})", "unverifiable: Official layout entry has no valid size."},
       }) {
    put_official("Official2024/asobo-a", manifest, layout);
    EXPECT_TRUE(official("asobo-a").starts_with(answer)) << official("asobo-a") << " for " << manifest << layout;
  }
  put_official("Official2024/asobo-a");
  const auto package = simulator_.community.parent_path() / "Official2024/asobo-a";
  fs::rename(package / "data", package / "elsewhere");
  fs::create_directory_symlink("elsewhere", package / "data");
  EXPECT_EQ(official("asobo-a"), "unverifiable: Official content directory must not be a link or reparse poi");
}

TEST_F(ContentInspection, FindsOtherAddOnsByTheirMarkers) {
  simulator_.install("demo", {}, R"("name":")" + std::string(2 << 20, 'x') + '"');  // as large as one of many files
  const SignedDependency found{.id = "a", .kind = "addon", .addon_id = "addon-demo"},
      absent{.id = "b", .kind = "addon", .addon_id = "ADDON-demo"}, nameless{.id = "c", .kind = "addon"},
      other{.id = "d", .label = "D", .kind = "system"};
  EXPECT_EQ(write_record(inspect_one(found)), R"({"id":"a","label":"","kind":"addon","required":false,)"
                                              R"("status":"present","message":"Add-on repéré dans ce simulateur."})");
  EXPECT_EQ(inspect_one(absent).status, OfficialContentStatus::missing);
  EXPECT_EQ(inspect_one(nameless).status, OfficialContentStatus::unverifiable);
  EXPECT_EQ(inspect_one(other).detail, "This external prerequisite has no supported local detector.");
  fs::create_directory_symlink("/", simulator_.community / "link");
  EXPECT_EQ(inspect_one(found).status, OfficialContentStatus::present);
  EXPECT_EQ(inspect_one(absent).status, OfficialContentStatus::unverifiable);
}

TEST_F(ContentInspection, EndsWithinItsBudget) {
  std::string layout;
  for (int i = 0; i < 60'000; ++i) layout += fmt::format(R"({}{{"path":"f/{}","size":0}})", i ? "," : "", i);
  put_official("Official2024/asobo-a", R"("package_version":"1","creator":"A")", layout);
  fs::create_directory(simulator_.community.parent_path() / "Official2024/asobo-a/f");
  for (int i = 0; i < 50'000; ++i) simulator_.write(fmt::format("../Official2024/asobo-a/f/{}", i), "");
  const std::vector<SignedDependency> dependencies(66, {.id = "asobo-a", .kind = "sim-content"});
  const auto items = inspect_required_simulator_content(simulator_.community, "msfs-2024-community", dependencies);
  EXPECT_EQ(items[0].detail, "Prerequisite inspection reached its bounded read limit.");
  EXPECT_EQ(items[64].detail, "Too many prerequisites for one local inspection.");
  EXPECT_TRUE(inspect_required_simulator_content(simulator_.community, "", {}).empty());
}

}  // namespace
}  // namespace hub
