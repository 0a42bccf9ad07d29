#include "packages/documentation_rules.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

using namespace std::string_view_literals;

TEST(DocumentationRules, ClassifyExtensionsAndZoneMarks) {
  const std::pair<std::string_view, bool> paths[] = {
      {"README", true},     {"notes.", true},        {"docs/manual.PDF", true}, {"docs.exe/readme.txt", true},
      {"Setup.EXE", false}, {"guide.exe.pdf", true}, {"guide.pdf.exe", false},  {"tool.ps1", false},
      {"a.r", false},       {"a.accda", false},      {"a.zsh", false},          {"a.mp", true}};
  for (const auto& [path, passive] : paths) EXPECT_EQ(is_passive_documentation_path(path), passive) << path;
  EXPECT_TRUE(documentation_extension_check("a/readme", "b/readme."));
  EXPECT_TRUE(documentation_extension_check("manual.pdf", "manual.PDF"));
  EXPECT_FALSE(documentation_extension_check("manual.pdf", "manual"));

  const std::pair<std::string, int> zones[] = {{"", 3},
                                               {"[ZoneTransfer]\r\nzoneid = 2\r\n", 3},
                                               {"ZoneId=4", 4},
                                               {"ZoneId=3\nZoneId=3", 4},
                                               {"ZoneId=33", 4},
                                               {"text", 4},
                                               {"ZoneId=\xFF", 4},
                                               {std::string(4097, '\n') + "ZoneId=3", 4}};
  for (const auto& [mark, zone] : zones) EXPECT_EQ(documentation_zone_id(mark), zone) << mark.substr(0, 40);
}

std::string png(std::string_view header) {
  return std::string("\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR"sv) + std::string(header) + "crc." + "pixels" +
         std::string("\0\0\0\0IEND\xAE\x42\x60\x82"sv);
}

TEST(DocumentationRules, RecognisePngBySignatureAndEnd) {
  const auto is_picture = [](std::string_view file) {
    return is_png_frame(file.substr(0, 33), file.substr(file.size() - 12));
  };
  EXPECT_TRUE(is_picture(png("\0\0\1\0\0\0\1\0\x08\6\0\0\0"sv)));
  for (const auto header :
       {"\0\0\0\0\0\0\1\0\x08\6\0\0\0"sv, "\x80\0\1\0\0\0\1\0\x08\6\0\0\0"sv, "\0\0\1\0\0\0\1\0\x08\1\0\0\0"sv,
        "\0\0\1\0\0\0\1\0\4\6\0\0\0"sv, "\0\0\1\0\0\0\1\0\x08\6\0\0\2"sv})
    EXPECT_FALSE(is_picture(png(header)));
  EXPECT_FALSE(is_picture(png("\0\0\1\0\0\0\1\0\x08\6\0\0\0"sv) + "more"));
}

}  // namespace
}  // namespace hub
