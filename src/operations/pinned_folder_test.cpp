#include "operations/pinned_folder.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

TEST(PinnedFolder, ASwappedInFolderIsNeverTouched) {
  const TemporaryFolder data;
  const auto cache = open_locked_cache_directory(data / "Hub/Cache").value();
  put_file(cache / "old");
  fs::rename(data / "Hub", data / "moved away");
  fs::create_directories(data / "Hub/Cache");
  put_file(data / "Hub/Cache/old");
  EXPECT_TRUE(remove_disposable_cache_file(cache, "old").value());
  EXPECT_TRUE(is_present(data / "Hub/Cache/old"));
  EXPECT_FALSE(is_present(data / "moved away/Cache/old"));
}

TEST(PinnedFolder, PathsThatAreRefused) {
  const TemporaryFolder data;
  fs::create_directories(data / "real");
  fs::create_directory_symlink(data / "real", data / "link");
  put_file(data / "file");
  const std::string not_real = "Hub update cache must be a real directory, not a link or reparse point.";
  const struct {
    fs::path path;
    std::string refusal;
  } cases[] = {
      {"", "Hub update cache must be absolute."},
      {"relative", "Hub update cache must be absolute."},
      {data / "real/../real", "Invalid update cache component."},
      {data / "link/below", not_real},
      {data / "file", not_real},
  };
  for (const auto& [path, refusal] : cases)
    EXPECT_EQ(open_locked_cache_directory(path).error().message, refusal) << path;
  EXPECT_TRUE(fs::is_empty(data / "real"));
}

TEST(PinnedFolder, OnlyAnUnusedPlainFileGoes) {
  const TemporaryFolder data;
  const auto cache = open_locked_cache_directory(data.path()).value();
  put_file(data / "used");
  {
    const auto reader = FileReader::open(data / "used");
    EXPECT_FALSE(remove_disposable_cache_file(cache, "used").value());
  }
  EXPECT_TRUE(refresh_verified_cache_file(cache, "used"));
  EXPECT_TRUE(remove_disposable_cache_file(cache, "used").value());
  EXPECT_FALSE(remove_disposable_cache_file(cache, "used").value());

  put_file(data / "kept");
  fs::create_symlink(data / "kept", data / "link");
  EXPECT_EQ(remove_disposable_cache_file(cache, "link").error().message, "Hub installer must be a regular file.");
  fs::create_hard_link(data / "kept", data / "twin");
  EXPECT_EQ(refresh_verified_cache_file(cache, "twin").error().message, "Linked Hub installers are refused.");
  EXPECT_EQ(remove_disposable_cache_file(cache, "../kept").error().message,
            "Disposable cache file must be a direct child of its locked directory.");
  EXPECT_TRUE(is_present(data / "kept"));
}

}  // namespace
}  // namespace hub
