#include "library/community_scan.hpp"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "operations/progress.hpp"
#include "registry/registry_updates.hpp"
#include "support/installed_examples.hpp"
#include "support/ordinary_user.hpp"

namespace hub {
namespace {

class CommunityScan : public testing::Test {
 protected:
  CommunityScanEntry scan(std::vector<ScanPackageRequest> packages = {}) const {
    const auto report = scan_community_folder({simulator_.token, std::move(packages)});
    EXPECT_TRUE(report) << report.error().message;
    return report && !report->folders.empty() ? report->folders.front() : CommunityScanEntry();
  }
  static std::string joined(const std::vector<std::string>& texts) { return fmt::format("{}", fmt::join(texts, " ")); }

  InventedSimulator simulator_;
};

TEST_F(CommunityScan, PairsAFolderWithTheFirstAddOnThatFits) {
  simulator_.write("folder/manifest.json", R"({"title":"T","version":5,"package_name":"named"})");
  simulator_.write("folder/talvena-install.json", R"({"id":"addon","version":"1.0"})");
  const auto entry = scan();
  EXPECT_TRUE(entry.has_manifest && entry.has_talvena_install);
  EXPECT_EQ(entry.manifest_title, "T");
  EXPECT_EQ(entry.manifest_version, std::nullopt);
  EXPECT_EQ(entry.talvena_version, "1.0");
  EXPECT_TRUE(entry.required_files.empty());

  simulator_.write("folder/manifest.json",
                   "\xEF\xBB\xBF"
                   R"({"version":"1","package_name":"named"})");
  EXPECT_EQ(scan().manifest_version, "1");
  simulator_.write("folder/manifest.json", R"({"version":"1","package_version":"2","package_name":"named"})");
  EXPECT_EQ(scan().manifest_version, "2");

  const ScanPackageRequest by_name{"x", "folder", {}}, by_manifest{"x", "named", {}}, by_addon{"addon", "third", {}},
      other{"Addon", "Folder", {}};
  for (const auto& [packages, required] :
       std::initializer_list<std::pair<std::vector<ScanPackageRequest>, std::string_view>>{
           {{other}, ""},
           {{other, by_name, by_manifest}, "folder/talvena-install.json"},
           {{by_manifest, by_name}, "named/talvena-install.json"},
           {{by_addon, by_manifest, by_name}, "third/talvena-install.json"}})
    EXPECT_EQ(joined(scan(packages).required_files), required);

  const auto checked = scan({{"x", "named", {"talvena-install.json", "../a", "Manifest.json", "b/c", "b/c"}}});
  EXPECT_EQ(joined(checked.required_files), "named/talvena-install.json named/Manifest.json named/b/c");
  EXPECT_EQ(joined(checked.missing_required_files), "named/b/c");
}

TEST_F(CommunityScan, ChecksEveryManagedFile) {
  const std::string digest = sha256_lower_hex("x"), good = R"("sha256":"SHA256","sizeBytes":1)";
  const auto file = [&](std::string_view path, std::string_view values) {
    return fmt::format(R"({{"path":"{}",{}}})", path, values);
  };
  for (const auto name : {"sound", "size", "digest", "no-size", "no-digest", "text-size", "twice"})
    simulator_.write(fs::path("demo") / name, "x");
  simulator_.write(
      "demo/talvena-install.json",
      fmt::format(R"({{"id":"a","managedFileInventory":[{},{},{},{},{},{},{},{},{},{},{},5,{{"path":5}}]}})",
                  file("demo/sound", fmt::format(R"("sha256":"sha256-{}","sizeBytes":1)", digest)),
                  file("demo/size", fmt::format(R"("sha256":"{}","sizeBytes":2)", digest)),
                  file("demo/digest", fmt::format(R"("sha256":"{}","sizeBytes":1)", std::string(64, 'a'))),
                  file("demo/no-size", fmt::format(R"("sha256":"{}")", digest)),
                  file("demo/no-digest", R"("sizeBytes":1)"),
                  file("demo/text-size", fmt::format(R"("sha256":"{}","sizeBytes":"1")", digest)),
                  file("demo/absent", fmt::format(R"("sha256":"{}","sizeBytes":1)", digest)),
                  file("demo/twice", fmt::format(R"("sha256":"{}","sizeBytes":1)", digest)),
                  file("demo/TWICE", fmt::format(R"("sha256":"{}","sizeBytes":1)", digest)),
                  file("demo/../sound", good), file("other/sound", good)));
  const auto entry = scan();
  EXPECT_EQ(joined(entry.checked_managed_files),
            "demo/absent demo/digest demo/no-digest demo/no-size demo/size demo/sound demo/text-size demo/twice");
  EXPECT_EQ(joined(entry.corrupt_managed_files),
            "demo/TWICE demo/digest demo/no-digest demo/no-size demo/size demo/text-size");
  EXPECT_EQ(joined(entry.missing_required_files), "demo/absent");
}

TEST_F(CommunityScan, TellsTheRegistryWhatItFound) {
  std::vector<NativeRegistryEntry> records;
  for (const std::string name : {"current", "repair", "incomplete", "unavailable", "unknown"}) {
    simulator_.install(name, name == "unknown" ? std::vector<std::string>() : std::vector<std::string>{"a", "b"});
    records.push_back({.installation_id = derive_installation_id(name, "", ""), .package_name = name});
  }
  simulator_.write("repair/a", "changed");
  fs::remove(simulator_.community / "repair/b");
  fs::remove(simulator_.community / "incomplete/b");
  fs::remove_all(simulator_.community / "unavailable");
  simulator_.write("Repair/manifest.json", "{}");  // another folder to the system, and nobody's record
  // Nothing tells what a copy that was taken over should hold.
  simulator_.install("adopted", {});
  records.push_back({.installation_id = "adopted", .package_name = "adopted", .integrity_state = "incomplete"});
  ASSERT_TRUE(replace_registry_records(simulator_.community, records));
  ASSERT_TRUE(replace_registry_records(
      simulator_.home.path(), {{.installation_id = derive_installation_id("x", "", ""), .package_name = "x"}}));
  const auto report = scan_community_folder({simulator_.token, {}});
  ASSERT_TRUE(report) << report.error().message;
  EXPECT_EQ(report->message, "6 folder(s) detected.");
  const auto registry = read_native_registry();
  for (const auto& entry : registry->document.entries) {
    const auto& name = entry.package_name;
    EXPECT_EQ(entry.integrity_state, name == "x" ? "unknown" : name == "adopted" ? "incomplete" : name);
    EXPECT_EQ(entry.checked_at, entry.package_name == "x" ? "" : report->scanned_at);
  }
}

TEST_F(CommunityScan, ADiskThatGoesMeanwhileCostsNoKnownState) {
  as_ordinary_user([&] {
    fs::create_directory(simulator_.home / "disk");
    for (const bool comes_back : {false, true}) {
      std::optional<Mount> disk;
      const auto connect = [&] { disk.emplace(simulator_.home / "disk", simulator_.community); };
      connect();
      simulator_.install("a", {"1", "2"});
      ASSERT_TRUE(replace_registry_records(
          simulator_.community, {{.installation_id = "a", .package_name = "a", .integrity_state = "unknown"}}));
      const Application application{.emit = [&](std::string_view, const std::string& payload) {
        if (disk) disk.reset();  // before the first file is read
        else if (comes_back && payload.contains(R"("progress":100)")) connect();
      }};
      const auto report = scan_community_folder({simulator_.token, {}}, "scan", &application);
      EXPECT_EQ(report ? "" : report.error().message,
                comes_back ? "" : "The selected Community target is not an available folder.");
      EXPECT_EQ(read_native_registry()->document.entries.front().integrity_state, comes_back ? "current" : "unknown");
    }
  });
}

TEST_F(CommunityScan, AnAddOnThatCannotBeReadKeepsItsKnownStateAndIsNamed) {
  as_ordinary_user([&] {
    std::vector<NativeRegistryEntry> records;
    std::vector<ScanPackageRequest> requested;
    for (const std::string name : {"folder", "manifest", "readable", "file"}) {
      simulator_.install(name, {"a", "b"});
      fs::remove(simulator_.community / name / "b");
      records.push_back({.installation_id = name, .package_name = name, .integrity_state = "current"});
      requested.push_back({"", name, {"a", "b"}});
    }
    ASSERT_TRUE(replace_registry_records(simulator_.community, records));
    const auto unreadable = {simulator_.community / "folder", simulator_.community / "manifest/talvena-install.json",
                             simulator_.community / "file/a"};
    for (const auto& path : unreadable) fs::permissions(path, fs::perms::none);
    const auto report = scan_community_folder({simulator_.token, requested});
    for (const auto& path : unreadable) fs::permissions(path, fs::perms::owner_all);
    const auto registry = read_native_registry();
    for (const auto& entry : registry->document.entries)
      EXPECT_EQ(entry.integrity_state, entry.package_name == "readable" ? "incomplete" : "current");
    for (const auto& entry : report->folders)
      EXPECT_EQ(joined(entry.missing_required_files), entry.name == "readable" ? "readable/b" : "");
    EXPECT_THAT(report->unreadable_folders, testing::UnorderedElementsAre("folder", "manifest", "file"));
  });
}

TEST_F(CommunityScan, CountsWhatItHasReadAndChangesNothingOnceCancelled) {
  simulator_.install("a", {"1", "2"});
  simulator_.write("mine/notes.txt", "");
  ASSERT_TRUE(replace_registry_records(simulator_.community, {{.installation_id = "a", .package_name = "a"}}));
  for (const bool cancelled : {true, false}) {
    InstallProgressEvent last;
    const Application application{.emit = [&](std::string_view, const std::string& payload) {
      last = parse_record<InstallProgressEvent>(payload).value();
      if (cancelled) ignore(cancel_install_operation("scan"), "its id is not empty");
    }};
    const auto report = scan_community_folder({simulator_.token, {}}, "scan", &application);
    forget_cancelled_operation("scan");
    EXPECT_EQ(report ? "" : report.error().message, cancelled ? "Operation cancelled by user." : "");
    EXPECT_EQ(last.files_processed, cancelled ? std::nullopt : std::optional<std::uint64_t>(2));
    EXPECT_EQ(read_native_registry()->document.entries.front().integrity_state, cancelled ? "unknown" : "current");
  }
}

}  // namespace
}  // namespace hub
