#include "packages/simulator_layout.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

struct Layout {
  std::string entries;
  std::string strict, lenient;  // the refusals
};

TEST(SimulatorLayout, ListsWhatWasUnpacked) {
  const TemporaryFolder folder;
  const ManagedFileInventory inventory = {
      {"Package/Texture/A.dds", "", 5}, {"Package/layout.json", "", 1}, {"Package/Manifest.JSON", "", 1}};
  const auto check = [&](const std::optional<std::string>& version) {
    const auto done = validate_msfs_package_layout(folder.path(), version, inventory);
    return done ? "" : done.error().message;
  };
  constexpr auto manifest = R"({{"package_version": "{}", "title": "T", "creator": "C", "content_type": "SCENERY",
                                "minimum_game_version": "1.0.0"{}}})";
  put_file(folder / "Manifest.JSON", fmt::format(manifest, "1.0", ""));

  const std::string absent = "MSFS layout.json inventories a file absent from the package: texture/a.dds.",
                    unlisted = "MSFS layout.json does not inventory package file: Texture/A.dds.",
                    own = "MSFS layout.json must not inventory manifest.json or layout.json.",
                    twice = "MSFS layout.json contains duplicate or case/Unicode-colliding path: texture/a.dds.",
                    size = "MSFS layout.json size mismatch for Texture/A.dds: declared 4, actual 5.",
                    unsafe = R"(MSFS layout.json contains unsafe path: ..\A.dds.)";
  const Layout layouts[] = {
      {R"({"path": "Texture\\A.dds", "size": 5})", "", ""},
      {R"({"path": "texture/a.dds", "size": 5})", absent, ""},
      {R"({"path": "Texture/A.dds", "size": 4})", size, size},
      {R"({"path": "..\\A.dds", "size": 5})", unsafe, unsafe},
      {R"({"path": "MANIFEST.json", "size": 1})", own, own},
      {R"({"path": "Texture/A.dds", "size": 5}, {"path": "texture/a.dds", "size": 5})", twice, twice},
      {"", unlisted, ""}};
  for (const auto& [entries, strict, lenient] : layouts) {
    put_file(folder / "layout.json", fmt::format(R"({{"content": [{}]}})", entries));
    EXPECT_EQ(check("1.0"), strict) << entries;
    EXPECT_EQ(check({}), lenient) << entries;
  }

  put_file(folder / "layout.json", R"({"content": [{"path": "Texture/A.dds", "size": 5}]})");
  EXPECT_EQ(check("1.1"), "MSFS manifest.json package_version does not match the signed publication version.");
  put_file(folder / "Manifest.JSON", fmt::format(manifest, " 1.0", ""));
  EXPECT_EQ(check({}), "MSFS manifest.json.package_version must be a non-empty trimmed string.");
  put_file(folder / "Manifest.JSON", fmt::format(manifest, "1.0", R"(, "manifest_version": -1)"));
  EXPECT_EQ(check({}), "MSFS manifest.json manifest_version must be an integer.");
}

}  // namespace
}  // namespace hub
