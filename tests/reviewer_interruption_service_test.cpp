// Each phase of a reviewer's test in the kill loop.

#include <gmock/gmock.h>

#include "reviewer/restore.hpp"
#include "support/kill_loop.hpp"
#include "support/review_examples.hpp"

namespace hub {
namespace {

using testing::IsEmpty;

const auto holds_rewritten_notes = testing::Contains(testing::Pair(testing::EndsWith("/mine/notes.txt"), "rewritten"));

enum class Phase { prepare, repair, uninstall, finalize, abandon };

class InterruptedReview {
 public:
  InterruptedReview(Review review, Phase phase) : review_(std::move(review)), phase_(phase) {}

  void survive(std::size_t one_change_in = 1) {
    as_ordinary_user([&] {
      const SmallDisk disk(memory_folder(), install_room);
      const CrashScenario scenario{.prepare = [&](const fs::path& data) { set_up(data); },
                                   .operation = [&](const fs::path&) { return operate(); },
                                   .recovery = [&](const fs::path&) { return review_.restart(); },
                                   .check = [&](const fs::path& data, Ending ending) { check(data, ending); },
                                   .one_pair_in = 397,
                                   .one_change_in = one_change_in,
                                   .uses_quarantine = phase_ != Phase::prepare};
      survive_every_interruption(scenario);
      if (one_change_in == 1) kill_recovery_after_each_checkpoint(scenario);
    });
  }

 private:
  /// To finalise, every file of the candidate must be as it was installed.
  bool edits_candidate() const { return phase_ != Phase::prepare && phase_ != Phase::finalize; }

  /// Copying a prepared profile is much cheaper than installing it again. It holds its own path.
  void set_up(const fs::path& data) {
    review_.use(data);
    const auto model = data.parent_path() / "model";
    if (is_present(model)) return fs::copy(model, data, fs::copy_options::recursive);
    review_.enter(data);
    before_ = review_.picture();
    if (phase_ != Phase::prepare) {
      ASSERT_EQ(error_of(review_.prepare()), "");
      review_.fly();
      const auto package = review_.community / review_.state()->package_name;
      put_file(package / "mine/notes.txt", "rewritten");
      if (edits_candidate()) put_file(package / "a.txt", "tuned");
    }
    fs::copy(data, model, fs::copy_options::recursive);
  }

  Result<void> operate() const {
    switch (phase_) {
      case Phase::prepare:
        return review_.prepare();
      case Phase::repair:
        return review_.repair();
      case Phase::uninstall:
        return review_.uninstall();
      case Phase::finalize:
        return review_.finalize();
      default:
        return review_.abandon();
    }
  }

  void check(const fs::path& data, Ending ending) const {
    for (const auto& entry : fs::recursive_directory_iterator(data))
      EXPECT_FALSE(entry.path().native().ends_with("journal.json")) << entry.path();
    auto state = review_.state();
    const bool installed = state && is_candidate_registered(*state), has_receipt = state && !installed;
    if (ending == Ending::succeeded) {
      EXPECT_EQ(installed, phase_ == Phase::prepare || phase_ == Phase::repair);
      EXPECT_EQ(has_receipt, phase_ == Phase::finalize);
    }
    EXPECT_TRUE(installed || phase_ != Phase::repair);

    if (installed) {
      expect_whole_candidate(*state);
      EXPECT_EQ(error_of(review_.abandon()), "");
    } else if (has_receipt) {
      EXPECT_EQ(state->checkpoint, "receipt-pending");
      EXPECT_TRUE(purge_reviewer_cache_and_recovery_files(*state));  // as its acknowledgement would
    }
    if (!state && phase_ == Phase::uninstall) expect_only_user_files();
    else EXPECT_EQ(review_.picture(), before_);
    if (phase_ != Phase::prepare) {
      const auto kept = everything_in(review_.community.parent_path());
      EXPECT_THAT(kept, holds_rewritten_notes) << "in place or in quarantine";
      if (edits_candidate()) {
        EXPECT_THAT(kept, testing::Contains(testing::Pair(testing::_, "tuned")));
      }
    }
    EXPECT_FALSE(review_.state() || is_present(review_.recovery_files()));
    for (const auto& entry : list_folder(reviewer_state_folder().value()).value_or(std::vector<FolderEntry>()))
      EXPECT_FALSE(entry.name.ends_with(".tmp") && entry.name != review_.id + ".json.tmp") << "never replaced";

    auto ordinary = single_candidate();
    ordinary.identity.addon_id = review_.ticket.addon.id;
    EXPECT_EQ(error_of(review_.install(ordinary)), "");
  }

