// What the start makes of interrupted operations on real disks: permissions, mounts, and no space left.

#include <gmock/gmock.h>

#include "bundles/bundle_journal.hpp"
#include "library/installed_addons.hpp"
#include "operations/operation_lock.hpp"
#include "shell/start_up.hpp"
#include "support/installed_examples.hpp"
#include "support/ordinary_user.hpp"

namespace hub {
namespace {

const std::string addon_id = "2432198e-7e23-5e0c-85f9-c43ab7b2b36d";
const std::string staging = ".talvena-installing-P-20260115100000250-0",
                  fresh_staging = ".talvena-installing-P-" + time_stamp_17(now()) + "-0",
                  backup = ".talvena-backup-P-20260115100000251-0",
                  removed = ".talvena-uninstall-P-20260115100000251-0";

/// Version 1 of the package P, with a file of the user's, and the traces that interrupted operations on it leave.
struct Pc : InventedSimulator {
  Pc() {
    install("P", {"data/a"}, "", "1");
    write("P/notes", "mine");
    fs::create_directories(state);
    EXPECT_TRUE(get_installed_addons());
  }
  ~Pc() {
    mount.reset();
    fs::permissions(community.parent_path(), fs::perms::owner_all);
    EXPECT_TRUE(remove_tree(community.parent_path()));  // whatever its modes
  }

  void move(const fs::path& from, const fs::path& to) const {
    fs::create_directories((community / to).parent_path());
    fs::rename(community / from, community / to);
  }
  void chmod(const fs::path& path, int mode) const { fs::permissions(community / path, fs::perms(mode)); }
  /// A mount point cannot be removed (EBUSY). It stands in for a folder that root owns.
  void make_undeletable(const fs::path& folder) { mount.emplace(community / folder); }

  void deploy_version_2() const {
    install("P", {"data/b"}, R"("bundleOperationId":"interrupted")", "2");
    write("P/notes", "mine");
  }
  void journal(const char* kind, const char* stage, const std::string& aside) const {
    ASSERT_TRUE(write_operation_journal(
        state, {.operation_kind = kind, .package_name = "P", .stage = stage, .backup_name = aside}));
  }
  void bundle_journal(const char* kind, const char* stage, BundleOperationEntry entry) const {
    BundleOperationJournal record{.operation_id = "interrupted",
                                  .addon_id = addon_id,
                                  .operation_kind = kind,
                                  .stage = stage,
                                  .entries = {entry}};
    ASSERT_TRUE(write_bundle_operation_journal(bundle_state, record));
  }

  void update_in_the_swap() const {
    move("P", backup);
    write(staging + "/half", "");
    journal(journal_kind::install, journal_stage::deploying, backup);
  }
  void update_after_the_swap() const {
    move("P", backup);
    deploy_version_2();
    journal(journal_kind::install, journal_stage::deploying, backup);
  }
  void half_an_uninstall() const {
    move("P/data/a", removed + "/data/a");
    journal(journal_kind::uninstall, journal_stage::moving_managed_files, removed);
  }
  void committed_uninstall() const {
    move("P/data/a", removed + "/data/a");
    move("P/talvena-install.json", removed + "/talvena-install.json");
    journal(journal_kind::uninstall, journal_stage::committed, removed);
  }
  void bundle_update(const char* stage) const {
    move("P", backup);
    deploy_version_2();
    bundle_journal(journal_kind::install, stage, {"P", staging, backup});
  }
  void bundle_uninstall(const char* stage) const {
    move("P", removed);
    write("P/notes", "mine");
    bundle_journal(journal_kind::uninstall, stage, {"P", removed});
  }

  bool has_journal() const {
    return is_present(state / operation_journal_name) || is_present(bundle_state / bundle_journal_name);
  }
  /// The files of P, then what else stands in and beside Community, then the listed version.
  std::string summary() const {
    std::string text;
    for (const auto& [path, content] : everything_in(community))
      if (path.starts_with("P/") ? content != "(folder)" && !path.ends_with(".json")
                                 : path != "P" && !path.contains('/'))
        text += path + ' ';
    if (is_present(community / "../_talvena-quarantine")) text += "../_talvena-quarantine ";
    const auto listed = get_installed_addons();
    return text + (!listed ? listed.error().message : listed->empty() ? "unlisted" : "v" + listed->front().version);
  }

