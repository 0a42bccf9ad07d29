// Every operation of the engine is ended at each of its changes to the disk, and each change fails once.

#include <gmock/gmock.h>

#include "install/adoption.hpp"
#include "install/bundle_uninstall.hpp"
#include "install/package_uninstall.hpp"
#include "library/installed_addons.hpp"
#include "shell/start_up.hpp"
#include "simulators/community_targets.hpp"
#include "support/install_examples.hpp"
#include "support/kill_loop.hpp"

namespace hub {
namespace {

using State = std::vector<std::string>;
using Step = std::function<Result<void>(const fs::path& community)>;

/// Makes `data` the user's profile, and answers its Community folder.
fs::path enter_profile(const fs::path& data) {
  setenv("LOCALAPPDATA", data.c_str(), 1);
  setenv("APPDATA", data.c_str(), 1);
  return data / "Microsoft Flight Simulator 2024/Packages/Community";
}

/// The add-on's and the user's files, the listing, the manuals, and whatever is left aside.
State state_of(const fs::path& data) {
  const auto community = enter_profile(data);
  State state;
  const auto listed = get_installed_addons();
  EXPECT_TRUE(listed) << listed.error().message;
  for (const auto& entry : listed.value_or(std::vector<NativeRegistryEntry>()))
    state.push_back(fmt::format("listed {} {}", entry.package_name, entry.version));
  for (const auto& [path, content] : everything_in(community)) {
    if (path.starts_with('.')) state.push_back("left " + path);
    else if (path.ends_with(".txt")) state.push_back(path + ": " + content);
    else if (path.ends_with("/manifest.json")) state.push_back(path);
  }
  for (const auto& [path, content] : everything_in(data)) {
    if (path.contains(".talvena-staging/") || path.ends_with("journal.json") ||
        (path.contains("/installed.") && path.ends_with(".tmp")))
      state.push_back("left " + path);
    else if (path.ends_with("/manual.txt")) state.push_back(content);
    else if (path.contains("/_talvena-quarantine/") && content == "tuned") state.push_back("kept tuned");
  }
  return state;
}

Step installing(const TestPackage& package) {
  return [example = CachedExample(package)](const fs::path& community) { return example.install(community); };
}

/// Runs the step, then the user puts a file into each of these packages.
Step with_user_files(Step step, std::vector<std::string> packages) {
  return [=](const fs::path& community) -> Result<void> {
    TRY(step(community));
    for (const auto& name : packages) put_file(community / name / "mine/notes.txt", "mine");
    return {};
  };
}

/// Runs the step, then the user edits this file of the Hub's. Neither its size nor its time of modification changes.
Step with_edit(Step step, const std::string& path) {
  return [=](const fs::path& community) -> Result<void> {
    TRY(step(community));
    const auto modified = fs::last_write_time(community / path);
    put_file(community / path, "tuned");
    fs::last_write_time(community / path, modified);
    return {};
  };
}

/// The user copies an add-on in by hand, and adds it to the Hub.
Step with_adopted_copy(const std::string& name, const std::string& version, const std::string& file) {
  return [=](const fs::path& community) -> Result<void> {
    put_file(community / name / "manifest.json", manifest_json(version));
    put_file(community / name / file, "tuned");
    TRY(adopt_existing_addon({.addon_id = "10000000-0000-4000-8000-000000000003",
                              .version = version,
                              .package_name = name,
                              .target_token = compute_community_target_token("msfs-2024", community.native())}));
    return {};
  };
}

const Step nothing = [](const fs::path&) { return Result<void>(); };

/// Starts the Hub while an empty mount point stands in Community's place.
Result<void> start_without_disk(const fs::path& data) {
  const auto community = enter_profile(data), disk = data / "disk";
  fs::rename(community, disk);
  fs::create_directory(community);
  const auto started = recover_at_start_up();
  const auto listed = get_installed_addons();
  EXPECT_THAT(listed.value_or(std::vector<NativeRegistryEntry>()), testing::IsEmpty());
  fs::remove(community);
  fs::rename(disk, community);
  return started;
}

/// After the next start and one listing, all is as `set_up` left it or as `after` says. So it is when Community's disk
/// is absent at the next start, and back at the one after it. With `next`, which the user does after the start, it is
/// as `after` says in any case.
void survive(const Step& set_up, const Step& operation, const State& after, std::size_t one_pair_in,
             const Step& next = {}) {
  as_ordinary_user([&] {
    const SmallDisk disk(memory_folder(), install_room);
    const auto prepare = [&](const fs::path& data) {
      fs::create_directories(enter_profile(data));
      const auto done = set_up(enter_profile(data));
      ASSERT_TRUE(done) << done.error().message;
    };
    const TemporaryFolder untouched(memory_folder());
    prepare(untouched.path());
    const auto before = state_of(untouched.path());
    CrashScenario scenario{.prepare = prepare,
                           .operation = [&](const fs::path& data) { return operation(enter_profile(data)); },
                           .recovery = [&](const fs::path& data) -> Result<void> {
                             TRY(recover_at_start_up());
                             return next ? next(enter_profile(data)) : Result<void>();
                           },
                           .check =
                               [&](const fs::path& data, Ending ending) {
                                 const auto& other = next || ending == Ending::succeeded ? after : before;
                                 EXPECT_THAT(state_of(data), testing::AnyOf(after, other));
                               },
                           .one_pair_in = one_pair_in,
                           .uses_quarantine = std::ranges::find(after, "kept tuned") != after.end()};
    survive_every_interruption(scenario);
    scenario.recovery = [start = scenario.recovery](const fs::path& data) -> Result<void> {
      TRY(start_without_disk(data));
      return start(data);
    };
    scenario.one_pair_in *= 7;
    survive_every_interruption(scenario);
  });
}

class InterruptedEngine : public testing::Test {
 protected:
  TemporaryFolder cache;
  ScopedVariable cache_variable{"TALVENA_HUB_CACHE_DIR", cache.path().c_str()};

