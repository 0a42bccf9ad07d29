// The pipelines with a handed-in authorisation, which needs no network.

#include <sys/stat.h>

#include <gmock/gmock.h>

#include <atomic>

#include "bundles/bundle_recovery.hpp"
#include "candidates/candidate_store.hpp"
#include "install/adoption.hpp"
#include "install/bundle_uninstall.hpp"
#include "install/package_uninstall.hpp"
#include "library/installed_addons.hpp"
#include "library/quarantine.hpp"
#include "operations/operation_journal.hpp"
#include "operations/package_recovery.hpp"
#include "operations/quarantine_folder.hpp"
#include "support/install_examples.hpp"
#include "support/installed_examples.hpp"
#include "support/ordinary_user.hpp"

namespace hub {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using testing::UnorderedElementsAre;

const std::string single = "example-scenery";

template <class T>
std::string outcome(const Result<T>& done) {
  return done ? "" : done.error().message;
}

class Engine : public testing::Test {
 protected:
  std::string install(const TestPackage& package, const Application* application = nullptr) {
    return outcome(CachedExample(package).install(community, application));
  }
  std::string adopt(const std::string& name) {
    return outcome(adopt_existing_addon({.addon_id = bundle_1.identity.addon_id,
                                         .version = "0.9",
                                         .package_name = name,
                                         .target_token = simulator.token}));
  }

  /// The text files in Community, and the temporary folders.
  Files texts() const {
    auto found = everything_in(community);
    std::erase_if(found, [](const auto& file) { return !file.first.ends_with(".txt") && file.first[0] != '.'; });
    return found;
  }
  Json manifest_of(const std::string& name) const {
    return read_optional_json_document(community / name / install_manifest_name).value();
  }
  void edit_manifest(const std::string& name, std::string_view from, std::string_view to) const {
    const auto file = community / name / install_manifest_name;
    auto text = read_file(file, 1 << 20).value();
    put_file(file, text.replace(text.find(from), from.size(), to));
  }

  /// The same add-on's package in another simulator's folder.
  void record_elsewhere(const std::string& name) const {
    auto entry = read_native_registry().value().document.entries.front();
    entry.package_name = name;
    entry.installation_id = derive_installation_id(entry.addon_id, "elsewhere", name);
    ASSERT_TRUE(replace_registry_records(simulator.home / "elsewhere", {entry}));
  }
  std::vector<std::string> recorded_packages() const {
    std::vector<std::string> names;
    const auto registry = read_native_registry().value();
    for (const auto& entry : registry.document.entries)
      names.push_back(entry.package_name + (entry.target_path == community ? "" : " elsewhere"));
    return names;
  }

