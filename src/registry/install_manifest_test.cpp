#include "registry/install_manifest.hpp"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

TEST(InstallManifest, NamesTheFilesThatAreTheHubs) {
  const TemporaryFolder folder;
  const auto reading = [&](std::string_view manifest) -> std::string {
    put_file(folder / install_manifest_name, manifest);
    const auto files = read_managed_file_manifest(folder.path(), "Demo");
    return files ? fmt::format("{}", fmt::join(*files, ", ")) : files.error().message;
  };
  const std::string missing = "Safe update or uninstall requires a managedFiles inventory.";
  for (const auto& [manifest, answer] : std::initializer_list<std::pair<std::string_view, std::string>>{
           {R"({"managedFiles":["Demo/a/B.dds","Demo/talvena-install.json","Demo/A/b.dds"]})",
            "a/B.dds, talvena-install.json"},
           {"{}", missing},
           {R"({"managedFiles":null})", missing},
           {R"(["managedFiles"])", missing},
           {R"({"managedFiles":[]})", "Managed-file inventory does not include its install manifest."},
           {R"({"managedFiles":["Demo/TALVENA-INSTALL.JSON"]})",
            "Managed-file inventory does not include its install manifest."},
           {R"({"managedFiles":["Demo/a",5]})", "Managed-file inventory contains a non-string path."},
           {R"({"managedFiles":["demo/a"]})", "Managed-file path belongs to another package: demo/a."},
           {R"({"managedFiles":["Demo/"]})", "Unsafe managed-file path: Demo/."},
           {R"({"managedFiles":["Demo/../a"]})", "Unsafe managed-file path: Demo/../a."},
           {"\"\xFF\"", "Unable to read managed-file manifest: stream did not contain valid UTF-8"},
           {"{", "Unable to parse managed-file manifest: incomplete JSON at line 1 column 2"}})
    EXPECT_EQ(reading(manifest), answer) << manifest;
  fs::remove(folder / install_manifest_name);
  EXPECT_EQ(read_managed_file_manifest(folder.path(), "Demo").error().message,
            "Unable to read managed-file manifest: No such file or directory (os error 2)");
}

Result<NativeRegistryEntry> entry_of(std::string_view manifest) {
  return registry_entry_from_install_manifest({"/sim/Community", "Community", "token", "msfs-2024"}, "Demo",
                                              *parse_json(manifest));
}

TEST(InstallManifest, BecomesARegistryEntry) {
  const std::string digest(64, 'A'), sha256(64, 'a');
  const auto full = entry_of(R"({"id":"addon","version":"1.0","packageName":"Demo","installedAt":"2026","checksum":"c",
    "managedFiles":["Demo/a","x"],"managedFileInventory":[{"path":"Demo/a","sha256":"sha256-)" +
                             digest + R"(","sizeBytes":7}],"installationId":" id ","publicationId":"p","cacheHit":true,
    "cachePath":"/cache","addonVersionId":"v","catalogId":"c","catalogSequence":7,"formatVersion":"tvpkg-1"})");
  ASSERT_TRUE(full) << full.error().message;
  NativeRegistryEntry expected{.installation_id = " id ",
                               .addon_id = "addon",
                               .version = "1.0",
                               .installed_at = "2026",
                               .checked_at = full->checked_at,
                               .target_name = "Community",
                               .mode = "native-linux",
                               .package_name = "Demo",
                               .source_checksum = "c",
                               .managed_files = {"Demo/a", "x"},
                               .cache_path = "/cache",
                               .cache_hit = true,
                               .managed_file_inventory = {{"Demo/a", sha256, 7}},
                               .target_path = "/sim/Community",
                               .target_token = "token",
                               .simulator_id = "msfs-2024",
                               .creator_addon_id = "addon",
                               .creator_addon_version_id = "v",
                               .creator_publication_id = "p",
                               .catalog_id = "c",
                               .catalog_sequence = 7,
                               .package_profile = "tvpkg-1"};
  EXPECT_EQ(*full, expected);

  const auto poor = entry_of(R"({"id":"addon","version":"1.0","packageName":"Demo","installedAt":5,"adoptedAt":"2026",
    "managedFiles":[],"managedFileInventory":{},"installationId":" ","creatorPublicationId":5,"publicationId":"p",
    "cacheHit":"true","catalogSequence":"7"})");
  ASSERT_TRUE(poor) << poor.error().message;
  expected = {.installation_id = derive_installation_id("addon", "/sim/Community", "Demo"),
              .addon_id = "addon",
              .version = "1.0",
              .installed_at = "unknown",
              .checked_at = poor->checked_at,
              .target_name = "Community",
              .mode = "native-linux",
              .package_name = "Demo",
              .source_checksum = "unknown",
              .target_path = "/sim/Community",
              .target_token = "token",
              .simulator_id = "msfs-2024"};
  EXPECT_EQ(*poor, expected);
}

TEST(InstallManifest, IsRefusedWhenItCannotBeTrusted) {
  const auto with = [](std::string_view members) {
    return fmt::format(R"({{"id":"a","version":"1","packageName":"Demo",{}}})", members);
  };
  const auto with_file = [&](std::string_view path, std::string_view rest) {
    return with(fmt::format(R"("managedFiles":[],"managedFileInventory":[{{"path":"Demo/B"{0}}},{{"path":"{1}"{0}}}])",
                            rest, path));
  };
  const std::string sound = R"(,"sizeBytes":1,"sha256":")" + std::string(64, 'a') + "\"";
  for (const auto& [manifest, failure] : std::initializer_list<std::pair<std::string, std::string_view>>{
           {"[]", "Talvena install manifest root must be an object."},
           {R"({"id":" a"})", "Talvena install manifest.id must be a non-empty trimmed string."},
           {R"({"id":"a","version":1})", "Talvena install manifest.version must be a non-empty trimmed string."},
           {R"({"id":"a","version":"1","packageName":"demo"})",
            "Talvena install manifest package name does not match folder."},
           {with(R"("managedFiles":null)"), "Talvena install manifest managedFiles must be an array."},
           {with(R"("managedFiles":[5])"), "Talvena install manifest managedFiles entry must be a string."},
           {with(R"("managedFiles":["/a"])"), "Talvena install manifest contains an unsafe managed file."},
           {with(R"("managedFiles":[],"managedFileInventory":[5])"),
            "Talvena install manifest inventory entry must be an object."},
           {with_file("Demo/../a", sound), "Talvena install manifest inventory contains an unsafe path."},
           {with_file("demo/a", sound), "Talvena install manifest inventory path is outside the package."},
           {with_file("Demo/b", sound), "Talvena install manifest inventory contains duplicate paths."},
           {with_file("Demo/a", R"(,"sha256":"abc")"), "Invalid SHA-256 value."},
           {with_file("Demo/a", sound + R"(,"sizeBytes":1.5)"),
            "Talvena install manifest inventory sizeBytes must be an integer."}})
    EXPECT_EQ(entry_of(manifest).error().message, failure) << manifest;
}

}  // namespace
}  // namespace hub
