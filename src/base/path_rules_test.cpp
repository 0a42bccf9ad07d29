#include "base/path_rules.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(PathRules, PackageNames) {
  for (const std::string_view name : {"Foo", "COM0", "COM10", "CONIN$", "Foo.bar", ".hidden", "Ünïcode"})
    EXPECT_EQ(validate_package_name(name).value_or(""), name);
  for (const std::string_view name :
       {"",     "Foo ", " Foo",     "Foo\u00a0", "Foo.",    "a..b", "..",       "a/b",        "a\\b",   "Foo:1",
        "Foo|", "a\tb", "a\u0085b", "CON",       "nul.txt", "Com3", "CON .txt", "aux.tar.gz", "clock$", "a\xff"})
    EXPECT_FALSE(validate_package_name(name)) << name;
  EXPECT_TRUE(validate_folder_name(std::string(191, 'a'), "version"));
  EXPECT_EQ(validate_folder_name(std::string(192, 'a'), "version").error().message,
            "Invalid Creator documentation version.");
}

TEST(PathRules, RelativePaths) {
  EXPECT_EQ(normalize_managed_relative_path("a/b.txt"), "a/b.txt");
  EXPECT_EQ(normalize_managed_relative_path("e\u0301/.hidden"), "\u00e9/.hidden");
  for (const std::string_view path :
       {"", "/a", "a/", "a//b", "a\\b", " a", "a ", "a/./b", "a/../b", "a/b.", "a/b /c", "a/con.json", "a/x:y", "a\a",
        "a/CLOC\u212a$",  // the Kelvin sign becomes a K
        "a/\xff"})
    EXPECT_FALSE(normalize_managed_relative_path(path)) << path;
  EXPECT_EQ(join_relative_slash_path("/r", "a/b"), "/r/a/b");
  EXPECT_EQ(check_required_file_paths({"Textures/A.dds", "textures/a.dds", "b"}).value(),
            (std::vector<std::string>{"Textures/A.dds", "b"}));
  EXPECT_EQ(check_required_file_paths({"b", "../c"}).error().message, "Unsafe required file path: ../c.");
}

}  // namespace
}  // namespace hub