  const fs::path state = package_operation_folder(community, "P").value();
  const fs::path bundle_state = bundle_operation_folder(community, addon_id).value();
  std::optional<Mount> mount;
};

const std::string version_1 = "P/data/a P/notes v1", version_2 = "P/data/b P/notes v2";
using Change = void (*)(Pc&);

TEST(StartUp, FinishesOrUndoesWhatWasInterrupted) {
  using journal_stage::committed;
  const struct {
    std::string_view name;
    Change before;
    std::string after;
  } cases[] = {
      {"an update in its swap", [](Pc& pc) { pc.update_in_the_swap(); }, version_1},
      {"an update after its swap", [](Pc& pc) { pc.update_after_the_swap(); }, version_2},
      {"half an uninstall", [](Pc& pc) { pc.half_an_uninstall(); }, version_1},
      {"staging without a journal", [](Pc& pc) { pc.write(staging + "/half", ""); }, version_1},
      {"staging of another profile",
       [](Pc& pc) {
         pc.write(staging + "/half", "");
         fs::remove_all(pc.state);
       },
       version_1},
      {"staging of another profile, which may be at work",
       [](Pc& pc) {
         pc.write(fresh_staging + "/half", "");
         fs::remove_all(pc.state);
       },
       fresh_staging + ' ' + version_1},
      {"backups without a journal",
       [](Pc& pc) {
         for (const auto& folder : {staging, backup, removed}) pc.write(folder + "/file", "");
       },
       "P/data/a P/notes ../_talvena-quarantine v1"},
      {"half an uninstall, from a read-only subfolder",
       [](Pc& pc) {
         pc.half_an_uninstall();
         pc.chmod("P/data", 0555);
       },
       version_1},
      {"a backup with folders of mode 0",
       [](Pc& pc) {
         pc.update_after_the_swap();
         pc.chmod(backup + "/data", 0);
         pc.chmod(backup, 0);
       },
       "P/data/b P/notes ../_talvena-quarantine v2"},
      {"an undeletable backup",
       [](Pc& pc) {
         pc.update_after_the_swap();
         pc.make_undeletable(backup + "/data");
       },
       "P/data/b P/notes ../_talvena-quarantine v2"},
      {"an undeletable uninstall folder",
       [](Pc& pc) {
         pc.committed_uninstall();
         pc.make_undeletable(removed + "/data");
       },
       "P/notes ../_talvena-quarantine unlisted"},
      {"an undeletable backup of a bundle",
       [](Pc& pc) {
         pc.bundle_update(committed);
         pc.make_undeletable(backup + "/data");
       },
       "P/data/b P/notes ../_talvena-quarantine v2"},
      {"an undeletable uninstall folder of a bundle",
       [](Pc& pc) {
         pc.bundle_uninstall(committed);
         pc.make_undeletable(removed + "/data");
       },
       "P/notes ../_talvena-quarantine unlisted"},
      {"an undeletable backup, and no quarantine beside Community",
       [](Pc& pc) {
         pc.bundle_update(committed);
         pc.make_undeletable(backup + "/data");
         pc.chmod("..", 0555);
       },
       "P/data/b P/notes _talvena-quarantine v2"},
      {"a backup that cannot move either",
       [](Pc& pc) {
         pc.bundle_update(committed);
         pc.make_undeletable(backup);
       },
       backup + ' ' + version_2},
      {"a foreign folder in place, and Community on a bind mount",
       [](Pc& pc) {
         pc.update_in_the_swap();
         pc.write("P/foreign", "");
         pc.mount.emplace(pc.community);
       },
       "P/data/a P/notes _talvena-quarantine v1"},
  };
  for (const auto& row : cases)
    as_ordinary_user([&] {
      SCOPED_TRACE(row.name);
      Pc pc;
      row.before(pc);
      const auto started = recover_at_start_up();
      EXPECT_TRUE(started) << started.error().message;
      EXPECT_FALSE(pc.has_journal());
      EXPECT_EQ(pc.summary(), row.after);
    });
}

TEST(StartUp, KeepsTheJournalWhileItCannotLook) {
  using namespace journal_stage;
  const struct {
    std::string_view name;
    Change before;
    std::string locked;
    std::string after;
  } cases[] = {
      {"an update in its swap", [](Pc& pc) { pc.update_in_the_swap(); }, "", version_1},
      {"an update after its swap", [](Pc& pc) { pc.update_after_the_swap(); }, "P", version_2},
      {"half an uninstall", [](Pc& pc) { pc.half_an_uninstall(); }, "", version_1},
      {"a bundle's update", [](Pc& pc) { pc.bundle_update(deploying); }, "", version_1},
      {"a bundle's committed update", [](Pc& pc) { pc.bundle_update(committed); }, "", version_2},
      {"a bundle's uninstall", [](Pc& pc) { pc.bundle_uninstall(moving_managed_files); }, "", version_1},
      {"a bundle's first install",
       [](Pc& pc) {
         fs::remove_all(pc.community / "P");
         pc.deploy_version_2();
         fs::remove(pc.community / "P/notes");
         pc.bundle_journal(journal_kind::install, deploying, {"P", staging});
       },
       "P", "unlisted"},
  };
  for (const auto& row : cases)
    as_ordinary_user([&] {
      SCOPED_TRACE(row.name);
      Pc pc;
      row.before(pc);
      pc.chmod(row.locked, 0600);
      EXPECT_TRUE(recover_at_start_up());
      EXPECT_TRUE(pc.has_journal() || !list_set_aside_journals(pc.bundle_state).empty());
      pc.chmod(row.locked, 0700);
      EXPECT_TRUE(recover_at_start_up());
      EXPECT_EQ(pc.summary(), row.after);
    });
}

TEST(StartUp, LeavesAPackageToTheOperationThatHoldsItsLock) {
  Pc pc;
  pc.update_in_the_swap();
  const auto running = acquire_operation_lock(pc.state, "running");
  const auto before = everything_in(pc.community);
  EXPECT_TRUE(recover_at_start_up());
  EXPECT_EQ(everything_in(pc.community), before);
}

TEST(StartUp, LeavesAFolderToTheHubOfAnotherUserThatIsAtWorkInIt) {
  Pc pc;
  pc.bundle_update(journal_stage::deploying);
  pc.write(staging + "/half", "");
  const auto before = everything_in(pc.community);
  {
    const auto other = hold_as_another_hub(pc.community);
    EXPECT_TRUE(recover_at_start_up());
    EXPECT_EQ(everything_in(pc.community), before);
  }
  EXPECT_TRUE(recover_at_start_up());
  EXPECT_EQ(pc.summary(), version_1);
}

TEST(StartUp, IsNotStoppedByAFullDisk) {
  const struct {
    std::string_view name;
    Change before;
    bool journal_stays;  // until there is space for the registry
    std::string after;
  } cases[] = {
      {"an update in its swap", [](Pc& pc) { pc.update_in_the_swap(); }, false, version_1},
      {"a bundle's committed update", [](Pc& pc) { pc.bundle_update(journal_stage::committed); }, false, version_2},
      {"a bundle's committed uninstall", [](Pc& pc) { pc.bundle_uninstall(journal_stage::committed); }, false,
       "P/notes unlisted"},
      {"a bundle's update", [](Pc& pc) { pc.bundle_update(journal_stage::deploying); }, true, version_1},
  };
  for (const auto& row : cases)
    as_ordinary_user([&] {
      SCOPED_TRACE(row.name);
      const TemporaryFolder data;
      SmallDisk disk(data.path());
      const ScopedVariable states("TALVENA_HUB_OPERATION_STATE_DIR", (data / "state").c_str()),
          registry("TALVENA_HUB_REGISTRY_DIR", (data / "registry").c_str());
      Pc pc;
      row.before(pc);
      disk.fill();
      const auto started = recover_at_start_up();
      EXPECT_TRUE(started) << started.error().message;
      EXPECT_EQ(pc.has_journal(), row.journal_stays);
      disk.free();
      EXPECT_EQ(pc.summary(), row.after);
    });
}

}  // namespace
}  // namespace hub
