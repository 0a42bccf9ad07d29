// The cache commands as the page calls them, and the maintenance.

#include <gmock/gmock.h>

#include "base/record.hpp"
#include "downloads/commands.hpp"
#include "downloads/maintenance.hpp"
#include "operations/activity_gate.hpp"
#include "packages/extraction.hpp"
#include "platform/user_folders.hpp"
#include "support/hub_call.hpp"
#include "support/install_examples.hpp"
#include "support/ordinary_user.hpp"

namespace hub {
namespace {

using testing::HasSubstr;

class Caches : public testing::Test {
 protected:
  const TemporaryFolder folder;
  const ScopedVariable variable{"LOCALAPPDATA", folder.path().c_str()};
  const fs::path packages = resolve_package_cache_folder().value(),
                 installers = resolve_installer_cache_folder().value(), updates = signed_update_cache_root().value(),
                 archive = packages / "a" / (std::string(64, '1') + ".zip");
};

TEST_F(Caches, AFirstRunReportsNothingAndCreatesNothing) {
  run_cache_maintenance();
  HubCall hub({"--no-start"});
  EXPECT_EQ(hub.call("clear_download_cache"),
            fmt::format(R"({{"ok":{{"path":"{}","exists":false,"packageCount":0,"totalBytes":0,"maxBytes":10737418240,)"
                        R"("overLimit":false,"message":"Download cache has not been created yet."}}}})",
                        packages.string()));
  EXPECT_EQ(hub.call("clear_hub_installer_cache"),
            fmt::format(R"({{"ok":{{"path":"{}","exists":false,"installerCount":0,"totalBytes":0,"partialCount":0,)"
                        R"("partialBytes":0,"maxInstallers":2,"maxBytes":536870912,"overLimit":false,)"
                        R"("message":"Installer cache has not been created yet."}}}})",
                        installers.string()));
  EXPECT_TRUE(everything_in(folder.path()).empty());
}

TEST_F(Caches, ThePackageCacheIsPrunedToTheRequestedSize) {
  put_file(archive, "12345");
  HubCall hub({"--no-start"});
  EXPECT_THAT(hub.call("prune_download_cache", R"({"request":{"maxBytes":5}})"),
              HasSubstr(R"("packageCount":1,"totalBytes":5,)"));
  EXPECT_THAT(hub.call("prune_download_cache", R"({"request":{"maxBytes":4}})"),
              HasSubstr("0 cached package archive(s)."));
}

TEST_F(Caches, AnArchiveMakesRoomForWhatAnInstallUnpacks) {
  as_ordinary_user([&] {
    constexpr std::size_t mib = 1 << 20;
    SmallDisk disk(folder.path(), disk_space_margin + 20 * mib);
    std::string content;
    for (int i = 0; content.size() < 3 * mib; ++i) content += sha256_lower_hex(std::to_string(i));
    const Files files{{"a.txt", content}};
    for (const auto& package : {single_package("1.0.0", files), bundle_package("1.0.0", {{"A", files}})}) {
      const CachedExample example(package);
      put_file(archive, std::string(2 * mib, 'x'));
      fs::create_directories(folder / "Community");
      disk.fill(/*left=*/disk_space_margin + 2 * mib);
      const auto installed = example.install(folder / "Community");
      EXPECT_TRUE(installed) << installed.error().message;
      EXPECT_FALSE(is_present(archive));
      disk.free();
    }
  });
}

TEST_F(Caches, ADownloadThatIsGivenUpLosesItsPartialFile) {
  const auto partial = fs::path(archive).replace_extension(".download"),
             other = packages / "a" / (std::string(64, '2') + ".download");
  for (const auto& file : {archive, partial, other}) put_file(file);
  HubCall hub({"--no-start"});
  hub.call("prune_download_cache", fmt::format(R"({{"request":{{"givenUp":"{}"}}}})", archive.stem().string()));
  EXPECT_TRUE(is_present(archive) && is_present(other));
  EXPECT_FALSE(is_present(partial));
}

TEST_F(Caches, BothInstallerCachesAreSummedAndCleared) {
  const auto release = updates / std::string(64, 'a');
  put_file(release / "Talvena-Hub-1.0.13-x64-setup.exe", "1");
  put_file(release / "a14e665b-9a07-5953-b008-58dc11fed8a7.download", "12");
  for (const auto* name : {"old/a.exe", "old/a.json", "old/b.download", "old/b.json", "kept/c.exe", "kept/notes.txt"})
    put_file(installers / name, "1234");
  put_file(folder / "outside/d.exe");
  fs::create_symlink(folder / "outside", installers / "linked");
  fs::create_symlink(folder / "outside/d.exe", installers / "kept/d.exe");

  HubCall hub({"--no-start"});
  EXPECT_THAT(
      hub.call("get_hub_installer_cache_status"),
      HasSubstr(updates.string() + R"(","exists":true,"installerCount":3,"totalBytes":15,"partialCount":2,)"
                                   R"("partialBytes":6,"maxInstallers":2,"maxBytes":536870912,"overLimit":true,)"));
  EXPECT_THAT(hub.call("clear_hub_installer_partial_downloads"),
              HasSubstr(R"("installerCount":3,"totalBytes":9,"partialCount":0,)"));
  EXPECT_THAT(hub.call("clear_hub_installer_cache"), HasSubstr(R"("installerCount":0,"totalBytes":0,)"));
  EXPECT_EQ(everything_in(installers),
            (std::map<std::string, std::string>{
                {"kept", "(folder)"}, {"kept/d.exe", "(other)"}, {"kept/notes.txt", "1234"}, {"linked", "(other)"}}));
  EXPECT_TRUE(is_file(folder / "outside/d.exe"));
}

TEST_F(Caches, NothingIsRemovedWhileAnUpdateStarts) {
  put_file(archive, "12345");
  put_file(installers / "old/a.download");
  const auto before = everything_in(folder.path());
  const auto update = HubUpdateActivity::begin().value();
  run_cache_maintenance();
  for (const auto& command : download_commands()) {
    const auto answer = command.read(command.name, parse_json(R"({"request":[0]})").value())->run({});
    EXPECT_EQ(answer.has_value(), command.name.starts_with("get_")) << command.name;
  }
  EXPECT_EQ(everything_in(folder.path()), before);
}

TEST_F(Caches, TheFirstMaintenanceRunsAtTheStartAndOutlastsAFailingStep) {
  put_file(packages, "a file in the place of the folder");
  put_file(installers / "old/a.exe");
  const HubCall hub;
  EXPECT_TRUE(eventually([&] { return !is_present(installers); }));
}

}  // namespace
}  // namespace hub