  const Step single_1 = installing(single_package("1.0.0", {{"data/a.txt", "1"}, {"gone.txt", "1"}})),
             single_2 = installing(single_package("2.0.0", {{"data/a.txt", "2"}})),
             bundle_1 = installing(bundle_package("1.0.0", {{"A", {{"a.txt", "1"}}}, {"C", {{"c.txt", "1"}}}})),
             bundle_2 = installing(bundle_package("2.0.0", {{"A", {{"a.txt", "2"}}}, {"B", {{"b.txt", "2"}}}}));
};

TEST_F(InterruptedEngine, FirstInstall) {
  survive(nothing, single_2,
          {"listed example-scenery 2.0.0", "example-scenery/data/a.txt: 2", "example-scenery/manifest.json"}, 5);
}

TEST_F(InterruptedEngine, UpdateWhileTheUserSavesAFile) {
  const CachedExample example(single_package("2.0.0", {{"data/a.txt", "2"}}));
  const auto update = [&](const fs::path& community) {
    const auto save =
        on_stage("deploy", [&] { fs::last_write_time(community / "example-scenery/mine/notes.txt", {}); });
    return example.install(community, &save);
  };
  survive(with_user_files(single_1, {"example-scenery"}), update,
          {"listed example-scenery 2.0.0", "example-scenery/data/a.txt: 2", "example-scenery/manifest.json",
           "example-scenery/mine/notes.txt: mine"},
          13);
}

TEST_F(InterruptedEngine, UpdateUnderAnotherName) {
  survive(with_user_files(installing(single_package("1.0.0", {{"a.txt", "1"}}, "old-name")), {"old-name"}), single_2,
          {"listed example-scenery 2.0.0", "example-scenery/data/a.txt: 2", "example-scenery/manifest.json",
           "old-name/mine/notes.txt: mine"},
          41, single_2);
}

TEST_F(InterruptedEngine, UpdateOfAnEditedPackage) {
  const auto first = installing(single_package("1.0.0", {{"data/a.txt", "first"}}));
  survive(
      with_edit(first, "example-scenery/data/a.txt"), single_2,
      {"listed example-scenery 2.0.0", "example-scenery/data/a.txt: 2", "example-scenery/manifest.json", "kept tuned"},
      13);
}

TEST_F(InterruptedEngine, UninstallOfAnEditedPackage) {
  const auto first = installing(single_package("1.0.0", {{"data/a.txt", "first"}, {"b.txt", "1"}}));
  survive(
      with_edit(first, "example-scenery/data/a.txt"),
      [](const fs::path& community) { return uninstall_package(community, "example-scenery", {}); }, {"kept tuned"},
      13);
}

TEST_F(InterruptedEngine, BundleUpdateThatRetiresAnEditedPackage) {
  const auto first = installing(bundle_package("1.0.0", {{"A", {{"a.txt", "1"}}}, {"C", {{"c.txt", "first"}}}}));
  survive(with_edit(first, "C/c.txt"), bundle_2,
          {"listed A 2.0.0", "listed B 2.0.0", "A/a.txt: 2", "A/manifest.json", "B/b.txt: 2", "B/manifest.json",
           "kept tuned", "The manual of 2.0.0"},
          67);
}

TEST_F(InterruptedEngine, BundleUninstallOfAnEditedPackage) {
  const auto first = installing(bundle_package("1.0.0", {{"A", {{"a.txt", "1"}}}, {"C", {{"c.txt", "first"}}}}));
  survive(
      with_edit(first, "C/c.txt"),
      [](const fs::path& community) { return uninstall_bundle_package(community, "A", {}); }, {"kept tuned"}, 23);
}

// There is no room for a journal, and no other way to make some.
TEST_F(InterruptedEngine, BundleUninstallOnAFullDisk) {
  std::optional<SmallDisk> disk;
  const auto uninstall = [](const fs::path& data) -> Result<void> {
    const auto community = enter_profile(data);
    for (const auto* const name : {"A", "B"})
      if (is_present(community / name / "talvena-install.json")) return uninstall_bundle_package(community, name, {});
    return {};
  };
  const auto prepare = [&](const fs::path& data) {
    disk.emplace(data, 1 << 20);
    for (const std::string name : {"A", "B"}) {
      const auto package = enter_profile(data) / name;
      for (const auto* const file : {"a.txt", "data/b.txt", "mine.txt"}) put_file(package / file, "content");
      put_file(package / "talvena-install.json", fmt::format(R"({{"id":"10000000-0000-4000-8000-000000000003",
        "version":"1","packageName":"{0}","bundlePackageNames":["A","B"],
        "managedFiles":["{0}/talvena-install.json","{0}/a.txt","{0}/data/b.txt"],"managedFileInventory":[
        {{"path":"{0}/a.txt","sha256":"{1}","sizeBytes":7}},{{"path":"{0}/data/b.txt","sha256":"{1}","sizeBytes":7}}]}})",
                                                             name, sha256_lower_hex("content")));
    }
    disk->fill();
  };
  const auto recovery = [&](const fs::path& data) -> Result<void> {
    TRY(recover_at_start_up());
    return uninstall(data);
  };
  const auto check = [&](const fs::path& data, Ending) {
    EXPECT_THAT(state_of(data), testing::ElementsAre("A/mine.txt: content", "B/mine.txt: content"));
    disk.reset();
  };
  as_ordinary_user([&] {
    survive_every_interruption(
        {.prepare = prepare, .operation = uninstall, .recovery = recovery, .check = check, .one_pair_in = 5});
  });
}