  const InventedSimulator simulator{memory_folder(install_room)};
  const fs::path& community = simulator.community;
  const TestPackage single_1 = single_package("1.0.0", {{"a.txt", "1"}}),
                    single_2 = single_package("2.0.0", {{"a.txt", "2"}, {"new.txt", "2"}}),
                    bundle_1 = bundle_package("1.0.0", {{"A", {{"a.txt", "1"}}}, {"C", {{"c.txt", "1"}}}}),
                    bundle_2 =
                        bundle_package("2.0.0", {{"A", {{"a.txt", "2"}, {"new.txt", "2"}}}, {"B", {{"b.txt", "2"}}}});
};

TEST_F(Engine, ManifestsHaveTheirKeysInOrderAndRebuildTheRegistry) {
  simulator.write("adopted/a.txt", "");
  ASSERT_EQ(install(single_1) + install(bundle_1), "");
  ASSERT_EQ(adopt("adopted"), "");
  for (const auto& [name, count] : {std::pair(single, 29u), {"A", 31u}, {"adopted", 20u}}) {
    const auto manifest = manifest_of(name);
    EXPECT_EQ(manifest.if_object()->size(), count) << name;
    EXPECT_TRUE(std::ranges::is_sorted(*manifest.if_object(), {}, &Json::Member::key)) << name;
  }
  const auto registry = read_native_registry().value();
  ASSERT_EQ(registry.document.entries.size(), 4u);
  for (const auto& stored : registry.document.entries) {
    auto rebuilt = registry_entry_from_install_manifest({community, "Community", stored.target_token, "msfs-2024"},
                                                        stored.package_name, manifest_of(stored.package_name))
                       .value();
    rebuilt.checked_at = stored.checked_at;
    rebuilt.integrity_state = stored.package_name == "adopted" ? "unknown" : "current";
    EXPECT_EQ(write_record(rebuilt), write_record(stored));
  }
}

// The mount point of an unplugged disk may be writable.
TEST_F(Engine, CreatesNoCommunityFolderWhereItsDiskHasGone) {
  fs::remove_all(community.parent_path());
  for (const auto* package : {&single_1, &bundle_1})
    EXPECT_EQ(install(*package), "Community target is not an available folder.");
  EXPECT_FALSE(fs::exists(community.parent_path()));
}

TEST_F(Engine, InstallsAgainOverTheUsersFilesThatAnUninstallLeft) {
  ASSERT_EQ(install(single_1), "");
  simulator.write(single + "/NEW.txt", "mine");
  ASSERT_EQ(outcome(uninstall_package(community, single, {})), "");
  EXPECT_EQ(install(single_2), "Update would overwrite unmanaged user file: NEW.txt.");
  simulator.write(single + "/manifest.json", "{}");
  EXPECT_EQ(install(single_2), "Unregistered add-on: Update would overwrite unmanaged user file: NEW.txt.");
  fs::remove(community / single / "manifest.json");
  EXPECT_EQ(install(single_1), "");
  EXPECT_EQ(texts(), (Files{{single + "/a.txt", "1"}, {single + "/NEW.txt", "mine"}}));
}

/// As a copy to a full disk leaves it.
TEST_F(Engine, RepairsAnAddonWhoseManifestIsEmpty) {
  for (const auto& [package, name] : {std::pair(single_1, fs::path(single)), {bundle_1, "A"}}) {
    ASSERT_EQ(install(package), "");
    simulator.write(name / install_manifest_name, "");
    simulator.write(name / "a.txt", "tuned");
    simulator.write(name / "mine.txt", "mine");
    EXPECT_EQ(install(package), "");
    EXPECT_EQ(read_file(community / name / "mine.txt", 9), "mine");
    EXPECT_NE(read_file(community / name / "a.txt", 9), "tuned");
  }
  std::size_t kept = 0;
  for (const auto& [path, content] : everything_in(community.parent_path() / "_talvena-quarantine"))
    kept += content == "tuned";
  EXPECT_EQ(kept, 2u);
}

TEST_F(Engine, AnAdoptionCoversEveryFolderOfItsBundle) {
  for (const auto* path : {"A/a.txt", "A/mine.txt", "C/c.txt", "C/mine.txt"}) simulator.write(path, "by hand");
  EXPECT_EQ(install(bundle_1), "Update would overwrite unmanaged user file: a.txt.");
  ASSERT_EQ(adopt("C"), "");
  EXPECT_EQ(install(bundle_1), "");
  EXPECT_EQ(texts(), (Files{{"A/a.txt", "1"}, {"A/mine.txt", "by hand"}, {"C/c.txt", "1"}, {"C/mine.txt", "by hand"}}));
}

TEST_F(Engine, SetsAsideWhatItReplacesOfAnAdoptedCopy) {
  const auto put = [&](const std::string& name, const std::string& manifest, const Files& files) {
    simulator.write(name + "/manifest.json", manifest);
    for (const auto& [path, content] : files) simulator.write(fs::path(name) / path, content);
  };
  const auto quarantine = community.parent_path() / "_talvena-quarantine";
  const auto kept = [&] {
    std::vector<std::string> found;
    if (is_present(quarantine))
      for (const auto& [path, content] : everything_in(quarantine))
        if (path.ends_with(".txt")) found.push_back(path.substr(path.find('/') + 1) + ": " + content);
    fs::remove_all(quarantine);
    return found;
  };
  const struct {
    std::string version;
    Files files;
    std::vector<std::string> kept;
    std::string byte_order_mark = {};
  } cases[] = {
      {"1.9.0", {{"a.txt", "1"}, {"own/b.txt", "mine"}}, {"a.txt: 1", "own/b.txt: mine"}},
      {"1.0.0", {{"a.txt", "tuned"}, {"own/b.txt", "mine"}}, {"a.txt: tuned"}, "\xEF\xBB\xBF"},
      {"1.0.0", {{"a.txt", "1"}, {"own/b.txt", "mine"}}, {}},
  };
  for (const auto& [package, name] : {std::pair(single_1, single), {bundle_1, "A"}})
    for (const auto& copy : cases) {
      put(name, copy.byte_order_mark + manifest_json(copy.version), copy.files);
      ASSERT_EQ(adopt(name), "");
      EXPECT_EQ(install(package), "");
      EXPECT_EQ(kept(), copy.kept) << name << ' ' << copy.version;
      EXPECT_EQ(read_file(community / name / "a.txt", 9).value_or(""), "1");
      EXPECT_EQ(read_file(community / name / "own/b.txt", 9).value_or(""), "mine");
      EXPECT_EQ(install(package), "");
      EXPECT_THAT(kept(), IsEmpty()) << "the copy is the Hub's own now";
      for (const auto& folder : {name, std::string("C")}) fs::remove_all(community / folder);
    }
}

TEST_F(Engine, SetsAnAdoptedCopyAsideLaterWhenItCannotNow) {
  const auto quarantine = community.parent_path() / "_talvena-quarantine";
  for (const auto& [package, name] : {std::pair(single_1, single), {bundle_1, "A"}}) {
    simulator.write(name + "/a.txt", "tuned");
    ASSERT_EQ(adopt(name), "");
    set_change_hook([&](std::string_view, const fs::path& path) {
      return path.native().contains("_talvena-quarantine") ? EIO : 0;
    });
    EXPECT_EQ(install(package), "");
    set_change_hook(nullptr);
    EXPECT_FALSE(is_present(quarantine));
    EXPECT_TRUE(recover_interrupted_bundle_operations({{.path = community, .exists = true}}));
    EXPECT_TRUE(recover_interrupted_packages(community, [](const auto&) { return false; }));
    ASSERT_EQ(list_folder(quarantine)->size(), 1u) << name;
    EXPECT_EQ(read_file(quarantine / list_folder(quarantine)->front().name / "a.txt", 9).value_or(""), "tuned");
    fs::remove_all(quarantine);
  }
}

TEST_F(Engine, DropsAManifestThatCameWithThePayload) {
  for (const auto& [version, name] : {std::pair("1.0.0", "talvena-install.json"), {"2.0.0", "Talvena-Install.JSON"}}) {
    ASSERT_EQ(
        install(single_package(version, {{name, "{}"}})) + install(bundle_package(version, {{"A", {{name, "{}"}}}})),
        "");
    const auto registry = read_native_registry().value();
    for (const auto& entry : registry.document.entries) {
      const auto& package = entry.package_name;
      EXPECT_THAT(entry.managed_files,
                  ElementsAre(package + "/layout.json", package + "/manifest.json", package + "/talvena-install.json"));
      EXPECT_EQ(entry.managed_file_inventory.size(), 2u);
      EXPECT_EQ(everything_in(community / package).size(), 3u);
    }
  }
}

TEST_F(Engine, KeepsWhatTheUserChangesWhileAnUpdateIsPrepared) {
  for (const auto& [old_version, new_version, name] :
       {std::tuple(single_1, single_2, single), {bundle_1, bundle_2, "A"}}) {
    ASSERT_EQ(install(old_version), "");
    for (const auto* file : {"edited.txt", "deleted.txt"}) simulator.write(fs::path(name) / file, "before");
    const auto folder = community / name;

    auto expected = texts();
    expected[name + "/new.txt"] = "mine";
    const auto collide = on_stage("deploy", [&] { put_file(folder / "new.txt", "mine"); });
    EXPECT_EQ(install(new_version, &collide), "Update would overwrite unmanaged user file: new.txt.");
    EXPECT_EQ(texts(), expected);

    fs::remove(folder / "new.txt");
    const auto edit = on_stage("deploy", [&] {  // as an editor saves, and of the same size
      put_file(folder / "saved", "edited");
      fs::rename(folder / "saved", folder / "edited.txt");
    });
    EXPECT_EQ(install(new_version, &edit), "");
    EXPECT_EQ(read_file(folder / "edited.txt", 99).value_or(""), "edited");
    const auto add_and_delete = on_stage("deploy", [&] {
      put_file(folder / "edited.txt", "after");
      put_file(folder / "added.txt", "after");
      fs::remove(folder / "deleted.txt");
    });
    EXPECT_EQ(install(new_version, &add_and_delete), "");
    auto found = everything_in(folder);
    std::erase_if(found, [](const auto& file) { return file.first.ends_with(".json"); });
    EXPECT_EQ(found, (Files{{"a.txt", "2"}, {"added.txt", "after"}, {"edited.txt", "after"}, {"new.txt", "2"}}));
  }
}

TEST_F(Engine, AProgramGoesOnWritingToTheUsersFileThatItHasOpen) {
  const std::pair<std::string, std::function<std::string()>> cases[] = {
      {single, [&] { return install(single_2); }},
      {"A", [&] { return install(bundle_2); }},
      {"C", [&] { return install(bundle_2); }},  // the new version retires it
      {"A", [&] { return outcome(uninstall_bundle_package(community, "A", {})); }},
  };
  for (const auto& [name, operation] : cases) {
    ASSERT_EQ(install(single_1) + install(bundle_1), "");
    const auto log = community / name / "log.txt";
    auto writer = FileWriter::open(log, Opening::replace).value();
    ASSERT_TRUE(writer.write("before, "));
    EXPECT_EQ(operation(), "");
    ASSERT_TRUE(writer.write("after"));
    EXPECT_EQ(read_file(log, 99).value_or(""), "before, after") << name;
    for (const auto* folder : {"A", "B", "C"}) fs::remove_all(community / folder);
  }
}

// The library may be shared: another account's simulator reads it too.
TEST_F(Engine, InstallsWithTheUsualModesAndKeepsThoseOfTheUsersFolders) {
  const auto mode = [](const fs::path& path) { return static_cast<int>(fs::status(path).permissions()); };
  const auto usual = umask(022);
  for (const auto& [old_version, new_version, name] :
       {std::tuple(single_1, single_2, single), {bundle_1, bundle_2, "A"}}) {
    const auto folder = community / name;
    ASSERT_EQ(install(old_version), "");
    simulator.write(fs::path(name) / "own/mine.txt", "mine");
    fs::permissions(folder / "own", fs::perms::owner_all);
    ASSERT_EQ(install(new_version), "");
    EXPECT_EQ(mode(folder), 0755);
    for (const auto* const file : {"a.txt", "talvena-install.json"}) EXPECT_EQ(mode(folder / file), 0644) << file;
    EXPECT_EQ(mode(folder / "own"), 0700);
  }
  umask(usual);
}

TEST_F(Engine, ARefusedInstallChangesNothing) {
  ASSERT_EQ(install(single_1) + install(bundle_1), "");
  auto incomplete = single_2;
  incomplete.installation.insert(incomplete.installation.find(R"("manifest.json")"),
                                 R"("z.bgl", "A.TXT", "b/c.bgl", )");
  fs::create_directory(community / "rival");
  fs::create_directory_symlink(community / "rival", community / "linked");
  fs::create_directory_symlink("/unplugged", community / "dangling");
  const auto before = everything_in(community);
  const struct {
    const TestPackage& package;
    std::function<void(CachedExample&)> spoil;
    std::string refusal;
  } cases[] = {
      {single_2, [](auto& e) { e.request.package_name = "../up"; }, "Invalid package name."},
      {single_2, [](auto& e) { e.request.download_url.reset(); }, "No downloadable archive is linked to this addon."},
      {single_2, [](auto& e) { e.request.checksum[0] = 'S'; }, "Missing package SHA-256."},
      {single_2, [](auto& e) { e.request.package_name = "linked"; }, "Community subdirectory must be a real directory"},
      {single_2, [](auto& e) { e.request.package_name = "dangling"; },
       "Community subdirectory must be a real directory"},
      {single_2, [](auto& e) { e.request.package_name = "Example-Scenery"; },
       "The conflicting folder example-scenery differs"},
      {single_2, [](auto& e) { e.authorization.package_byte_size = 5; },
       "Signed package size mismatch. Expected 5, got"},
      {incomplete, [](auto&) {}, "Archive is missing required file(s): z.bgl, b/c.bgl."},
      {bundle_2,
       [](auto& e) {
         e.authorization.contract.conflicts = {{"rival", "Warning", "warning", ""},
                                               {"linked", "Link", "error", ""},
                                               {"RIVAL", "Other case", "error", ""},
                                               {"rival", "Rival", "error", "Why."}};
       },
       "Blocking signed conflict detected: Rival (rival). Why."},
      {bundle_2, [](auto& e) { e.request.format_version.reset(); },
       "Multi-package installation requires an explicit package profile."},
      {bundle_2, [](auto& e) { e.request.format_version = "TVPKG-2"; },
       "The bundle installer only accepts package profiles v2."},
  };
  for (const auto& [package, spoil, refusal] : cases) {
    CachedExample example(package);
    spoil(example);
    const auto refused = example.install(community);
    ASSERT_FALSE(refused) << refusal;
    EXPECT_THAT(refused.error().message, StartsWith(refusal));
    EXPECT_EQ(everything_in(community), before) << refusal;
  }
}

TEST_F(Engine, KeepsTheBackupWhenACopiedPackageTakesItsPlaceAndTheRollbackFails) {
  ASSERT_EQ(install(single_1), "");
  simulator.write(single + "/mine.txt", "mine");
  const auto before = texts();
  set_change_hook([&](std::string_view what, const fs::path& path) {
    if (what == "move" && path == community / single) put_file(path / install_manifest_name, "{}");
    return path.native().contains("_talvena-quarantine") ? EIO : 0;
  });
  EXPECT_THAT(install(single_2), testing::HasSubstr("Rollback also failed"));
  set_change_hook(nullptr);
  ASSERT_TRUE(recover_interrupted_packages(community, [](const auto&) { return false; }));
  EXPECT_EQ(texts(), before);
}

TEST_F(Engine, RecoversAFailedRollbackBeforeTheNextOperation) {
  for (const auto& [next, left] :
       {std::pair<std::function<std::string()>, std::size_t>{[&] { return install(single_2); }, 3},
        {[&] { return install(bundle_package("2.0.0", {{single, {{"a.txt", "2"}}}})); }, 2},
        {[&] { return outcome(uninstall_package(community, single, {})); }, 1}}) {
    ASSERT_EQ(install(single_1), "");
    simulator.write(single + "/mine.txt", "mine");
    set_change_hook([&](std::string_view what, const fs::path& path) {
      return what == "move" && path == community / single ? EIO : 0;
    });
    EXPECT_THAT(install(single_2), testing::HasSubstr("Rollback also failed"));
    set_change_hook(nullptr);
    EXPECT_EQ(next(), "");
    const auto found = texts();
    EXPECT_EQ(found.size(), left);
    EXPECT_TRUE(found.contains(single + "/mine.txt"));
    fs::remove_all(community / single);
  }
}

TEST_F(Engine, ADiskThatFillsMeanwhileLeavesTheOldVersion) {
  as_ordinary_user([&] {
    SmallDisk packages(community, 513 << 20), data(simulator.home / "local");
    ASSERT_EQ(install(single_1) + install(bundle_1), "");
    for (const auto& name : {single, std::string("C")}) simulator.write(name + "/mine.txt", "mine");
    const auto before = everything_in(community);
    const auto expect_no_space = [&](const TestPackage& package, const Application& application) {
      EXPECT_EQ(classify_operation_error(install(package, &application)).code, "insufficient_disk_space");
      EXPECT_EQ(everything_in(community), before);
    };
    for (const auto& package : {single_2, bundle_2}) {
      expect_no_space(package, on_stage("deploy", [&] { data.fill(); }));
      data.free();
    }
    packages.fill();
    expect_no_space(single_2, on_stage("none", {}));
    packages.free();
    expect_no_space(single_2, on_stage("manifest", [&] { packages.fill(); }));

    packages.free();
    ASSERT_TRUE(change_native_registry([](NativeRegistry& registry) {
      for (auto& entry : registry.document.entries) entry.integrity_state = "repair";
      return true;
    }));
    set_change_hook([&](std::string_view, const fs::path& path) {
      if (path.filename().native().starts_with("installed.")) data.fill();
      return 0;
    });
    EXPECT_EQ(install(single_2), "") << "the update stands";
    set_change_hook(nullptr);
    const auto updated = get_installed_addons().value().back();
    EXPECT_EQ(updated.version + ' ' + updated.integrity_state, "2.0.0 unknown");
    EXPECT_EQ(outcome(uninstall_package(community, single, {})), "");
    EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", {})), "");
    EXPECT_EQ(texts(), (Files{{single + "/mine.txt", "mine"}, {"C/mine.txt", "mine"}}));
    EXPECT_THAT(get_installed_addons().value(), IsEmpty());
  });
}

TEST_F(Engine, SucceedsWhenAFileOfABackupCannotBeDeleted) {
  ASSERT_EQ(install(single_1) + install(bundle_1), "");
  set_change_hook([](std::string_view what, const fs::path& path) {
    return what == "remove" && path.filename() == "a.txt" && path.native().contains("/.talvena-") ? EACCES : 0;
  });
  EXPECT_EQ(install(single_2) + install(bundle_2), "");
  EXPECT_EQ(outcome(uninstall_package(community, single, {})), "");
  set_change_hook(nullptr);
  auto kept = everything_in(community.parent_path() / "_talvena-quarantine");
  std::erase_if(kept, [](const auto& file) { return file.second == "(folder)"; });
  EXPECT_EQ(kept.size(), 3u);
  for (const auto& [path, content] : kept) EXPECT_TRUE(path.ends_with("/a.txt")) << path;
}

TEST_F(Engine, KeepsEditsInCommunityWhereTheQuarantineIsALink) {
  const auto quarantine = community.parent_path() / "_talvena-quarantine";
  for (const bool updates : {true, false}) {
    fs::remove(quarantine);
    fs::create_directory_symlink(updates ? simulator.home.path() : "/unplugged", quarantine);
    ASSERT_EQ(install(single_1), "");
    simulator.write(single + "/a.txt", "tuned");
    quarantine_paths().clear();
    EXPECT_EQ(updates ? install(single_2) : outcome(uninstall_package(community, single, {})), "");
    ASSERT_EQ(quarantine_paths().size(), 1u);
    EXPECT_EQ(read_file(fs::path(quarantine_paths()[0]) / "a.txt", 9).value_or(""), "tuned");
    EXPECT_THAT(everything_in(community), testing::Each(testing::Key(testing::Not(StartsWith(".talvena-")))));
  }
}

// As another user's Hub leaves it. A mount point cannot be removed either.
TEST_F(Engine, StagingThatCannotBeRemovedBlocksNothing) {
  as_ordinary_user([&] {
    const auto staging = [](const std::string& name) {
      return fmt::format("{}-{}-20260115100000250-0", installing_prefix, name);
    };
    const Mount of_single(community / staging(single)), of_bundle(community / staging("A"));
    for (const auto& package : {single_1, single_2, bundle_1, bundle_2}) EXPECT_EQ(install(package), "");
    EXPECT_EQ(outcome(uninstall_package(community, single, {})), "");
    EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", {})), "");
    EXPECT_EQ(everything_in(community).size(), 2u);
  });
}

TEST_F(Engine, RefusesAPackageInWhichSomethingIsMounted) {
  as_ordinary_user([&] {
    ASSERT_EQ(install(single_1) + install(bundle_1), "");
    for (const auto& name : {single, std::string("C")}) {
      const auto disk = community / name / "my disk";
      simulator.write(disk / "livery.txt", "mine");
      const auto before = everything_in(community);
      const Mount mount(disk);
      const auto& update = name == single ? single_2 : bundle_2;
      const auto uninstall = name == single ? uninstall_package : uninstall_bundle_package;
      for (const auto& refusal : {install(update), outcome(uninstall(community, name, {}))})
        EXPECT_THAT(refusal, testing::AllOf(testing::HasSubstr(disk.native()), testing::HasSubstr("est monté")));
      EXPECT_EQ(everything_in(community), before);
    }
  });
}

TEST_F(Engine, NothingOldReturnsWhenTheDiskVanishesWhileABackupIsDeleted) {
  const auto uninstall_single = [&] { return outcome(uninstall_package(community, single, {})); };
  const auto uninstall_bundle = [&] { return outcome(uninstall_bundle_package(community, "A", {})); };
  const struct {
    const TestPackage& installed;
    std::function<std::string()> interrupted, next;
    Files left;
  } cases[] = {
      {single_1, [&] { return install(single_2); }, uninstall_single, {}},
      {single_1,
       uninstall_single,
       [&] { return install(single_2); },
       {{single + "/a.txt", "2"}, {single + "/new.txt", "2"}}},
      {bundle_1, [&] { return install(bundle_2); }, uninstall_bundle, {}},
      {bundle_1, uninstall_bundle, [] { return ""; }, {}},
  };
  for (const auto& [installed, interrupted, next, left] : cases) {
    ASSERT_EQ(install(installed), "");
    std::atomic<bool> unplugged = false;
    set_change_hook([&](std::string_view what, const fs::path& path) {
      if (what == "remove" && path.native().contains("/.talvena-")) unplugged = true;
      return unplugged && path.native().contains("/Packages/") ? EIO : 0;
    });
    EXPECT_EQ(interrupted(), "");
    set_change_hook(nullptr);
    EXPECT_TRUE(unplugged);
    EXPECT_EQ(next(), "");
    EXPECT_TRUE(recover_interrupted_bundle_operations({{.path = community, .exists = true}}));
    EXPECT_TRUE(recover_interrupted_packages(community, [](const auto&) { return false; }));
    EXPECT_EQ(texts(), left);
    fs::remove_all(community / single);
  }
}

TEST_F(Engine, ChangesNothingWhileAnotherHubIsAtWorkInTheFolder) {
  ASSERT_EQ(install(single_1) + install(bundle_1), "");
  simulator.write("by hand/a.txt", "mine");
  simulator.write(".talvena-installing-A-20260101000000000-0/a.txt", "the other Hub's");
  const auto before = everything_in(community);
  const auto other = hold_as_another_hub(community);
  const std::string refused = "Another operation is already running in this Community folder.";
  EXPECT_EQ(install(single_2), refused);
  EXPECT_EQ(install(bundle_2), refused);
  EXPECT_EQ(adopt("by hand"), refused);
  EXPECT_EQ(outcome(uninstall_package(community, single, {})), refused);
  EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", {})), refused);
  EXPECT_EQ(outcome(quarantine_community_folder({"A", simulator.token})), refused);
  EXPECT_EQ(everything_in(community), before);
}

TEST_F(Engine, AdoptsNothingThatAReviewersTestHasTakenMeanwhile) {
  simulator.write("by hand/a.txt", "mine");
  const std::string id = "20000000-0000-4000-8000-000000000001";
  const ReviewerCandidateTestState test{.native_run_id = id,
                                        .candidate_id = id,
                                        .addon_id = id,
                                        .addon_version_id = id,
                                        .package_name = "by hand",
                                        .target_simulator_id = "msfs-2024",
                                        .target_token = simulator.token,
                                        .target_path = community,
                                        .checkpoint = "baseline-capture-intent"};
  bool begun = false;
  set_change_hook([&](std::string_view, const fs::path& path) {
    if (path.filename() != "by hand" || std::exchange(begun, true)) return 0;
    return write_reviewer_state(test) ? 0 : EIO;
  });
  EXPECT_THAT(adopt("by hand"), StartsWith("Cette installation appartient à une session du canal privé."));
  set_change_hook(nullptr);
  EXPECT_TRUE(begun);
  EXPECT_FALSE(is_present(community / "by hand" / install_manifest_name));
}

TEST_F(Engine, UninstallsNothingThroughALinkThatAnotherUserPutsThereMeanwhile) {
  const fs::path secrets = simulator.home / "secrets", folder = community / single / "data";
  ASSERT_EQ(install(single_package("1.0.0", {{"data/a.txt", "1"}, {"data/b.txt", "1"}})), "");
  for (const auto* name : {"a.txt", "b.txt"}) put_file(secrets / name, "the user's");
  const auto before = everything_in(secrets);
  set_change_hook([&](std::string_view what, const fs::path& path) {
    if (what != "move" || path.filename() != "a.txt" || fs::is_symlink(folder)) return 0;
    fs::rename(folder, community / single / "aside");
    fs::create_directory_symlink(secrets, folder);
    return 0;
  });
  EXPECT_NE(outcome(uninstall_package(community, single, {})), "");
  set_change_hook(nullptr);
  EXPECT_EQ(everything_in(secrets), before);
}

// A download may be paused for hours.
TEST_F(Engine, LeavesTheFolderToOthersDuringADownload) {
  for (const auto& package : {single_1, bundle_1})
    for (const auto& [stage, held] : {std::pair("cache", false), {"deploy", true}}) {
      const auto look = on_stage(stage, [&] { EXPECT_EQ(is_held(community), held) << stage; });
      EXPECT_EQ(install(package, &look), "");
      EXPECT_FALSE(is_held(community));
    }
}

TEST_F(Engine, OtherDocumentationOfTheSameVersionRollsTheBundleBack) {
  ASSERT_EQ(install(bundle_1), "");
  record_elsewhere("A");
  const auto before = everything_in(community);
  const auto records = read_native_registry().value().document.entries;
  EXPECT_EQ(install(bundle_package("1.0.0", {{"A", {{"a.txt", "other"}}}})),
            "Creator documentation for this add-on version already exists with a different signed identity.");
  EXPECT_EQ(everything_in(community), before);
  EXPECT_EQ(read_native_registry().value().document.entries, records);
}

TEST_F(Engine, RetiresOnlyItsOwnInstallation) {
  ASSERT_EQ(install(bundle_1), "");
  record_elsewhere("C");
  edit_manifest("C", R"("installationId": ")", R"("installationId": "other)");
  EXPECT_EQ(install(bundle_2), "Refusing to retire bundle package with a different local identity: C.");
  fs::remove_all(community / "C");
  EXPECT_EQ(install(bundle_2), "");
  EXPECT_THAT(recorded_packages(), UnorderedElementsAre("A", "B", "C elsewhere"));
}

TEST_F(Engine, SetsARetiredPackageWithAnEmptyManifestAsideAsAWhole) {
  ASSERT_EQ(install(bundle_1), "");
  simulator.write(fs::path("C") / install_manifest_name, "");
  simulator.write("C/mine.txt", "mine");
  quarantine_paths().clear();
  EXPECT_EQ(install(bundle_2), "");
  EXPECT_THAT(recorded_packages(), UnorderedElementsAre("A", "B"));
  EXPECT_FALSE(is_present(community / "C"));
  ASSERT_EQ(quarantine_paths().size(), 1u);
  EXPECT_EQ(read_file(fs::path(quarantine_paths()[0]) / "mine.txt", 9).value_or(""), "mine");
}

TEST_F(Engine, StopsWhenTheBundleGainsAPackageWhileItTakesItsLocks) {
  ASSERT_EQ(install(bundle_1), "");
  auto unlocked = read_native_registry().value().document.entries.front();
  unlocked.package_name = unlocked.installation_id = "Z";
  set_change_hook([&](std::string_view, const fs::path& path) {
    if (path.native().ends_with("/C/operation.lock")) ignore(replace_registry_records(community, {unlocked}), "");
    return 0;
  });
  EXPECT_EQ(install(bundle_2),
            "The installed bundle topology changed while its update locks were acquired; retry the operation.");
  set_change_hook(nullptr);
}

TEST_F(Engine, AnUpdateReplacesWhatTheAddonHadElsewhere) {
  const auto community_2024 = community.parent_path() / "Community2024", other_simulator = simulator.home / "Community";
  for (const auto& folder : {community_2024, other_simulator}) fs::create_directory(folder);
  auto renamed = single_package("1.0.0", {{"a.txt", "1"}}, "old-name"), next = single_2, moved = single_2;
  for (auto* package : {&renamed, &next, &moved}) package->identity.addon_id = bundle_1.identity.addon_id;
  moved.installation.insert(moved.installation.find(R"(-community"])") + 10, "2024");
  const struct {
    const fs::path& old_place;
    const TestPackage &old, &update;
    const fs::path& place;
    std::vector<std::string> replaced;
  } cases[] = {
      {community, renamed, next, community, {"Community/old-name"}},
      {community, bundle_1, next, community, {"Community/A", "Community/C"}},
      {community, renamed, moved, community_2024, {"Community/old-name"}},
      {other_simulator, renamed, next, community, {}},
  };
  for (const auto& [old_place, old, update, place, replaced] : cases) {
    ASSERT_EQ(outcome(CachedExample(old).install(old_place)), "");
    auto expected = everything_in(old_place);
    for (const auto& folder : replaced) {
      std::erase_if(expected, [&](const auto& file) { return ("Community/" + file.first).starts_with(folder + '/'); });
      put_file(old_place.parent_path() / folder / "mine.txt", "mine");
      expected[folder.substr(folder.find('/') + 1) + "/mine.txt"] = "mine";
    }
    const auto install_update = [&] {
      std::vector<std::string> remaining;
      EXPECT_EQ(outcome(CachedExample(update).install(place, nullptr, &remaining)), "");
      EXPECT_TRUE(is_file(place / single / "new.txt"));
      return remaining;
    };
    set_change_hook([](std::string_view what, const fs::path& path) {
      return what == "create folder" && path.native().contains(uninstall_prefix) ? EIO : 0;
    });
    EXPECT_EQ(install_update(), replaced);
    set_change_hook(nullptr);
    EXPECT_THAT(install_update(), IsEmpty()) << "the next update finishes";
    fs::remove_all(place / single);
    EXPECT_EQ(everything_in(old_place), expected);
    fs::remove_all(old_place);
    fs::create_directory(old_place);
  }
}

TEST_F(Engine, AnInstallNamesTheUsersCopyInTheOtherCommunityFolder) {
  const auto copy = community.parent_path() / "Community2024/Example-Scenery";
  put_file(copy / "manifest.json", "{}");
  const auto install_beside = [&] {
    std::vector<std::string> remaining;
    EXPECT_EQ(outcome(CachedExample(single_1).install(community, nullptr, &remaining)), "");
    return remaining;
  };
  EXPECT_THAT(install_beside(), ElementsAre("Community2024/Example-Scenery"));
  put_file(copy / install_manifest_name, R"({"id":"another add-on"})");
  EXPECT_THAT(install_beside(), IsEmpty());
}

TEST_F(Engine, AnUpdateStaysWhereOneFolderHasTwoPaths) {
  as_ordinary_user([&] {
    const Mount second_path(community, community.parent_path() / "Community2024");
    ASSERT_EQ(install(single_1), "");
    ASSERT_EQ(get_installed_addons().value().size(), 2u);
    std::vector<std::string> remaining;
    EXPECT_EQ(outcome(CachedExample(single_2).install(community, nullptr, &remaining)), "");
    EXPECT_THAT(remaining, IsEmpty());
    EXPECT_TRUE(is_file(community / single / "new.txt"));
  });
}

TEST_F(Engine, UninstallsOnlyTheNamedInstallationAndOnlyItsFiles) {
  ASSERT_EQ(
      install(single_package("1.0.0", {{"deep/café.txt", "1"}, {"gone.txt", "1"}, {"in/a.txt", "1"}, {"z.txt", "1"}})),
      "");
  const auto folder = community / single;
  const auto id = *manifest_of(single).find<std::string>("installationId");
  EXPECT_EQ(outcome(uninstall_package(community, single, "other")),
            "The requested installation identity does not match this package target.");

  fs::remove(folder / "gone.txt");
  fs::rename(folder / "deep/café.txt", folder / "deep/Cafe\u0301.txt");
  fs::remove(folder / "z.txt");
  simulator.write(single + "/z.txt/mine.txt", "mine");
  edit_manifest(single, "installationId", "derived");
  const auto before = everything_in(community);
  EXPECT_EQ(outcome(uninstall_package(community, single, id)),
            "Refusing to uninstall unsupported managed entry: z.txt.");
  EXPECT_EQ(everything_in(community), before);

  fs::remove_all(folder / "z.txt");
  const auto outside = community.parent_path() / "outside";
  fs::rename(folder / "in", outside);
  fs::create_directory_symlink(outside, folder / "in");
  EXPECT_THAT(outcome(uninstall_package(community, single, id)), StartsWith("Community subdirectory must be a real"));
  EXPECT_EQ(list_folder(outside)->size(), 1u);

  fs::remove(folder / "in");
  fs::rename(outside, folder / "in");
  EXPECT_EQ(outcome(uninstall_package(community, single, id)), "");
  EXPECT_THAT(everything_in(community), IsEmpty());
  EXPECT_EQ(outcome(uninstall_package(community, single, "gone already")), "");
}

// With the same size and the same inode, only the modification time tells of it.
TEST_F(Engine, KeepsAFileThatIsSavedRightBeforeItsUninstallMovesIt) {
  const auto disk_time = [clock = simulator.home / "clock"] {
    put_file(clock);
    return inspect(clock).value().modified;
  };
  // Files that are as old as the install manifest are read in any case.
  const auto wait = on_stage(
      "manifest", [&] { EXPECT_TRUE(eventually([&, unpacked = disk_time()] { return disk_time() > unpacked; })); });
  ASSERT_EQ(install(single_1, &wait), "");
  const auto file = community / single / "a.txt";
  set_change_hook([&](std::string_view what, const fs::path& path) {
    if (what == "move from" && path == file) put_file(file, "2");
    return 0;
  });
  quarantine_paths().clear();
  EXPECT_EQ(outcome(uninstall_package(community, single, {})), "");
  set_change_hook(nullptr);
  ASSERT_EQ(quarantine_paths().size(), 1u);
  EXPECT_EQ(read_file(fs::path(quarantine_paths()[0]) / "a.txt", 9).value_or(""), "2");
}

TEST_F(Engine, UninstallsOnlyTheNamedBundleInstallation) {
  ASSERT_EQ(install(bundle_1), "");
  record_elsewhere("A");
  EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", "other")),
            "The requested installation identity does not match this bundle target.");
  EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", manifest_of("A").text("installationId"))), "");
  EXPECT_THAT(everything_in(community), IsEmpty());
  EXPECT_THAT(recorded_packages(), ElementsAre("A elsewhere"));
}

