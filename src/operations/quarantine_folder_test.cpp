#include "operations/quarantine_folder.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

// rename() cannot cross a mount point.
TEST(QuarantineFolder, LiesInACommunityFolderThatIsADiskOfItsOwn) {
  const auto disk = memory_folder();
  if (inspect(disk)->device == inspect(disk.parent_path())->device) GTEST_SKIP() << "no disk of its own";
  const TemporaryFolder package(disk);
  put_file(package / "file", "kept");
  const auto place = move_folder_to_quarantine(disk, package.path().filename().native());
  ASSERT_TRUE(place) << place.error().message;
  EXPECT_EQ(place->parent_path(), disk / "_talvena-quarantine");
  EXPECT_EQ(read_file(*place / "file", 9).value(), "kept");
  EXPECT_TRUE(remove_tree(*place));
  ignore(remove_empty_folder(place->parent_path()), "another test may use it");
}

}  // namespace
}  // namespace hub
