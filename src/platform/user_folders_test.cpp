#include "platform/user_folders.hpp"

#include <gtest/gtest.h>
#include <unistd.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

TEST(UserFolders, EachFolderHasAnOverridingVariable) {
  const ScopedVariable local("LOCALAPPDATA", nullptr), roaming("APPDATA", "/roaming"), home("HOME", "/home/me");
  const ScopedVariable own("TALVENA_HUB_ACCOUNT_DIR", nullptr);
  EXPECT_EQ(resolve_hub_account_folder().value(), "/roaming/Talvena Hub/AccountProduction");
  EXPECT_EQ(signed_update_cache_root().error().message, "Local application data is unavailable.");
  const ScopedVariable first("LOCALAPPDATA", "/local");
  EXPECT_EQ(resolve_hub_account_folder().value(), "/local/Talvena Hub/AccountProduction");
  const ScopedVariable empty("TALVENA_HUB_ACCOUNT_DIR", "");
  EXPECT_EQ(resolve_hub_account_folder().value(), "");
}

TEST(UserFolders, FailsWithoutAnyVariable) {
  const ScopedVariable local("LOCALAPPDATA", nullptr), roaming("APPDATA", nullptr), home("HOME", nullptr);
  EXPECT_EQ(resolve_diagnostics_folder().error().message, "Unable to locate diagnostics folder.");
}

TEST(UserFolders, TheDefaultIsCreatedAndFreeOfLinks) {
  const TemporaryFolder folder;
  fs::create_directory(folder / "real");
  fs::create_directory_symlink(folder / "real", folder / "home");
  const ScopedVariable home("HOME", (folder / "home").c_str()), data("XDG_DATA_HOME", "relative/is/ignored");
  const ScopedVariable local("LOCALAPPDATA", nullptr), roaming("APPDATA", nullptr);
  set_default_data_folders();
  EXPECT_EQ(std::getenv("LOCALAPPDATA"), (folder / "real/.local/share").string());
  EXPECT_FALSE(std::getenv("APPDATA"));
  EXPECT_TRUE(fs::is_directory(folder / "real/.local/share"));
}

TEST(UserFolders, LinksOfTheUsersOwnAreFollowed) {
  const TemporaryFolder folder;
  fs::create_directories(folder / "large disk/hub");
  fs::create_directories(folder / "larger disk/packages");
  fs::create_directory_symlink("large disk/hub", folder / "Talvena Hub");
  fs::create_directory_symlink(folder / "larger disk/packages", folder / "large disk/hub/PackageCache");
  const ScopedVariable local("LOCALAPPDATA", folder.path().c_str()), own("TALVENA_HUB_CACHE_DIR", nullptr);
  EXPECT_EQ(resolve_installer_cache_folder().value(), folder / "large disk/hub/InstallerCache");
  EXPECT_EQ(signed_update_cache_root().value(), folder / "large disk/hub/SignedUpdateCacheProduction");
  EXPECT_EQ(resolve_package_cache_folder().value(), folder / "larger disk/packages");
  if (lchown((folder / "Talvena Hub").c_str(), 12345, 12345) == 0) {  // which only root may
    EXPECT_EQ(resolve_installer_cache_folder().value(), folder / "Talvena Hub/InstallerCache");
  }
}

}  // namespace
}  // namespace hub
