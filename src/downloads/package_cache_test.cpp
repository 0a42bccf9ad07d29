#include "downloads/package_cache.hpp"

#include <gmock/gmock.h>

#include "downloads/cache_pruning.hpp"
#include "support/kill_loop.hpp"
#include "support/progress_log.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Key;
using testing::UnorderedElementsAreArray;

class PackageCache : public testing::Test {
 protected:
  PackageCache() { put_file(folder / "source.zip", content); }

  /// Whether it was a hit, or the failure.
  std::string outcome(const PackageFetch& asked) {
    LoggedOperation operation;
    const auto served = fetch_package_through_cache(asked, operation.reporter);
    messages = operation.messages();
    if (!served) return served.error().message;
    EXPECT_EQ(read_file(served->path, 1 << 20).value(), content);
    return served->cache_hit ? "hit" : "miss";
  }

  /// A file of this size and age, named by 64 times the digit. Answers its path in the cache.
  std::string put(std::string_view package, char digit, std::string_view extension, std::uint64_t size,
                  std::chrono::seconds age) {
    const auto name = fmt::format("{}/{}{}", package, std::string(64, digit), extension);
    put_file(cache / name);
    fs::resize_file(cache / name, size);
    EXPECT_TRUE(set_modified(cache / name, current - age));
    return name;
  }

  std::vector<std::string> files() const {
    std::vector<std::string> names;
    for (const auto& entry : fs::recursive_directory_iterator(cache))
      if (entry.is_symlink() || !entry.is_directory()) names.push_back(entry.path().lexically_relative(cache));
    return names;
  }

  const TemporaryFolder folder;
  const fs::path cache = folder / "cache";
  const ScopedVariable variable{"TALVENA_HUB_CACHE_DIR", cache.c_str()};
  const Instant current = now();
  const std::string content = std::string(100'000, 'a') + std::string(50'000, 'b'), sha256 = sha256_lower_hex(content);
  const PackageFetch fetch{"example", folder / "source.zip", "sha256-" + sha256};
  const fs::path stem = cache / "example" / sha256, archive = stem.string() + ".zip",
                 partial = stem.string() + ".download";
  std::vector<std::string> messages;
};

TEST_F(PackageCache, AHitNeedsNoSourceAndRestartsTheRetention) {
  const auto expired = put("other", 'a', ".zip", 1, 200h);
  EXPECT_EQ(outcome(fetch), "miss");
  EXPECT_FALSE(is_present(cache / expired));
  EXPECT_THAT(
      read_file(stem.string() + ".json", 1000).value(),
      HasSubstr(fmt::format("+00:00\",\n  \"downloadUrl\": \"{}\",\n  \"packageName\": \"example\",\n  \"sha256\": "
                            "\"{}\",\n  \"sizeBytes\": 150000\n}}",
                            fetch.source, sha256)));
  fs::remove(fetch.source);
  ASSERT_TRUE(set_modified(archive, current - 200h));
  EXPECT_EQ(outcome(fetch), "hit");
  EXPECT_GE(inspect(archive)->modified, current);
}

TEST_F(PackageCache, ADamagedArchiveIsFetchedAgain) {
  put_file(archive, content.substr(1) + "x");
  EXPECT_EQ(outcome(fetch), "miss");
  EXPECT_THAT(messages, Contains("Cache invalide, nouveau telechargement"));
}

TEST_F(PackageCache, ALeftoverIsResumedReplacedOrRefusedByItsDigest) {
  put_file(partial, content.substr(0, 1000));
  EXPECT_EQ(outcome(fetch), "miss");
  EXPECT_THAT(messages, Contains("Reprise copie locale"));

  fs::remove(archive);
  put_file(partial, content + "more");
  EXPECT_EQ(outcome(fetch), "miss");

  fs::remove(archive);
  put_file(partial, "x");
  EXPECT_EQ(outcome(fetch), fmt::format("Package checksum mismatch. Expected {}, got {}.", sha256,
                                        sha256_lower_hex("x" + content.substr(1))));
  EXPECT_FALSE(is_present(partial) || is_present(archive));
}

TEST_F(PackageCache, RefusesBadRequestsBeforeAnyTransfer) {
  EXPECT_EQ(outcome({"../example", fetch.source, sha256}), "Invalid package name.");
  EXPECT_EQ(outcome({"example", "https://example.org/a", sha256}), "The signed package is missing its download size.");
}

