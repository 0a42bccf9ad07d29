#include "hub_update/update_cache.hpp"

#include <future>

#include <gtest/gtest.h>

#include "base/uuid.hpp"
#include "platform/user_folders.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

class UpdateCache : public testing::Test {
 protected:
  fs::path put(const std::string& name, std::chrono::seconds age = 0s, std::uint64_t size = 1) {
    const auto path = release / name;
    put_file(path);
    fs::resize_file(path, size);
    EXPECT_TRUE(set_modified(path, current - age));
    return path;
  }
  static std::string installer(std::string_view version) {
    return fmt::format("Talvena-Hub-{}-x64-setup.exe", version);
  }
  static std::string partial() { return format_uuid(random_uuid()) + ".download"; }
  static std::string helper() {
    return fmt::format("handoff-{}/TalvenaHubUpdateHelper.exe", format_uuid(random_uuid()));
  }

  /// One character for each file: "+" when it is there.
  static std::string presence(const std::vector<fs::path>& files) {
    std::string marks;
    for (const auto& file : files) marks += is_present(file) ? '+' : '-';
    return marks;
  }

  const TemporaryFolder folder;
  const ScopedVariable variable{"LOCALAPPDATA", folder.path().c_str()};
  const fs::path root = signed_update_cache_root().value(), release = root / std::string(64, 'a');
  const Instant current = now();
};

TEST_F(UpdateCache, PruningGoesByAge) {
  const std::vector files{put(installer("1.0.1"), 168h),
                          put(installer("1.0.2"), 168h - 1s),
                          put(partial(), 24h),
                          put(partial(), 24h - 1s),
                          put(helper(), 24h),
                          put(installer("1.0.3"), 999h)};
  EXPECT_TRUE(prune_signed_update_cache(root, current, files[5]));
  EXPECT_EQ(presence(files), "-+-+-+");
}

TEST_F(UpdateCache, OverTheLimitsOnlyTheOldestInstallersGo) {
  std::vector files{put(installer("1.0.1"), 3h), put(installer("1.0.2"), 2h), put(installer("1.0.3"), 1h)};
  EXPECT_TRUE(prune_signed_update_cache(root, current, files[0]));
  EXPECT_EQ(presence(files), "+-+");
  files.push_back(put(partial(), 4h, max_update_cache_bytes - 1));
  EXPECT_TRUE(maintain_signed_update_cache());
  EXPECT_EQ(presence(files), "--++");
}

TEST_F(UpdateCache, ClearingTouchesOnlyKnownNamesAndStopsAtAFileInUse) {
  const std::vector files{put(installer("1.0.1")),
                          put(partial()),
                          put(helper()),
                          put(installer("1.0")),
                          put(installer("1.0.01")),
                          put(installer("1.0.1.")),
                          put("notes.download"),
                          put("../" + std::string(64, 'A') + "/" + partial())};
  EXPECT_TRUE(clear_signed_update_cache(/*partial_only=*/true));
  EXPECT_EQ(presence(files), "+-++++++");
  {
    const auto in_use = FileReader::open(files[0]);
    EXPECT_EQ(clear_signed_update_cache(false).error().message,
              "Un fichier de mise à jour est encore utilisé. Réessayez lorsque la mise à jour est terminée.");
  }
  {
    const auto preparing = lock_signed_update_cache();
    EXPECT_FALSE(std::async(std::launch::async, clear_signed_update_cache, false).get());
  }
  EXPECT_TRUE(clear_signed_update_cache(false));
  EXPECT_EQ(presence(files), "---+++++");
}

TEST_F(UpdateCache, ALinkUnderAKnownNameFailsBeforeAnythingIsRemoved) {
  const auto outside = put("../../outside/" + installer("1.0.1")), inside = put(partial());
  for (const auto& [link, target, failure] : std::vector<std::tuple<fs::path, fs::path, std::string>>{
           {release / installer("1.0.2"), outside, "Unsafe artifact in the signed update cache."},
           {release / helper(), outside, "Unsafe update helper cache file."},
           {root / std::string(64, 'b'), outside.parent_path(),
            "Hub update cache must be a real directory, not a link or reparse point."}}) {
    fs::create_directories(link.parent_path());
    fs::create_symlink(target, link);
    EXPECT_EQ(clear_signed_update_cache(false).error().message, failure);
    EXPECT_EQ(presence({outside, inside}), "++");
    fs::remove(link);
  }
}

TEST(UpdateFile, AnInstallerThatIsBeingWrittenIsNotRead) {
  const TemporaryFolder data;
  auto writer = FileWriter::open(data / "installer", Opening::create_new).value();
  EXPECT_EQ(open_update_file_no_follow(data / "installer").error().message,
            "Le fichier de mise à jour est indisponible ou utilisé par un autre programme.");
  ASSERT_TRUE(writer.close());
  EXPECT_TRUE(open_update_file_no_follow(data / "installer"));
}

}  // namespace
}  // namespace hub
