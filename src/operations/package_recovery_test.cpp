#include "operations/package_recovery.hpp"

#include <gmock/gmock.h>

#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_history.hpp"
#include "operations/operation_lock.hpp"
#include "operations/quarantine_folder.hpp"
#include "support/kill_loop.hpp"

namespace hub {
namespace {

// The folder steps of the install engine, for a package named P.

using Tree = std::map<std::string, std::string>;
const Tree old_version{{"data", "(folder)"},
                       {"data/a.txt", "old a"},
                       {"data/gone.txt", "only in the old version"},
                       {"talvena-install.json", "old"}};
const Tree new_version{{"data", "(folder)"},
                       {"data/a.txt", "new a"},
                       {"sound", "(folder)"},
                       {"sound/b.wav", "b"},
                       {"talvena-install.json", "new"}};
const Tree user_files{{"data", "(folder)"}, {"data/my notes.txt", "mine"}, {"saved", "(folder)"}, {"saved/1", "1"}};

Tree with_user_files(Tree tree) {
  tree.insert(user_files.begin(), user_files.end());
  return tree;
}

std::vector<std::string> files_of(const Tree& tree) {
  std::vector<std::string> files;
  for (const auto& [path, content] : tree)
    if (content != "(folder)") files.push_back(path);
  return files;
}

Result<void> write_tree(const fs::path& folder, const Tree& tree) {
  TRY(create_folder(folder));
  for (const auto& [path, content] : tree) {
    if (content == "(folder)") {
      TRY(create_folder(folder / path));
      continue;
    }
    TRY(auto file, FileWriter::open(folder / path, Opening::create_new));
    TRY(file.write(content));
  }
  return {};
}

struct Package {
  explicit Package(const fs::path& data) : community(data / "Community"), state(data / "state/P") {}
  fs::path community, state, folder = community / "P";
};

Result<void> recover(const fs::path& data) {
  const Package package(data);
  TRY(const auto lock, acquire_operation_lock(package.state, "recovery"));
  return recover_interrupted_operation(package.community, "P", package.state);
}

void write_stage(DurableOperationJournal& journal, std::string_view stage) {
  journal.stage = stage;
  journal.updated_at = now_rfc3339();
}

Result<void> update(const fs::path& data) {
  const Package package(data);
  TRY(const auto lock, acquire_operation_lock(package.state, "update"));
  TRY(recover_interrupted_operation(package.community, "P", package.state));
  TRY(const auto staging, allocate_temporary_operation_folder(package.community, installing_prefix, "P"));
  TRY(write_tree(staging, new_version));
  const bool replaces = is_present(package.folder);
  if (replaces) TRY(preserve_unmanaged_user_files(package.folder, staging, files_of(old_version)));
  TRY(flush_volume(package.community));
  TRY(const auto backup, allocate_temporary_operation_folder(package.community, backup_prefix, "P"));

  DurableOperationJournal journal{.operation_id = "update", .operation_kind = "install", .package_name = "P"};
  TRY(journal.staging_name, operation_path_text(staging));
  if (replaces) {
    TRY(journal.backup_name, operation_path_text(backup));
  }
  const auto reach = [&](std::string_view stage) {
    write_stage(journal, stage);
    return write_operation_journal(package.state, journal);
  };
  TRY(reach("prepared"));
  if (replaces) {
    TRY(move_no_replace(package.folder, backup));
    TRY(reach("backup-created"));
  }
  TRY(reach("deploying"));
  if (auto moved = move_no_replace(staging, package.folder); !moved) {
    TRY(discard_failed_deploy(package.folder, replaces ? std::optional(backup) : std::nullopt, staging));
    ignore(append_operation_history(package.state, journal, "rolled-back"), "as the engine does");
    ignore(clear_operation_journal(package.state), "as the engine does");
    return moved;
  }
  TRY(reach("deployed"));
  TRY(dispose_of_backups(package.community, {backup}));
  ignore(append_operation_history(package.state, journal, "completed"), "as the engine does");
  return clear_operation_journal(package.state);
}

Result<void> uninstall(const fs::path& data) {
  const Package package(data);
  TRY(const auto lock, acquire_operation_lock(package.state, "uninstall"));
  TRY(recover_interrupted_operation(package.community, "P", package.state));
  TRY(const auto backup, allocate_temporary_operation_folder(package.community, uninstall_prefix, "P"));
  DurableOperationJournal journal{.operation_id = "uninstall", .operation_kind = "uninstall", .package_name = "P"};
  TRY(journal.backup_name, operation_path_text(backup));
  write_stage(journal, "moving-managed-files");
  TRY(write_operation_journal(package.state, journal));
  TRY(create_folder(backup));
  for (const auto& path : files_of(old_version)) {
    TRY(create_managed_directory(backup, (backup / path).parent_path()));
    TRY(move_no_replace_unflushed(package.folder / path, backup / path));
  }
  TRY(flush_volume(package.community));
  write_stage(journal, "committed");
  TRY(write_operation_journal(package.state, journal));
  TRY(remove_empty_package_directories(package.folder));
  TRY(dispose_of_backups(package.community, {backup}));
  return clear_operation_journal(package.state);
}

CrashScenario scenario(Result<void> (*operation)(const fs::path&), const Tree& before, const Tree& after) {
  return {
      .prepare =
          [=](const fs::path& data) {
            fs::create_directories(data / "Community");
            if (!before.empty()) {
              EXPECT_TRUE(write_tree(data / "Community/P", before));
            }
          },
      .operation = operation,
      .recovery = recover,
      .check =
          [=](const fs::path& data, Ending ending) {
            const auto in_package = [](const Tree& tree) {
              Tree found;
              if (!tree.empty()) found.emplace("P", "(folder)");
              for (const auto& [path, content] : tree) found.emplace("P/" + path, content);
              return found;
            };
            const auto community = everything_in(data / "Community");
            EXPECT_THAT(community,
                        testing::AnyOf(in_package(ending == Ending::succeeded ? after : before), in_package(after)));
            EXPECT_FALSE(is_present(data / "state/P/journal.json"));
          },
  };
}

TEST(PackageRecovery, AnUpdateSurvives) {
  survive_every_interruption(scenario(update, with_user_files(old_version), with_user_files(new_version)));
}

TEST(PackageRecovery, AFirstInstallSurvives) { survive_every_interruption(scenario(update, {}, new_version)); }

TEST(PackageRecovery, ARemovalSurvives) {
  survive_every_interruption(scenario(uninstall, with_user_files(old_version), user_files));
}

TEST(PackageRecovery, WhatAnotherProgramPutInPlaceIsKept) {
  const TemporaryFolder data(memory_folder());
  const Package package(data.path());
  put_file(package.community / ".talvena-backup-P-1/talvena-install.json", "old");
  put_file(package.folder / "foreign.txt", "foreign");
  ASSERT_TRUE(write_operation_journal(package.state, {.operation_kind = "install",
                                                      .package_name = "P",
                                                      .stage = "backup-created",
                                                      .backup_name = ".talvena-backup-P-1"}));
  EXPECT_TRUE(recover(data.path()));
  EXPECT_TRUE(is_file(package.folder / "talvena-install.json"));
  const auto kept = list_folder(data / "_talvena-quarantine").value();
  ASSERT_EQ(kept.size(), 1u);
  EXPECT_TRUE(is_file(data / "_talvena-quarantine" / kept[0].name / "foreign.txt"));
}

TEST(PackageRecovery, ADamagedJournalChangesNothing) {
  const auto sound = write_record(DurableOperationJournal{
      .operation_kind = "install", .package_name = "P", .stage = "deploying", .backup_name = ".talvena-backup-P-1"});
  for (const auto& damage : damages) {
    if (damage.name == "a link to nothing") continue;  // no journal
    const TemporaryFolder data(memory_folder());
    const Package package(data.path());
    put_file(package.community / ".talvena-backup-P-1/file");
    fs::create_directories(package.state);
    damage.done_to(package.state / "journal.json", sound);
    const auto recovered = recover(data.path());
    ASSERT_FALSE(recovered) << damage.name;
    EXPECT_THAT(recovered.error().message, testing::HasSubstr("nterrupted operation journal")) << damage.name;
    EXPECT_TRUE(is_present(package.community / ".talvena-backup-P-1/file")) << damage.name;
  }
}

TEST(PackageRecovery, OnlyThePackagesOwnStagingGoes) {
  const TemporaryFolder data(memory_folder());
  const std::string stamp = "20260115100000250";
  const struct {
    std::string name;
    bool stale;
  } cases[] = {
      {".talvena-installing-P-" + stamp + "-7", true},    {".talvena-installing-P-" + stamp + "-99", true},
      {".talvena-installing-P-" + stamp + "-07", false},  {".talvena-installing-P-" + stamp + "-100", false},
      {".talvena-installing-P-2-" + stamp + "-0", false}, {".talvena-installing-P-2026-0", false},
      {".talvena-backup-P-" + stamp + "-0", false},
  };
  for (const auto& [name, stale] : cases) fs::create_directory(data / name);
  EXPECT_TRUE(remove_stale_install_staging(data.path(), "P"));
  for (const auto& [name, stale] : cases) EXPECT_EQ(is_present(data / name), !stale) << name;
}

}  // namespace
}  // namespace hub
