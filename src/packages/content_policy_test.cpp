#include "packages/content_policy.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

constexpr auto strict = ContentPolicyMode::strict, simulator = ContentPolicyMode::simulator,
               unrestricted = ContentPolicyMode::unrestricted;

TEST(ContentPolicy, DecidesByNameAndPlace) {
  const struct {
    std::string path;
    bool strict, simulator;
  } cases[] = {{"notes.js", false, false},           {"html_ui/app.js", false, true},
               {"HTML_UI/app.MJS", true, true},      {"app.mjs", true, false},
               {"modules/gauge.wasm", false, true},  {"SimObjects/panel/x.WaSm", false, true},
               {"gauge.wasm", false, false},         {"modules.wasm", false, false},
               {"setup.exe.txt", true, true},        {"folder.exe/readme", true, true},
               {"html_ui/setup.EXE", false, false},  {std::string(240, 'a'), true, true},
               {std::string(241, 'a'), false, false}};
  for (const auto& [path, in_strict, in_simulator] : cases) {
    EXPECT_EQ(check_entry_content_policy(path, 10, 10, strict).has_value(), in_strict) << path;
    EXPECT_EQ(check_entry_content_policy(path, 10, 10, simulator).has_value(), in_simulator) << path;
  }
  EXPECT_TRUE(check_entry_content_policy("notes.js", 10, 10, unrestricted));
}

TEST(ContentPolicy, DetectsAZipBombByItsSizes) {
  constexpr std::uint64_t mib = 1 << 20;
  const struct {
    std::uint64_t size, packed;
    bool strict, simulator;
  } cases[] = {{0, 0, true, true},
               {1, 0, false, false},
               {500, 1, true, true},
               {501, 1, false, true},
               {128 * mib, 128 * mib / 200 + 1, true, true},
               {128 * mib, 128 * mib / 200, true, false},
               {max_entry_bytes, ~0ull, true, true},
               {max_entry_bytes + 1, ~0ull, false, false}};
  for (const auto& [size, packed, in_strict, in_simulator] : cases) {
    EXPECT_EQ(check_entry_limits("a", size, packed, strict).has_value(), in_strict) << size << " from " << packed;
    EXPECT_EQ(check_entry_limits("a", size, packed, simulator).has_value(), in_simulator) << size << " from " << packed;
  }
  EXPECT_EQ(check_total_payload_limits({201, 1}).error().message,
            "ZIP payload exceeds the 200:1 total compression ratio limit.");
}

TEST(ContentPolicy, ChecksMagicBytes) {
  using namespace std::string_view_literals;
  constexpr auto none = FileReviewClass::none, script = FileReviewClass::script, wasm = FileReviewClass::webassembly;
  const struct {
    std::string_view path, bytes;
    FileReviewClass review_class;
    bool allowed;
  } cases[] = {{"a.txt", "MZx", none, false},
               {"a.txt",
                "\x7F"
                "EL",
                none, true},
               {"a.txt",
                "\x7F"
                "ELF",
                none, false},
               {"a.txt", "\xCF\xFA\xED\xFE", none, false},
               {"a.txt", "#!/bin/sh", none, false},
               {"a.js", "#!/bin/sh", script, true},
               {"a.js", "MZ", script, false},
               {"a.bin", "\0asm\1\0\0\0"sv, wasm, true},
               {"a.bin", "\0asm\2\0\0\0"sv, wasm, false},
               {"modules/a.wasm", "\0asm\1\0\0\0"sv, none, true},
               {"modules/a.wasm", "text", none, false},
               {"a.wasm", "\0asm\1\0\0\0"sv, none, false}};
  for (const auto& [path, bytes, review_class, allowed] : cases)
    EXPECT_EQ(check_entry_signature(path, bytes, review_class).has_value(), allowed) << path << bytes;
}

}  // namespace
}  // namespace hub
