#include "base/text.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(Text, ClassifiesLettersIndependentlyOfTheLocale) {
  EXPECT_EQ(trim_white_space("\u00a0\t a\u2003b \u3000\r\n"), "a\u2003b");
  EXPECT_EQ(trim_white_space("\u2028 \u0085"), "");
  EXPECT_EQ(trim_white_space("\u200b"), "\u200b");  // zero width, but no white space
  EXPECT_EQ(to_lower("IİÉẞ"), "ii\u0307éß");
  EXPECT_EQ(collision_key("TEXTURES/E\u0301.DDS"), collision_key("textures/\u00e9.dds"));
  EXPECT_EQ(character_count("é日𝄞"), 3u);
  EXPECT_TRUE(has_control_character("a\u0085"));
  EXPECT_TRUE(has_control_character("a\x7f"));
  EXPECT_FALSE(has_control_character("\u00a0é"));
}

TEST(Text, FoldsOnlyAsciiCase) {
  EXPECT_TRUE(ascii_case_insensitive_equals("Official/OneStore/MSFS-2024", "official/onestore/msfs-2024"));
  EXPECT_FALSE(ascii_case_insensitive_equals("0123456789abcde@tail", "0123456789abcde`tail"));
  EXPECT_FALSE(ascii_case_insensitive_equals("É", "é"));
}

TEST(Text, ReplacesInvalidUtf8) {
  EXPECT_FALSE(is_valid_utf8("a\xed\xa0\x80"));
  EXPECT_FALSE(is_valid_utf8("é\xc3"));
  EXPECT_EQ(utf8_text("é\xff/b"), "é\uFFFD/b");
}

}  // namespace
}  // namespace hub
