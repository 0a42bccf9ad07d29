#include "platform/files.hpp"

#include <sys/stat.h>
#include <unistd.h>

#include <gmock/gmock.h>

#include "platform/state_file.hpp"
#include "support/ordinary_user.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

using testing::ElementsAre;

std::string content(const fs::path& file) { return read_file(file, 1 << 20).value_or("(unreadable)"); }

TEST(Files, ReadingRefusesOversizedFilesAndNonFiles) {
  const TemporaryFolder folder;
  put_file(folder / "ten", "0123456789");
  EXPECT_EQ(read_file(folder / "ten", 10).value(), "0123456789");
  EXPECT_EQ(read_file(folder / "ten", 9).error().system_code, EFBIG);
  EXPECT_EQ(read_file(folder / "gone", 9).error().message, "No such file or directory (os error 2)");
  EXPECT_EQ(read_file(folder.path(), 9).error().system_code, EISDIR);
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  EXPECT_FALSE(read_file(folder / "pipe", 9));
  EXPECT_EQ(read_file(folder / std::string("ten\0.txt", 8), 99).error().system_code, EINVAL);
  EXPECT_GT(read_file("/proc/self/status", 1 << 20).value().size(), 100u);  // stat() reports 0 bytes
}

TEST(Files, LinksAreSeenAsThemselvesAndNeverWrittenThrough) {
  const TemporaryFolder folder;
  put_file(folder / "target", "kept");
  fs::create_symlink(folder / "target", folder / "link");
  EXPECT_EQ(inspect(folder / "link")->kind, EntryKind::other);
  EXPECT_TRUE(is_file(folder / "link"));
  EXPECT_EQ(FileReader::open(folder / "link", /*link_refused=*/true).error().system_code, ELOOP);
  for (const auto how : {Opening::create_new, Opening::replace, Opening::append, Opening::keep})
    EXPECT_FALSE(FileWriter::open(folder / "link", how));
  EXPECT_EQ(content(folder / "target"), "kept");
}

TEST(Files, ATreeGoesWithItsLinksAndWithoutTheirTargets) {
  const TemporaryFolder folder;
  ASSERT_TRUE(create_folders(folder / "mine/deep/er"));
  ASSERT_TRUE(create_folder(folder / "other"));
  put_file(folder / "other/kept", "kept");
  put_file(folder / "mine/deep/file", "");
  fs::create_directory_symlink(folder / "other", folder / "mine/deep/link");
  EXPECT_TRUE(remove_tree(folder / "mine"));
  EXPECT_TRUE(remove_tree(folder / "mine"));
  EXPECT_EQ(content(folder / "other/kept"), "kept");
  EXPECT_FALSE(is_present(folder / "mine"));
}

TEST(Files, AMoveNeverReplaces) {
  const TemporaryFolder folder;
  put_file(folder / "a", "a");
  put_file(folder / "b", "b");
  ASSERT_TRUE(create_folder(folder / "full") && create_folder(folder / "empty"));
  EXPECT_EQ(move_no_replace(folder / "a", folder / "b").error().system_code, EEXIST);
  EXPECT_EQ(move_no_replace(folder / "full", folder / "empty").error().system_code, EEXIST);
  EXPECT_TRUE(move_no_replace(folder / "a", folder / "full/a"));
  EXPECT_EQ(content(folder / "full/a") + content(folder / "b"), "ab");
}

TEST(Files, AFolderCopiedFromAReadOnlyDiskCanMove) {
  const TemporaryFolder folder;
  ASSERT_TRUE(create_folders(folder / "a/package") && create_folder(folder / "b"));
  fs::permissions(folder / "a/package", fs::perms(0555));
  as_ordinary_user([&] {
    EXPECT_TRUE(move_no_replace(folder / "a/package", folder / "b/package"));
    EXPECT_TRUE(is_folder(folder / "b/package"));
  });
}

