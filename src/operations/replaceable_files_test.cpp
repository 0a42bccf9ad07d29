#include "operations/replaceable_files.hpp"

#include <gmock/gmock.h>

#include "operations/quarantine_folder.hpp"
#include "support/installed_examples.hpp"

namespace hub {
namespace {

using Files = std::map<std::string, std::string>;

/// What is left in quarantine, by path in the folder.
Files discard(const InventedSimulator& simulator, Leftover leftover) {
  quarantine_paths().clear();
  const auto discarded = discard_leftover(simulator.community, leftover);
  EXPECT_TRUE(discarded) << discarded.error().message;
  EXPECT_FALSE(is_present(leftover.folder));
  if (quarantine_paths().empty()) return {};
  auto kept = everything_in(quarantine_paths().front());
  std::erase_if(kept, [](const auto& file) { return file.second == "(folder)"; });
  return {kept.begin(), kept.end()};
}

TEST(ReplaceableFiles, OnlyThoseGoOfWhichTheBytesCanComeBack) {
  const struct {
    std::string_view what, path, content;
    Files kept;
  } cases[] = {
      {"nothing changed", "data/a", "content of data/a", {}},
      {"an edit of the same size", "data/a", "content of data/A", {{"data/a", "content of data/A"}}},
      {"a shortened file", "data/a", "content", {{"data/a", "content"}}},
      {"a new file", "mine", "mine", {{"mine", "mine"}}},
      {"a new file that the successor holds", "carried", "carried", {}},
      {"a new file that it holds in other letter case", "Carried", "carried", {}},
      {"the beginning of one that the successor holds", "carried", "car", {{"carried", "car"}}},
      {"a layout that a tool has written anew", "layout.json", "{}", {}},
      {"an unpacked file in other letter case", "Data/A", "content of data/a", {}},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.what);
    const InventedSimulator simulator;
    simulator.install("P", {"data/a", "layout.json"});
    simulator.write("successor/carried", "carried");
    simulator.write(fs::path("P") / row.path, row.content);
    EXPECT_EQ(discard(simulator, {simulator.community / "P", simulator.community / "successor"}), row.kept);
  }
}

TEST(ReplaceableFiles, AnInterruptedCopyCountsOnlyWhereOneMayLie) {
  const InventedSimulator simulator;
  simulator.write("P/carried", "car");
  simulator.write("successor/carried", "carried");
  EXPECT_EQ(discard(simulator, {simulator.community / "P", simulator.community / "successor", true}), Files());
}

// Neither the size nor the time of modification tells of it.
TEST(ReplaceableFiles, AFileThatWasEditedAfterItsInstallIsRead) {
  const InventedSimulator simulator;
  const auto from = format_rfc3339(now() - std::chrono::hours(1));
  for (const bool is_edited : {false, true}) {
    const auto until = now() + std::chrono::hours(is_edited ? -1 : 1);
    simulator.install("P", {"a"},
                      fmt::format(R"("unpackedFrom":"{}","unpackedUntil":"{}")", from, format_rfc3339(until)));
    simulator.write("P/a", "CONTENT OF a");
    const Leftover leftover{simulator.community / "P"};
    EXPECT_NE(ReplaceableFiles(leftover).contains("a"), is_edited);
  }
}

// As an editor saves: it renames a new file over the old one.
TEST(ReplaceableFiles, AFileThatIsSavedWhileItIsReadIsKept) {
  const InventedSimulator simulator{memory_folder(install_room)};
  const auto file = simulator.community / "P/large";
  for (const auto* const folder : {"P", "successor"}) {
    simulator.write(fmt::format("{}/large", folder), "");
    fs::resize_file(simulator.community / folder / "large", std::uintmax_t(2) << 30);
  }
  simulator.write("saved", "edited");
  const auto is_being_read = [&] {
    std::error_code closed;
    return std::ranges::any_of(fs::directory_iterator("/proc/self/fd"),
                               [&](const auto& entry) { return fs::read_symlink(entry, closed) == file; });
  };
  std::jthread editor([&] {
    EXPECT_TRUE(eventually(is_being_read));
    fs::rename(simulator.community / "saved", file);
  });
  EXPECT_EQ(discard(simulator, {simulator.community / "P", simulator.community / "successor"}),
            (Files{{"large", "edited"}}));
}

TEST(ReplaceableFiles, ACopyOfTheUsersOwnStaysWholeUnlessItsSuccessorIsTheSameVersion) {
  const InventedSimulator simulator;
  for (const auto* const version : {"1", "2"}) {
    for (const auto* const folder : {"P", "successor"}) simulator.write(fmt::format("{}/a", folder), "the same");
    simulator.write("successor/manifest.json", R"({"package_version":"1"})");
    simulator.write("P/manifest.json", fmt::format(R"({{"package_version":"{}"}})", version));
    simulator.write("P/talvena-install.json",
                    R"({"adoptedBy":"Talvena Hub","managedFiles":["P/talvena-install.json"]})");
    const auto kept = discard(simulator, {simulator.community / "P", simulator.community / "successor"});
    EXPECT_EQ(kept.size(), version == std::string("1") ? 0u : 2u);
    EXPECT_FALSE(kept.contains("talvena-install.json"));
  }
}

}  // namespace
}  // namespace hub