TEST_F(Engine, UninstallsABundleThatHasLostAFolder) {
  ASSERT_EQ(install(bundle_1), "");
  fs::remove_all(community / "C");
  const auto before = everything_in(community);
  set_change_hook([](std::string_view what, const fs::path& path) {
    return what == "move" && path.native().contains(uninstall_prefix) ? EIO : 0;
  });
  EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", {})),
            "Unable to stage bundle uninstall: Input/output error (os error 5)");
  set_change_hook(nullptr);
  EXPECT_EQ(everything_in(community), before);
  EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", {})), "");
  EXPECT_THAT(everything_in(community), IsEmpty());
  EXPECT_THAT(recorded_packages(), IsEmpty());
}

TEST_F(Engine, UninstallsABundleAroundAFolderThatBelongsToSomethingElseByNow) {
  auto other = bundle_package("1.0.0", {{"B", {{"b.txt", "other"}}}, {"C", {{"c.txt", "other"}}}});
  other.identity.addon_id = single_1.identity.addon_id;
  auto next = single_package("2.0.0", {{"c.txt", "2"}}, "C");
  next.identity.addon_id = bundle_1.identity.addon_id;
  const struct {
    std::function<std::string()> take_over;
    Files left;
    std::size_t recorded;
  } cases[] = {
      {[&] {  // as when the user has copied one of its folders in again
         fs::remove(community / "C" / install_manifest_name);
         return adopt("C");
       },
       {{"C/c.txt", "1"}},
       1},
      {[&] { return install(other); }, {{"B/b.txt", "other"}, {"C/c.txt", "other"}}, 2},
      {[&] {  // the bundle has become a single package, and the old version could not be removed
         set_change_hook([](std::string_view what, const fs::path& path) {
           return what == "create folder" && path.native().contains(uninstall_prefix) ? EIO : 0;
         });
         const auto installed = install(next);
         set_change_hook(nullptr);
         return installed;
       },
       {{"C/c.txt", "2"}},
       1},
  };
  as_ordinary_user([&] {
    SmallDisk data(simulator.home / "local");
    for (const auto& [take_over, left, recorded] : cases)
      for (const bool is_full : {false, true}) {
        ASSERT_EQ(install(bundle_1), "");
        ASSERT_EQ(take_over(), "");
        const auto record = find_registry_entries_for_addon_target("", community, {"C"}).value();
        if (is_full) data.fill();
        EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", {})), "");
        EXPECT_EQ(texts(), left);
        EXPECT_EQ(find_registry_entries_for_addon_target("", community, {"C"}).value(), record);
        EXPECT_EQ(get_installed_addons().value().size(), recorded);
        data.free();
        for (const auto* const name : {"B", "C"}) fs::remove_all(community / name);
      }
  });
}

TEST_F(Engine, UninstallsNothingOfABundleThatIsDamaged) {
  const auto edit = [&](const char* name, const char* from, const char* to) {
    return [=, this] { edit_manifest(name, from, to); };
  };
  const std::pair<std::function<void()>, std::string_view> cases[] = {
      {edit("A", "{", ""), "Bundle install manifest is unavailable."},
      {edit("A", "bundlePackageNames", "x"), "Install manifest does not describe a bundle."},
      {edit("A", R"("A",)", R"("a",)"), "Bundle package list does not include the requested package."},
      {edit("A", R"("A",)", R"("A", "../up",)"), "Invalid package name."},
      {edit("C", "{", ""), "Bundle package manifest is missing: C."},
  };
  for (const auto& [spoil, refusal] : cases) {
    for (const auto* name : {"A", "C"}) fs::remove_all(community / name);
    ASSERT_EQ(install(bundle_1), "");
    spoil();
    const auto before = everything_in(community);
    EXPECT_EQ(outcome(uninstall_bundle_package(community, "A", {})), refusal);
    EXPECT_EQ(everything_in(community), before) << refusal;
  }
}

}  // namespace
}  // namespace hub