TEST(Files, ACopyKeepsTimeModeAndExtendedAttributes) {
  const TemporaryFolder folder;
  put_file(folder / "a", std::string(200'000, 'x'));
  const Instant when = Instant(std::chrono::seconds(1'700'000'000)) + std::chrono::milliseconds(250);
  ASSERT_TRUE(set_modified(folder / "a", when));
  ASSERT_TRUE(write_attribute(folder / "a", "Zone.Identifier", "[ZoneTransfer]"));
  ASSERT_EQ(chmod((folder / "a").c_str(), 07640), 0);
  ASSERT_TRUE(copy_file_to_free_place(folder / "a", folder / "b"));
  EXPECT_EQ(content(folder / "b"), content(folder / "a"));
  EXPECT_EQ(inspect(folder / "b")->modified, when);
  EXPECT_EQ(fs::status(folder / "b").permissions(), fs::perms(0640)) << "a program of another user would become ours";
  EXPECT_EQ(read_attribute(folder / "b", "Zone.Identifier", 100).value(), "[ZoneTransfer]");
  EXPECT_EQ(read_attribute(folder / "b", "none", 100).value(), std::nullopt);
  EXPECT_EQ(copy_file_to_free_place(folder / "a", folder / "b").error().system_code, EEXIST);
}

// As on NTFS or exFAT mounted without uid=.
TEST(Files, ACopySucceedsWhereModeAndTimeCannotBeSet) {
  const TemporaryFolder folder;
  put_file(folder / "a", "content");
  as_ordinary_user([&] {
    fail_system_call(SYS_fchmod, EPERM);
    fail_system_call(SYS_utimensat, EPERM);
    EXPECT_TRUE(copy_file_to_free_place(folder / "a", folder / "b"));
    EXPECT_EQ(content(folder / "b"), "content");
  });
}

TEST(Files, AFileMovesBetweenReadOnlyFoldersWhichStayReadOnly) {
  const TemporaryFolder folder;
  put_file(folder / "from/file");
  ASSERT_TRUE(create_folder(folder / "to"));
  for (const char* const name : {"from", "to"}) fs::permissions(folder / name, fs::perms(0555));
  as_ordinary_user([&] {
    EXPECT_TRUE(move_no_replace_unflushed(folder / "from/file", folder / "to/file"));
    for (const char* const name : {"from", "to"}) EXPECT_EQ(fs::status(folder / name).permissions(), fs::perms(0555));
    EXPECT_TRUE(remove_tree(folder.path()));
  });
}

// Users mount one folder of liveries into the add-ons of two simulators.
TEST(Files, RemovingATreeLeavesWhatIsMountedInIt) {
  const TemporaryFolder folder;
  put_file(folder / "backup/liveries/mine", "kept");
  as_ordinary_user([&] {
    const Mount shared(folder / "backup/liveries");
    EXPECT_FALSE(remove_tree(folder / "backup"));
  });
  EXPECT_TRUE(is_file(folder / "backup/liveries/mine"));
}

// The kill loop trusts what the hook hears. And a move that an unplugged disk has not stored must not count as done:
// the backup would be deleted after it.
TEST(Files, FlushesReachTheKernel) {
  const TemporaryFolder folder(memory_folder());
  as_ordinary_user([&] {
    int folders_flushed = 0;
    set_change_hook([&](std::string_view what, const fs::path&) {
      folders_flushed += what == "flush folder";
      return 0;
    });
    EXPECT_TRUE(flush_volume(folder.path()));
    EXPECT_EQ(folders_flushed, 1) << "only fsync reaches a FUSE daemon";
    fail_system_call(SYS_fsync, EIO);
    EXPECT_FALSE(FileWriter::open(folder / "a", Opening::create_new)->flush());
    EXPECT_FALSE(move_no_replace(folder / "a", folder / "b"));
    EXPECT_FALSE(flush_volume(folder.path())) << "syncfs() says nothing of a FUSE file system";
    EXPECT_EQ(folders_flushed, 1);
    fail_system_call(SYS_syncfs, EROFS);
    EXPECT_EQ(flush_volume(folder.path()).error().system_code, EROFS);
  });
}

TEST(Files, AFolderIsListedByName) {
  const TemporaryFolder folder;
  for (const char* const name : {"b", "B", "a", "\xc3\xa9", ".hidden"}) put_file(folder / name, "");
  std::vector<std::string> names;
  const auto entries = list_folder(folder.path()).value();
  for (const auto& entry : entries) names.push_back(entry.name);
  EXPECT_THAT(names, ElementsAre(".hidden", "B", "a", "b", "\xc3\xa9"));
}

TEST(Files, APublishedFileIsOldOrNewWhicheverStepFails) {
  const WriteTexts texts{.create = "create: ", .write = "write: ", .flush = "Not flushed.", .publish = ""};
  std::vector<std::string> failures;
  for (int step = 0;; ++step) {
    const TemporaryFolder folder;
    ASSERT_TRUE(publish_file(folder / "state", {"old"}, texts));
    set_change_hook([left = step](std::string_view what, const fs::path& path) mutable {
      if (what == "move from" || what == "flush folder") return 0;
      EXPECT_TRUE(path.string().find("state") != std::string::npos) << path;
      return left-- == 0 ? ENOSPC : 0;
    });
    const auto published = publish_file(folder / "state", {"new"}, texts);
    set_change_hook(nullptr);
    EXPECT_EQ(content(folder / "state"), published ? "new" : "old");
    EXPECT_FALSE(is_present(folder / "state.tmp"));
    if (published) break;
    failures.push_back(published.error().message);
  }
  const std::string cause = "No space left on device (os error 28)";
  EXPECT_THAT(failures, ElementsAre("create: " + cause, "write: " + cause, "Not flushed.", cause));
}

// write() takes a part then, and says so by its result alone.
TEST(Files, APublishedFileIsWholeOnANearlyFullDisk) {
  as_ordinary_user([] {
    const TemporaryFolder folder(memory_folder());
    SmallDisk disk(folder.path());
    ASSERT_TRUE(publish_file(folder / "state", {"old"}));
    disk.fill(/*left=*/4096);
    EXPECT_FALSE(publish_file(folder / "state", {std::string(10'000, 'x')}));
    EXPECT_EQ(content(folder / "state"), "old");
  });
}

TEST(Files, TheDigestOfALargeFile) {
  const TemporaryFolder folder;
  put_file(folder / "million", std::string(1'000'000, 'a'));
  const auto hashed = hash_file_with_size(folder / "million").value();
  EXPECT_EQ(hashed.size, 1'000'000u);
  EXPECT_EQ(hashed.sha256, "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0");
  EXPECT_EQ(hash_file_with_size(folder / "none").error().message,
            "Unable to read file: No such file or directory (os error 2)");
}

TEST(OpenFolder, WritesNothingOutsideOfItself) {
  const TemporaryFolder outside, inside;
  const auto folder = OpenFolder::open(inside.path()).value();
  fs::create_directory_symlink(outside.path(), inside / "link");
  for (const std::string path : {"link/file", "../file", "/tmp/file"}) {
    EXPECT_FALSE(folder.create_file(path)) << path;
    EXPECT_FALSE(folder.create_folder(path)) << path;
  }
  EXPECT_TRUE(fs::is_empty(outside.path()));
  ASSERT_TRUE(folder.create_folder("real"));
  EXPECT_TRUE(folder.create_file("real/file"));
  EXPECT_EQ(folder.create_file("real/file").error().system_code, EEXIST);
}

}  // namespace
}  // namespace hub
