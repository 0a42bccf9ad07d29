#include "bundles/bundle_journal.hpp"

#include <gmock/gmock.h>

#include "support/kill_loop.hpp"

namespace hub {
namespace {

const std::string id = "2432198e-7e23-5e0c-85f9-c43ab7b2b36d";

BundleOperationJournal sound_journal() {
  BundleOperationJournal journal{
      .operation_id = "update", .addon_id = id, .operation_kind = "install", .stage = "deploying"};
  journal.entries = {{.package_name = "A", .staging_name = ".talvena-installing-A-1"},
                     {.package_name = "B",
                      .staging_name = ".talvena-installing-B-1",
                      .backup_name = ".talvena-backup-B-1",
                      .retired = true}};
  journal.registry_baseline = {{.package_name = "b"}};
  return journal;
}

std::string reading(const fs::path& folder) {
  const auto journal = read_bundle_operation_journal(folder / bundle_journal_name);
  return !journal ? journal.error().message : *journal ? (*journal)->stage : "nothing";
}

TEST(BundleJournal, IsWrittenAsItsRecordAndReadBack) {
  const TemporaryFolder data(memory_folder());
  auto journal = sound_journal();
  ASSERT_TRUE(write_bundle_operation_journal(data / id, journal));
  journal.stage = "committed";
  ASSERT_TRUE(write_bundle_operation_journal(data / id, journal));
  const auto text = read_file(data / id / "bundle-journal.json", 1 << 20).value();
  EXPECT_EQ(text, write_record(journal, Layout::indented));
  EXPECT_EQ(reading(data / id), "committed");

  journal.registry_baseline.reset();
  ASSERT_TRUE(write_bundle_operation_journal(data / id, journal));
  EXPECT_THAT(read_file(data / id / "bundle-journal.json", 1 << 20).value(),
              testing::AllOf(testing::HasSubstr("\"backupName\": null"), testing::Not(testing::HasSubstr("Baseline"))));
}

TEST(BundleJournal, IsOldOrNewWhateverInterruptsItsWriter) {
  const auto write = [](std::string_view stage) {
    return [stage](const fs::path& data) {
      auto journal = sound_journal();
      journal.stage = stage;
      return write_bundle_operation_journal(data / id, journal);
    };
  };
  survive_every_interruption({.prepare = [=](const fs::path& data) { EXPECT_TRUE(write("prepared")(data)); },
                              .operation = write("committed"),
                              .recovery = [](const fs::path&) { return Result<void>(); },
                              .check =
                                  [](const fs::path& data, Ending ending) {
                                    EXPECT_EQ(reading(data / id),
                                              ending == Ending::succeeded ? "committed" : "prepared");
                                  }});
}

TEST(BundleJournal, OneThatDescribesNoOperationOfThisAddOnIsRefused) {
  const std::string incompatible = "Interrupted bundle journal is incompatible.",
                    unsafe = "Unsafe path in interrupted operation journal.";
  const struct {
    std::string refusal;
    std::function<void(BundleOperationJournal&)> change;
  } cases[] = {
      {"deploying", [](auto& journal) { journal.addon_id = "{2432198E-7E23-5E0C-85F9-C43AB7B2B36D}"; }},
      {"Interrupted bundle journal has no valid add-on identity.", [](auto& journal) { journal.addon_id = "A"; }},
      {incompatible, [](auto& journal) { journal.addon_id = "829f1f65-39d9-5fab-b896-346b69549783"; }},
      {incompatible, [](auto& journal) { journal.operation_id = "  "; }},
      {incompatible, [](auto& journal) { journal.stage = "moving-managed-files"; }},
      {incompatible, [](auto& journal) { journal.entries.clear(); }},
      {"Invalid package name.", [](auto& journal) { journal.entries[0].package_name = "../A"; }},
      {"Interrupted bundle journal contains duplicate packages.",
       [](auto& journal) { journal.entries[1].package_name = "a"; }},
      {unsafe, [](auto& journal) { journal.entries[0].staging_name = ".talvena-installing-B-1"; }},
      {unsafe, [](auto& journal) { journal.entries[1].backup_name = ".talvena-backup-B-/../x"; }},
      {"Interrupted uninstall journal contains incompatible install-only state.",
       [](auto& journal) {
         journal.operation_kind = "uninstall", journal.stage = "committed";
         journal.entries[0].staging_name = ".talvena-uninstall-A-1";
         journal.entries[0].retired = true;
       }},
      {"Interrupted bundle journal has an invalid registry baseline.",
       [](auto& journal) { journal.registry_baseline->push_back({.package_name = "B"}); }},
      {"deploying", [](auto& journal) { journal.registry_baseline->push_back({.package_name = "gone"}); }},
      {"deploying", [](auto& journal) { journal.entries[1].keeps_backup = true; }},
  };
  for (const auto& [refusal, change] : cases) {
    const TemporaryFolder data(memory_folder());
    auto journal = sound_journal();
    change(journal);
    ASSERT_TRUE(write_bundle_operation_journal(data / id, journal));
    EXPECT_EQ(reading(data / id), refusal);
  }
}

TEST(BundleJournal, ADamagedJournalIsAnErrorNotAnAbsence) {
  for (const auto& damage : damages) {
    const TemporaryFolder data(memory_folder());
    fs::create_directory(data / id);
    damage.done_to(data / id / "bundle-journal.json", write_record(sound_journal()));
    EXPECT_THAT(reading(data / id), testing::HasSubstr("nterrupted bundle journal")) << damage.name;
  }
}

}  // namespace
}  // namespace hub
