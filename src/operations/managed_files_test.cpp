#include "operations/managed_files.hpp"

#include <gmock/gmock.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

using testing::ElementsAre;

std::string outcome(const auto& result) { return result ? "" : result.error().message; }

std::vector<std::string> paths(const fs::path& folder) {
  const auto files = inventory_managed_package_folder(folder).value();
  std::vector<std::string> found;
  for (const auto& file : files) found.push_back(file.path);
  return found;
}

TEST(ManagedFiles, AnInventoryNamesFilesAloneInTheOrderOfBytes) {
  const TemporaryFolder data(memory_folder());
  for (const char* const name : {"b.txt", "A/c.txt", "a.txt", "A.txt"}) put_file(data / name);
  fs::create_directories(data / "empty/folders");
  EXPECT_THAT(paths(data.path()), ElementsAre("A.txt", "A/c.txt", "a.txt", "b.txt"));
  fs::create_directory_symlink("/", data / "empty/root");
  EXPECT_EQ(outcome(inventory_managed_package_folder(data.path())),
            "Symbolic links are not supported in managed package folders: empty/root.");
}

// Some systems store names in NFD, and Linux allows what Windows does not.
TEST(ManagedFiles, UserFilesKeepTheirNamesByteForByte) {
  const TemporaryFolder data(memory_folder());
  const std::string decomposed = "notes/e\u0301te\u0301.txt";
  put_file(data / "old" / decomposed, "mine");
  put_file(data / "old/what?/back\\slash:", "mine");
  put_file(data / "old/Textures/A.DDS", "old");
  put_file(data / "new/textures/a.dds", "new");
  ASSERT_EQ(
      outcome(preserve_unmanaged_user_files(data / "old", data / "new", std::vector<std::string>{"textures/a.dds"})),
      "");
  EXPECT_EQ(read_file(data / "new" / decomposed, 10).value(), "mine");
  EXPECT_THAT(paths(data / "new"), ElementsAre("notes/\u00e9t\u00e9.txt", "textures/a.dds", "what?/back\\slash:"));
}

TEST(ManagedFiles, UserFilesJoinTheFoldersOfTheNewVersionInAnyLetterCase) {
  const TemporaryFolder data(memory_folder());
  put_file(data / "old/Textures/Mine/B.dds");
  put_file(data / "new/textures/a.dds");
  ASSERT_EQ(outcome(preserve_unmanaged_user_files(data / "old", data / "new", {})), "");
  EXPECT_THAT(paths(data / "new"), ElementsAre("textures/Mine/B.dds", "textures/a.dds"));
}

TEST(ManagedFiles, AUserFileNeverMeetsANewOneOfItsName) {
  for (const char* const brought : {"notes/my.txt", "Notes/My.txt"}) {
    const TemporaryFolder data(memory_folder());
    put_file(data / "old/notes/my.txt", "mine");
    put_file(data / "new" / brought, "new");
    EXPECT_EQ(outcome(preserve_unmanaged_user_files(data / "old", data / "new", {})),
              "Update would overwrite unmanaged user file: notes/my.txt.");
    EXPECT_EQ(read_file(data / "new" / brought, 10).value(), "new");
  }
}

// As when somebody unpacks an archive of other spelling over the package.
TEST(ManagedFiles, AFileBesideAManagedOneOfOtherSpellingIsTheUsers) {
  for (const auto& [managed, mine] :
       {std::pair{"textures/a.dds", "TEXTURES/A.DDS"}, {"\u00e9t\u00e9.txt", "e\u0301te\u0301.txt"}}) {
    const TemporaryFolder data(memory_folder());
    put_file(data / "P" / managed, "managed");
    put_file(data / "P" / mine, "mine");
    const auto files = inventory_managed_folder_except(data / "P", std::vector<std::string>{managed}).value();
    ASSERT_EQ(files.size(), 1u);
    EXPECT_EQ(files[0].on_disk, mine);
  }
}

TEST(ManagedFiles, AHalfMovedPackageComesBack) {
  const TemporaryFolder data(memory_folder());
  put_file(data / "backup/a/1", "one");
  put_file(data / "backup/a/2", "two");
  put_file(data / "P/a/2", "two");
  EXPECT_EQ(outcome(restore_managed_files_from_backup(data / "backup", data / "P")), "");
  EXPECT_THAT(paths(data / "P"), ElementsAre("a/1", "a/2"));
  EXPECT_THAT(paths(data / "backup"), ElementsAre());
  put_file(data / "backup/a/2", "too");
  EXPECT_EQ(outcome(restore_managed_files_from_backup(data / "backup", data / "P")),
            "Cannot recover managed file because destination changed: a/2.");
  EXPECT_EQ(read_file(data / "backup/a/2", 10).value() + read_file(data / "P/a/2", 10).value(), "tootwo");
}

// The first attempt may have ended between the last move and the flush.
TEST(ManagedFiles, RestoredFilesAreFlushedEvenWhenRepeated) {
  const TemporaryFolder data(memory_folder());
  put_file(data / "backup/a", "a");
  bool flushed = false;
  set_change_hook([&](std::string_view what, const fs::path&) {
    if (what != "flush") return 0;
    flushed = true;
    return EIO;
  });
  EXPECT_FALSE(restore_managed_files_from_backup(data / "backup", data / "P"));
  EXPECT_TRUE(std::exchange(flushed, false));
  EXPECT_FALSE(restore_managed_files_from_backup(data / "backup", data / "P"));
  EXPECT_TRUE(flushed);
  set_change_hook(nullptr);
}

TEST(ManagedFiles, EmptyFoldersGoAndLinksAreNotFollowed) {
  const TemporaryFolder data(memory_folder());
  fs::create_directories(data / "P/x/y/z");
  put_file(data / "P/x/kept");
  EXPECT_EQ(outcome(remove_empty_package_directories(data / "P")), "");
  EXPECT_THAT(everything_in(data / "P"), testing::SizeIs(2));
  fs::remove(data / "P/x/kept");
  fs::create_directory_symlink(data / "P", data / "link");
  EXPECT_EQ(outcome(remove_empty_package_directories(data / "link")), "Refusing to traverse a linked cleanup path.");
  EXPECT_EQ(outcome(remove_empty_package_directories(data / "P")), "");
  EXPECT_FALSE(is_present(data / "P"));
}

}  // namespace
}  // namespace hub