TEST_F(PackageCache, ACancelledVerificationKeepsTheArchive) {
  put_file(archive, content);
  LoggedOperation operation;
  operation.cancel();
  EXPECT_EQ(hash_package_archive(archive, operation.reporter, {}).error().message, "Operation cancelled by user.");
  EXPECT_EQ(outcome(fetch), "Operation cancelled by user.");
  EXPECT_TRUE(is_file(archive));
}

TEST_F(PackageCache, APrivateArchiveIsServedOnlyFromItsOwnArea) {
  const std::string id = "0A14E665B9A075953B00858DC11FED8A";
  const auto from = [&](const std::string& reference) {
    return outcome({"", "reviewer-candidate://" + reference, sha256});
  };
  EXPECT_EQ(from(id), "Private reviewer cache capability is invalid.");
  EXPECT_EQ(from("../" + id), "Private reviewer candidate identity is invalid.");
  EXPECT_EQ(from(id + "/x"), "Private reviewer artifact identity is invalid.");
  EXPECT_EQ(from(id + "/" + id), "The private reviewer candidate is no longer available in its isolated cache.");
  const auto sealed = cache / ".reviewer/0a14e665-b9a0-7595-3b00-858dc11fed8a" / (sha256 + ".tvpkg");
  put_file(sealed, content);
  EXPECT_EQ(from(id + "/" + id), "hit");
  put_file(sealed, "other");
  EXPECT_EQ(from(id + "/" + id), "Private reviewer cache integrity does not match its ticket.");
  EXPECT_FALSE(is_present(sealed));
}

TEST_F(PackageCache, SurvivesEveryInterruption) {
  const auto fetch_into = [&](const fs::path& root) -> Result<void> {
    const ScopedVariable own("TALVENA_HUB_CACHE_DIR", root.c_str());
    InstallProgressReporter reporter(nullptr, "interrupted", "", "");
    TRY(fetch_package_through_cache(fetch, reporter));
    return {};
  };
  const auto relative = archive.lexically_relative(cache);
  survive_every_interruption({.prepare = [&](const fs::path& root) { put_file(root / relative, "damaged"); },
                              .operation = fetch_into,
                              .recovery = fetch_into,
                              .check =
                                  [&](const fs::path& root, Ending) {
                                    EXPECT_TRUE(read_file(root / relative, 1 << 20).value_or("") == content);
                                    EXPECT_FALSE(is_present(root / partial.lexically_relative(cache)));
                                  }});
}

