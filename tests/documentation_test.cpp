// The manuals of one installation, from the archive to the page.

#include <sys/xattr.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "operations/operation_lock.hpp"
#include "packages/documentation.hpp"
#include "packages/documentation_install.hpp"
#include "registry/registry_updates.hpp"
#include "support/hub_call.hpp"
#include "support/package_examples.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

using testing::StartsWith;

constexpr auto installation_id = "10000000-0000-4000-8000-000000000040";
const std::string checksum = sha256_lower_hex("archive");

class Documentation : public testing::Test {
 protected:
  void add(std::string source, std::string path, std::string content) {
    binding.push_back(
        {fs::path(path).stem(), "", source, path, "manual", "Title", sha256_lower_hex(content), content.size()});
    entries.push_back({std::move(source), std::move(content)});
  }

  Result<void> install(const std::string& archive_sha256 = checksum) {
    const auto file = home / "package.zip";
    put_file(file, make_zip(entries));
    const auto archive = ZipArchive::open(FileReader::open(file).value()).value();
    return ensure_creator_documentation(archive, binding, "Addon", "1.0", archive_sha256);
  }

  void register_installation(std::string addon_id, const fs::path& community, std::string token) {
    NativeRegistryEntry entry;
    entry.installation_id = installation_id;
    entry.addon_id = "slug";
    entry.creator_addon_id = std::move(addon_id);
    entry.version = "1.0";
    entry.package_name = "package";
    entry.source_checksum = "sha256-" + checksum;
    entry.target_token = std::move(token);
    ASSERT_TRUE(replace_registry_records(community, {entry}));
  }
  void register_installation(std::string addon_id) { register_installation(std::move(addon_id), home.path(), "token"); }

  static std::string outcome(const Result<void>& done) { return done ? "" : done.error().message; }

  TemporaryFolder home;
  ScopedVariable data{"LOCALAPPDATA", home.path().c_str()};
  ScopedVariable no_own_folder{"TALVENA_HUB_DOCUMENTATION_DIR", nullptr};
  fs::path root = home / "Talvena Hub/Documentation", folder = root / "Addon/1.0";
  CanonicalDocumentationBinding binding;
  std::vector<TestEntry> entries;
};

TEST_F(Documentation, IsInstalledListedOpenedAndShown) {
  add("sources/manual.pdf", "docs/manual.pdf", "%PDF-1.7");
  add("sources/readme.txt", "readme.txt", "Read me");
  ASSERT_EQ(outcome(install()), "");
  EXPECT_EQ(outcome(install()), "");
  EXPECT_EQ(outcome(install(sha256_lower_hex("another archive"))),
            "Creator documentation for this add-on version already exists with a different signed identity.");
  char mark[64];
  const auto size = getxattr((folder / "docs/manual.pdf").c_str(), "user.Zone.Identifier", mark, sizeof mark);
  EXPECT_EQ(std::string_view(mark, static_cast<std::size_t>(size)), "[ZoneTransfer]\r\nZoneId=3\r\n");

  const RecordingDesktop desktop;
  HubCall hub({"--no-start"});
  const auto call = [&](std::string_view command, std::string_view more = "") {
    return hub.call(command, fmt::format(R"({{"request": {{"installationId": " {} "{}}}}})", installation_id, more));
  };
  EXPECT_EQ(call("list_addon_documentation"), R"({"error":"Installation is no longer registered."})");
  register_installation("Addon");
  EXPECT_THAT(
      call("list_addon_documentation"),
      StartsWith(R"({"ok":{"addonId":"Addon","version":"1.0","files":[{"id":"manual","path":"docs/manual.pdf",)"));
  EXPECT_EQ(call("open_addon_documentation", R"(, "documentId": "manual")"), R"({"ok":null})");
  EXPECT_EQ(desktop.opened(1), (folder / "docs/manual.pdf\n").string());
  EXPECT_EQ(call("reveal_addon_documentation"), R"({"ok":null})");
  EXPECT_EQ(desktop.opened(2), (folder / "docs/manual.pdf\n").string() + folder.string() + "\n");

  const auto open = [&](std::string_view id) { return outcome(open_addon_documentation({installation_id, {}}, id)); };
  EXPECT_EQ(open("a/b"), "Invalid documentation identity.");
  EXPECT_EQ(open("Manual"), "Documentation entry is unavailable.");
  const auto list_copy = [&](std::string_view token) {
    return call("list_addon_documentation", fmt::format(R"(, "targetToken": "{}")", token));
  };
  register_installation("Other", home / "elsewhere", "copy");  // copied by hand, with its id
  EXPECT_EQ(call("list_addon_documentation"), R"({"error":"Installation identity is ambiguous."})");
  EXPECT_EQ(list_copy("copy"), R"({"ok":null})");
  EXPECT_THAT(list_copy("token"), StartsWith(R"({"ok":{"addonId":"Addon")"));
  ASSERT_TRUE(replace_registry_records(home / "elsewhere", {}, {"package"}));
  put_file(folder / "readme.txt", "short");
  EXPECT_EQ(open("readme"), "Creator documentation file is unavailable or modified.");
  put_file(folder / "readme.txt", "Reid me");
  EXPECT_EQ(open("readme"), "Creator documentation file has been modified.");
  fs::remove(folder / "docs/manual.pdf");
  EXPECT_EQ(outcome(install()), "");
  EXPECT_EQ(read_file(folder / "docs/manual.pdf", 99).value_or(""), "%PDF-1.7");
  EXPECT_EQ(read_file(folder / "readme.txt", 99).value_or(""), "Reid me");
  fs::remove_all(folder);
  fs::create_directory(folder);
  EXPECT_EQ(outcome(install()), "");
  EXPECT_EQ(open("readme"), "");
  fs::remove_all(folder);
  EXPECT_EQ(call("list_addon_documentation"), R"({"ok":null})");
  EXPECT_EQ(open("readme"), "This installation has no Creator documentation.");
}

