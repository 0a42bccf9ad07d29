#include "bundles/bundle_recovery.hpp"

#include <gmock/gmock.h>

#include "operations/managed_files.hpp"
#include "operations/operation_journal.hpp"
#include "operations/operation_lock.hpp"
#include "registry/install_manifest.hpp"
#include "registry/registry_updates.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

// An add-on that had the packages A and C in version 1 and has A and B in version 2. The user keeps files in A and C.

const std::string addon_id = "2432198e-7e23-5e0c-85f9-c43ab7b2b36d";
using Names = std::vector<std::string>;
const Names old_names{"A", "C"}, new_names{"A", "B"};

struct Place {
  explicit Place(const fs::path& data) : community(data / "Community") {
    setenv("TALVENA_HUB_OPERATION_STATE_DIR", (data / "state").c_str(), 1);
    setenv("TALVENA_HUB_REGISTRY_DIR", (data / "registry").c_str(), 1);
    state = bundle_operation_folder(community, addon_id).value();
  }
  fs::path community, state;
};

/// A package folder with one file of its version and the install manifest.
void write_package(const fs::path& folder, const std::string& name, const std::string& version,
                   std::string_view operation_id, const Names& siblings) {
  put_file(folder / ("of-" + version), version);
  Json::Array names(siblings.begin(), siblings.end());
  std::string manifest;
  write_json(manifest,
             Json::Object{{"bundleOperationId", operation_id},
                          {"bundlePackageNames", std::move(names)},
                          {"id", addon_id},
                          {"managedFiles", Json::Array{name + "/of-" + version, name + "/talvena-install.json"}},
                          {"packageName", name},
                          {"version", version}});
  put_file(folder / install_manifest_name, manifest);
}

void prepare(const fs::path& data) {
  const Place place(data);
  std::vector<NativeRegistryEntry> records;
  for (const auto& name : old_names) {
    const auto folder = place.community / name;
    write_package(folder, name, "1", "earlier", old_names);
    put_file(folder / "user/notes.txt", "of " + name);
    const auto manifest = read_optional_json_document(folder / install_manifest_name).value();
    records.push_back(registry_entry_from_install_manifest({.community = place.community}, name, manifest).value());
  }
  ASSERT_TRUE(replace_registry_records(place.community, records));
}

Result<void> recover(const fs::path& data) {
  TRY(const auto unfinished, recover_interrupted_bundle_operations({{.path = Place(data).community, .exists = true}}));
  return unfinished.empty() ? Result<void>() : fail("unfinished");
}

/// Restores the environment variables that Place sets.
class BundleRecovery : public testing::Test {
  ScopedVariable state_{"TALVENA_HUB_OPERATION_STATE_DIR", nullptr}, registry_{"TALVENA_HUB_REGISTRY_DIR", nullptr};
};

/// An update that was interrupted once A had moved to its backup.
void interrupt_update(const fs::path& data) {
  prepare(data);
  const Place place(data);
  fs::rename(place.community / "A", place.community / ".talvena-backup-A-1");
  BundleOperationJournal journal{
      .operation_id = "update", .addon_id = addon_id, .operation_kind = "install", .stage = "backups-created"};
  journal.entries = {{"A", ".talvena-installing-A-1", ".talvena-backup-A-1"}};
  journal.registry_baseline = capture_bundle_registry_baseline({"A"}, place.community).value();
  ASSERT_TRUE(write_bundle_operation_journal(place.state, journal));
}

TEST_F(BundleRecovery, WhatSomebodyElsePutInPlaceIsKept) {
  const struct {
    std::string_view what;
    std::function<void(const fs::path& folder)> put;
    std::size_t kept;
  } cases[] = {
      {"another operation's package",
       [](const fs::path& folder) { write_package(folder, "A", "3", "another operation", new_names); }, 1},
      {"a copy of the old one", [](const fs::path& folder) { put_file(folder / "of-1", "1"); }, 0},
      {"a file that was edited since", [](const fs::path& folder) { put_file(folder / "user/notes.txt", "new"); }, 1},
      {"a link", [](const fs::path& folder) { fs::create_symlink("/", folder); }, 1},
      {"an empty folder", [](const fs::path& folder) { fs::create_directory(folder); }, 0},
  };
  for (const auto& [what, put, kept] : cases) {
    const TemporaryFolder data(memory_folder());
    interrupt_update(data.path());
    put(data / "Community/A");
    const auto recovered = recover(data.path());
    EXPECT_TRUE(recovered) << what << ": " << recovered.error().message;
    EXPECT_TRUE(is_file(data / "Community/A/of-1")) << what;
    const auto quarantined = list_folder(data / "_talvena-quarantine");
    EXPECT_EQ(quarantined ? quarantined->size() : 0, kept) << what;
  }
}