TEST_F(InterruptedEngine, Uninstall) {
  survive(
      with_user_files(single_1, {"example-scenery"}),
      [](const fs::path& community) { return uninstall_package(community, "example-scenery", {}); },
      {"example-scenery/mine/notes.txt: mine"}, 13);
}

TEST_F(InterruptedEngine, Adoption) {
  const auto adopt = [](const fs::path& community) -> Result<void> {
    TRY(adopt_existing_addon({.addon_id = "addon",
                              .version = "1.0.0",
                              .package_name = "P",
                              .target_token = compute_community_target_token("msfs-2024", community.native())}));
    return {};
  };
  survive(with_user_files(nothing, {"P"}), adopt, {"listed P 1.0.0", "P/mine/notes.txt: mine"}, 1);
}

TEST_F(InterruptedEngine, RepairOfAnAdoptedCopy) {
  survive(
      with_adopted_copy("example-scenery", "2.0.0", "data/a.txt"), single_2,
      {"listed example-scenery 2.0.0", "example-scenery/data/a.txt: 2", "example-scenery/manifest.json", "kept tuned"},
      13);
}

TEST_F(InterruptedEngine, BundleInstallOverANewerAdoptedCopy) {
  survive(with_adopted_copy("A", "2.9.0", "a.txt"), bundle_2,
          {"listed A 2.0.0", "listed B 2.0.0", "A/a.txt: 2", "A/manifest.json", "B/b.txt: 2", "B/manifest.json",
           "kept tuned", "The manual of 2.0.0"},
          67);
}

TEST_F(InterruptedEngine, FirstBundleInstall) {
  survive(nothing, bundle_2,
          {"listed A 2.0.0", "listed B 2.0.0", "A/a.txt: 2", "A/manifest.json", "B/b.txt: 2", "B/manifest.json",
           "The manual of 2.0.0"},
          41);
}

TEST_F(InterruptedEngine, BundleUpdateThatRetiresAPackage) {
  survive(with_user_files(bundle_1, {"A", "C"}), bundle_2,
          {"listed A 2.0.0", "listed B 2.0.0", "A/a.txt: 2", "A/manifest.json", "A/mine/notes.txt: mine", "B/b.txt: 2",
           "B/manifest.json", "C/mine/notes.txt: mine", "The manual of 2.0.0"},
          67);
}

TEST_F(InterruptedEngine, BundleUninstall) {
  survive(
      with_user_files(bundle_1, {"C"}),
      [](const fs::path& community) { return uninstall_bundle_package(community, "C", {}); },
      {"C/mine/notes.txt: mine"}, 23);
}

TEST_F(InterruptedEngine, AStartRebuildsADamagedRegistryBeforeItRemovesManuals) {
  const TemporaryFolder data(memory_folder(install_room));
  const auto community = enter_profile(data.path());
  fs::create_directories(community);
  ASSERT_TRUE(bundle_1(community));
  ASSERT_TRUE(bundle_2(community));
  const auto before = state_of(data.path());
  const auto registry = resolve_registry_folder().value();
  const auto older = read_file(registry / "installed.json.bak", 1 << 20).value();
  for (const std::optional<std::string>& backup : {std::optional<std::string>(), {"{"}, {older}}) {
    for (const auto* const name : {"installed.json", "installed.json.bak"}) fs::remove(registry / name);
    if (backup) {
      put_file(registry / "installed.json", "{");
      put_file(registry / "installed.json.bak", *backup);
    }
    ASSERT_TRUE(recover_at_start_up());
    EXPECT_EQ(state_of(data.path()), before) << backup.value_or("no file");
  }
}

}  // namespace
}  // namespace hub