TEST_F(Documentation, RefusesWhatWasNotSigned) {
  const auto refusal = [&](std::string name, std::string content, std::function<void()> spoil) {
    binding.clear();
    entries.clear();
    add("source", std::move(name), std::move(content));
    spoil();
    const auto message = outcome(install());
    EXPECT_FALSE(fs::exists(folder));
    EXPECT_TRUE(fs::is_empty(root / documentation_staging_name));
    return message;
  };
  constexpr auto different = "Creator documentation content differs from its signed canonical binding: source.",
                 unsafe = "Creator documentation source is unsafe or differs from its canonical binding: source.";
  EXPECT_EQ(refusal("readme.txt", "MZ", [] {}), different);
  EXPECT_EQ(refusal("readme.txt", "#!/bin/sh", [] {}), different);
  EXPECT_EQ(refusal("picture.png", "picture", [] {}), different);
  EXPECT_EQ(refusal("readme.txt", "text", [&] { binding[0].sha256 = checksum; }), different);
  EXPECT_EQ(refusal("readme.txt", "text", [&] { binding[0].byte_size = 5; }), unsafe);
  EXPECT_EQ(refusal("readme.txt", "text", [&] { entries[0].attributes = 0xA1FFu << 16; }), unsafe);
  EXPECT_EQ(refusal("readme.txt", "text", [&] { entries[0].size = binding[0].byte_size = 3; }),
            "Creator documentation exceeds its canonical size.");
  EXPECT_EQ(refusal("readme.txt", "text", [&] { entries[0].name = "other"; }),
            "Creator documentation source is absent from the package: source.");
}

TEST_F(Documentation, IsRemovedOnlyWhenUnreferencedAndUnchanged) {
  EXPECT_EQ(outcome(remove_unreferenced_documentation()), "");
  EXPECT_FALSE(fs::exists(root));

  add("sources/manual.pdf", "manual.pdf", "%PDF-1.7");
  ASSERT_EQ(outcome(install()), "");
  register_installation("ADDON");
  EXPECT_EQ(outcome(remove_unreferenced_documentation()), "");
  EXPECT_TRUE(fs::exists(folder)) << "an installation needs it";

  ASSERT_TRUE(replace_registry_records(home.path(), {}, {"package"}));
  const auto note = folder / "my notes.txt";
  put_file(note);
  EXPECT_EQ(outcome(remove_unreferenced_documentation()), "");
  EXPECT_TRUE(fs::exists(note)) << "the user added something";

  fs::remove(note);
  {
    const auto lock = acquire_operation_lock(documentation_lock_path("Addon", "1.0").value(), "an install");
    ASSERT_TRUE(lock);
    EXPECT_EQ(outcome(remove_unreferenced_documentation()),
              "Another operation is already running for this package and target.");
  }
  EXPECT_EQ(outcome(remove_unreferenced_documentation()), "");
  EXPECT_FALSE(fs::exists(folder));
  EXPECT_TRUE(fs::is_empty(root / "Addon"));
}

}  // namespace
}  // namespace hub