  void expect_whole_candidate(const ReviewerCandidateTestState& state) const {
    const auto resumed = review_.resume();
    const bool is_edited = read_file(review_.community / state.package_name / "a.txt", 99).value_or("") == "tuned";
    EXPECT_TRUE(resumed && resumed->repair_needed == is_edited) << error_of(resumed);
    EXPECT_EQ(read_simulator_process_evidence(review_.id).value().prepared_at, state.started_at);
    for (const auto& entry : list_folder(review_.community).value_or(std::vector<FolderEntry>()))
      EXPECT_FALSE(entry.name.starts_with('.')) << entry.name;
    if (phase_ == Phase::prepare) return;
    EXPECT_EQ(read_file(review_.community / state.package_name / "mine/notes.txt", 99).value_or(""), "rewritten");
  }

  void expect_only_user_files() const {
    auto left = review_.picture();
    EXPECT_THAT(left, holds_rewritten_notes);
    std::erase_if(left, [](const auto& file) {
      return file.second == "(folder)" || file.first.ends_with("/notes.txt") || file.first.ends_with("/other.txt");
    });
    EXPECT_THAT(left, IsEmpty());
  }

  void kill_recovery_after_each_checkpoint(const CrashScenario& scenario) const {
    using namespace kill_loop;
    const TemporaryFolder folder(memory_folder());
    const auto changes = Trial(scenario, folder / "trial").changes_of(scenario.operation);
    for (std::size_t at = 0; at < changes.size() && !testing::Test::HasFailure(); ++at) {
      if (!changes[at].starts_with("replace") || !changes[at].ends_with(review_.id + ".json")) continue;
      Trial counted(scenario, folder / "trial");
      counted.interrupt(scenario.operation, Interruption::stopped, at + 1);
      SCOPED_TRACE("after " + review_.state()->checkpoint);
      const auto steps = counted.changes_of(scenario.recovery).size();
      for (const auto step : {steps / 2, steps - 1}) {
        Trial trial(scenario, folder / "trial");
        trial.interrupt(scenario.operation, Interruption::stopped, at + 1);
        trial.interrupt(scenario.recovery, Interruption::stopped, step);
        trial.recover_and_check(Ending::killed);
      }
    }
  }

  Review review_;
  const Phase phase_;
  Files before_;
};

TEST(InterruptedReview, PrepareOfANewAddon) { InterruptedReview(new_addon(), Phase::prepare).survive(); }
TEST(InterruptedReview, PrepareOfABundleUpdate) { InterruptedReview(bundle_update(), Phase::prepare).survive(); }
TEST(InterruptedReview, Repair) { InterruptedReview(single_update(), Phase::repair).survive(); }
TEST(InterruptedReview, Uninstall) { InterruptedReview(single_update(), Phase::uninstall).survive(); }
TEST(InterruptedReview, Finalize) { InterruptedReview(single_update(), Phase::finalize).survive(); }
TEST(InterruptedReview, Abandon) { InterruptedReview(bundle_update(), Phase::abandon).survive(); }

// A sample: the tests above interrupt every change of these phases, and InterruptedEngine those of the bundle
// installers.
TEST(InterruptedReview, RepairUninstallAndFinalizeOfABundleUpdate) {
  for (const auto phase : {Phase::repair, Phase::uninstall, Phase::finalize})
    InterruptedReview(bundle_update(), phase).survive(/*one_change_in=*/7);
}

}  // namespace
}  // namespace hub