TEST_F(PackageCache, AFullDiskFailsTheFetchAndTheNextOneResumes) {
  as_ordinary_user([&] {
    SmallDisk disk(cache);
    disk.fill(/*left=*/80'000);
    EXPECT_EQ(outcome(fetch), "Unable to write package archive: No space left on device (os error 28)");
    disk.free();
    EXPECT_EQ(outcome(fetch), "miss");
    EXPECT_THAT(messages, Contains("Reprise copie locale"));
  });
}

TEST_F(PackageCache, OldArchivesMakeRoomAndWhatStillDoesNotFitIsNotBegun) {
  as_ordinary_user([&] {
    constexpr std::size_t margin = 512 << 20;
    auto asked = fetch;
    asked.expected_size = asked.min_unpacked_size = content.size();
    asked.community = cache / ".community";
    {
      SmallDisk disk(cache, margin + (1 << 20));
      const auto older = put("a", '1', ".zip", 0, 2h), newer = put("a", '2', ".zip", 0, 1h);
      for (const auto& name : {older, newer}) {
        put_file(cache / name, std::string(400'000, 'x'));
        ASSERT_TRUE(set_modified(cache / name, current - (name == older ? 2h : 1h)));
      }
      fs::create_directory(asked.community);
      EXPECT_EQ(outcome(asked), "miss");
      EXPECT_FALSE(is_present(cache / older));
      EXPECT_TRUE(is_present(cache / newer));

      fs::remove(archive);
      put("a", '3', ".download", 300'000, 0s);
      disk.fill(margin - 200'000);
      EXPECT_THAT(outcome(asked), testing::StartsWith("Insufficient disk space"));
      EXPECT_FALSE(is_present(partial));
      EXPECT_TRUE(is_present(cache / newer));  // it would not have helped

      fs::remove(cache / newer);
      disk.free();
      put_file(partial, content.substr(0, 120'000));
      disk.fill(margin + 200'000);
      EXPECT_EQ(outcome(asked), "miss");
    }
    const SmallDisk disk(cache, 100'000);
    asked.community = folder.path();
    EXPECT_THAT(outcome(asked), testing::StartsWith("Unable to download the package: Insufficient disk space"));
  });
}

TEST_F(PackageCache, PruningGoesByAge) {
  const std::vector staying{put("a", '1', ".zip", 1, 168h - 1s),     put("a", '1', ".json", 1, 999h),
                            put("a", '2', ".download", 1, 24h - 1s), put("a", '2', ".json", 1, 999h),
                            put("a", '3', ".json", 1, 24h - 1s),     put("a", '4', ".zip", 1, -999h)};
  put("b", '1', ".zip", 1, 168h);
  put("b", '1', ".json", 1, 0s);
  put("b", 'A', ".download", 1, 24h);
  put("b", '3', ".json", 1, 24h);
  EXPECT_TRUE(prune_package_cache(cache, {.current = current}));
  EXPECT_THAT(files(), UnorderedElementsAreArray(staying));
}

TEST_F(PackageCache, OverTheLimitTheOldestArchivesGoAndPartialFilesStay) {
  constexpr std::uint64_t gib = 1 << 30;
  const std::vector staying{put("a", '1', ".download", 2 * gib, 4h), put("a", '2', ".zip", 5 * gib, 1h),
                            put("b", '3', ".zip", 3 * gib, 2h), put("b", '3', ".json", gib, 2h)};
  put("c", '4', ".zip", 1, 3h);
  EXPECT_TRUE(get_download_cache_status()->over_limit);
  EXPECT_TRUE(prune_package_cache(cache));
  EXPECT_THAT(files(), UnorderedElementsAreArray(staying));
  EXPECT_FALSE(get_download_cache_status()->over_limit);
}

TEST_F(PackageCache, ClearingSparesAnArchiveInUse) {
  {
    LoggedOperation operation;
    const auto in_use = fetch_package_through_cache(fetch, operation.reporter);
    const auto unused = put("example", '1', ".zip", 1, 0s);
    EXPECT_TRUE(prune_package_cache(cache, {.shortage = 2}));
    EXPECT_TRUE(is_present(cache / unused)) << "it would not be enough";
    EXPECT_TRUE(prune_package_cache(cache, {.clear = true}));
    EXPECT_THAT(files(), UnorderedElementsAreArray({"example/" + sha256 + ".zip", "example/" + sha256 + ".json"}));
  }
  EXPECT_TRUE(prune_package_cache(cache, {.clear = true}));
  EXPECT_THAT(files(), ElementsAre());
}

TEST_F(PackageCache, ClearingFollowsNoLinkAndSparesForeignFiles) {
  const auto outside = put("../outside", '1', ".zip", 1, 999h);
  std::vector<std::string> staying{put(".reviewer", '1', ".download", 10, 999h),
                                   put("a", 'g', ".zip", 100, 999h),
                                   put("a", '1', ".txt", 1, 999h),
                                   put("a/deeper", '1', ".zip", 1000, 999h),
                                   "linked",
                                   "a/" + std::string(64, '2') + ".zip",
                                   "a/" + std::string(64, '3') + ".json"};
  fs::create_symlink(folder / "outside", cache / staying[4]);
  fs::create_symlink(cache / outside, cache / staying[5]);
  fs::create_symlink(cache / outside, cache / staying[6]);
  put("a", '3', ".zip", 1, 0s);
  EXPECT_TRUE(prune_package_cache(cache, {.clear = true}));
  EXPECT_THAT(files(), UnorderedElementsAreArray(staying));
  EXPECT_EQ(get_download_cache_status()->total_bytes, 1110);

  fs::remove_all(cache);
  fs::create_symlink(folder.path(), cache);
  EXPECT_FALSE(prune_package_cache(cache, {.clear = true}));
  EXPECT_EQ(get_download_cache_status()->package_count, 2) << "a link of the user's own";
  EXPECT_THAT(everything_in(folder / "outside"), ElementsAre(Key(std::string(64, '1') + ".zip")));
}

}  // namespace
}  // namespace hub