// The Hub may start again long after the interruption.
TEST_F(BundleRecovery, WhatTheUserAddedMeanwhileIsKept) {
  const struct {
    std::string kind, stage;
    BundleOperationEntry entry;
    std::string aside;  // where the package went
  } cases[] = {
      {"uninstall", "moving-managed-files", {"A", ".talvena-uninstall-A-1"}, ".talvena-uninstall-A-1"},
      {"install", "deploying", {"A", ".talvena-installing-A-1", ".talvena-backup-A-1"}, ".talvena-backup-A-1"},
      {"install",
       "backups-created",
       {"A", ".talvena-installing-A-1", ".talvena-backup-A-1", true, /*retired=*/true},
       ".talvena-backup-A-1"},
  };
  for (const auto& [kind, stage, entry, aside] : cases) {
    SCOPED_TRACE(stage);
    const TemporaryFolder data(memory_folder());
    prepare(data.path());
    const Place place(data.path());
    const auto before = everything_in(place.community);
    fs::rename(place.community / "A", place.community / aside);
    if (stage == "deploying") write_package(place.community / "A", "A", "2", "operation", new_names);
    put_file(place.community / "A/user/notes.txt", "of A");
    put_file(place.community / "A/later", "mine");
    BundleOperationJournal journal{
        .operation_id = "operation", .addon_id = addon_id, .operation_kind = kind, .stage = stage, .entries = {entry}};
    ASSERT_TRUE(write_bundle_operation_journal(place.state, journal));
    EXPECT_TRUE(recover(data.path()));
    EXPECT_EQ(everything_in(place.community), before);
    ASSERT_TRUE(is_folder(data / "_talvena-quarantine"));
    const auto kept = list_folder(data / "_talvena-quarantine").value();
    ASSERT_EQ(kept.size(), 1u);
    EXPECT_EQ(read_file(data / "_talvena-quarantine" / kept[0].name / "later", 9).value_or("(gone)"), "mine");
  }
}

// The Hub would not start, and nobody could empty its cache.
TEST_F(BundleRecovery, SucceedsOnAFullDiskWhenTheRegistryIsUnchanged) {
  const TemporaryFolder data(memory_folder());
  interrupt_update(data.path());
  set_change_hook([&](std::string_view what, const fs::path& path) {
    return what == "create" && path.parent_path() == data / "registry" ? ENOSPC : 0;
  });
  const auto recovered = recover(data.path());
  set_change_hook(nullptr);
  EXPECT_TRUE(recovered) << recovered.error().message;
  EXPECT_TRUE(is_file(data / "Community/A/of-1"));
}

TEST_F(BundleRecovery, RecoversEveryBundleAtTheStart) {
  const TemporaryFolder data(memory_folder());
  interrupt_update(data.path());
  const Place place(data.path());
  const auto walk = [&](const fs::path& folder) {
    const auto walked = recover_interrupted_bundle_operations({{.path = folder, .exists = true}});
    return !walked ? walked.error().message : walked->empty() ? "" : "unfinished";
  };
  fs::create_directory(data / "without state");
  EXPECT_EQ(walk(data / "without state"), "");
  {
    const auto running = acquire_operation_lock(place.state, "running");
    EXPECT_EQ(walk(place.community), "Another operation is already running for this package and target.");
  }
  put_file(place.state.parent_path() / "file");
  set_change_hook([](std::string_view what, const fs::path&) { return what == "move" ? EROFS : 0; });
  EXPECT_EQ(walk(place.community), "unfinished");
  set_change_hook(nullptr);
  fs::create_directory(place.state.parent_path() / "no journal, no lock");
  EXPECT_EQ(walk(place.community), "");
  EXPECT_TRUE(is_file(place.community / "A/of-1"));
  EXPECT_TRUE(fs::is_empty(place.state.parent_path() / "no journal, no lock"));
  EXPECT_TRUE(read_file(place.state / "operation.lock", 4096).value().contains("startup-bundle-recovery-"));
}

}  // namespace
}  // namespace hub
