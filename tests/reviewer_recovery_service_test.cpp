// The phases of a reviewer's test under interruptions and damage, with a made-up ticket and no network. They run with
// the service tests for their PID namespace: every phase looks for a running simulator.

#include <gmock/gmock.h>

#include <atomic>

#include "candidates/candidate_guard.hpp"
#include "operations/managed_files.hpp"
#include "reviewer/finalize.hpp"
#include "reviewer/prepare.hpp"
#include "reviewer/private_package.hpp"
#include "reviewer/repair.hpp"
#include "reviewer/restore.hpp"
#include "reviewer/resume.hpp"
#include "reviewer/simulator_evidence.hpp"
#include "reviewer/test_run.hpp"
#include "reviewer/uninstall.hpp"
#include "shell/start_up.hpp"
#include "support/catalog_install.hpp"
#include "support/install_examples.hpp"
#include "support/kill_loop.hpp"

namespace hub {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

std::string uuid(int number) { return fmt::format("20000000-0000-4000-8000-{:012}", number); }

template <class T>
Result<void> outcome(Result<T> result) {
  TRY(std::move(result));
  return {};
}

/// A candidate with its ticket, and the published version that it updates, if any.
class Review {
 public:
  explicit Review(const TestPackage& candidate, std::optional<TestPackage> published = {}, int number = 1)
      : id(uuid(number)), published_(std::move(published)) {
    auto manifest = candidate.manifest();
    const auto profile = *parse_json(candidate.installation)->find<std::string>("profile");
    manifest.replace(0, manifest.find(R"("addonId")"),
                     fmt::format(R"({{"schemaVersion":"release-candidate-manifest-{0}","candidateId":"{1}",
                       "manifestArtifactId":"{1}","submissionId":"{1}","revisionId":"{1}",
                       "packageIdentity":{{"author":"Somebody","addonVersionId":"{1}",)",
                                 profile.back(), id));
    auto entries = candidate.entries;
    entries.push_back({std::string(canonical_manifest_name), manifest});
    archive_ = make_zip(entries);
    ticket.candidate_id = ticket.submission_id = ticket.revision_id = ticket.artifact_id = id;
    ticket.manifest_artifact_id = ticket.native_run_id = id;
    ticket.addon = {candidate.identity.addon_id, id, "Example", candidate.identity.version};
    ticket.profile = profile;
    ticket.sha256 = sha256_lower_hex(archive_);
    ticket.byte_size = archive_.size();
    ticket.manifest_sha256 = sha256_lower_hex(manifest);
    ticket.manifest_byte_size = manifest.size();
    if (published_)
      ticket.predecessor = {{.version_id = uuid(0),
                             .version = published_->identity.version,
                             .sha256 = sha256_lower_hex(published_->archive())}};
  }

  /// Makes `data` the user's profile, with the candidate in its cache and the published version installed.
  void enter(const fs::path& data) {
    use(data);
    fs::create_directories(community);
    put_file(community / "other-addon/other.txt", "other");
    put_file(reviewer_private_cache_path(ticket).value(), archive_);
    if (!published_) return;
    ASSERT_EQ(error_of(install(*published_)), "");
    for (const auto& entry : records()) put_file(community / entry.package_name / "mine/notes.txt", "mine");
    fs::create_directory(community / published_->identity.package_name / "empty");
  }
  void use(const fs::path& data) {
    setenv("LOCALAPPDATA", data.c_str(), 1);
    setenv("APPDATA", data.c_str(), 1);
    community = data / "Microsoft Flight Simulator 2024/Packages/Community";
    request_ = {id, "review", "", "msfs-2024", compute_community_target_token("msfs-2024", community.native())};
  }

  /// As an ordinary install would.
  Result<void> install(const TestPackage& package) const {
    TRY(guard_private_channel_installation(community, package.identity.addon_id, {package.identity.package_name}));
    CachedExample example(package);
    example.request.target_token = request_.target_token;
    example.authorization.addon_version_id = uuid(0);
    return example.install(community);
  }

  Result<void> prepare(const Application* application = nullptr) const {
    return in_phase(application, [](auto& phase) { return outcome(prepare_reviewer_candidate(phase)); });
  }
  Result<void> repair(const Application* application = nullptr) const {
    return in_phase(application, [&](auto& phase) { return outcome(repair_reviewer_candidate(phase, *state())); });
  }
  Result<void> finalize() const {
    return in_phase(nullptr, [this](auto& phase) {
      auto stored = *state();
      return finalize_reviewer_candidate(phase, stored);
    });
  }
  Result<void> uninstall() const { return outcome(uninstall_reviewer_candidate(request_)); }
  Result<void> abandon() const { return outcome(abandon_reviewer_candidate({id})); }
  Result<void> restart() const {
    TRY(recover_at_start_up());
    return recover_reviewer_test(id);
  }

  /// What the watcher records of a flight.
  void fly() const {
    auto evidence = read_simulator_process_evidence(id).value();
    evidence.process_name = "FlightSimulator.exe";
    evidence.started_at = evidence.stopped_at = now_rfc3339();
    put_file(recovery_files() / "simulator-process.json", write_record(evidence));
  }

  std::optional<ReviewerCandidateTestState> state() const { return find_reviewer_state(id).value(); }
  Result<ReviewerResumeState> resume() const {
    return compute_reviewer_resume_state(state().value(), {community, "msfs-2024"}, request_.target_token);
  }
  fs::path recovery_files() const { return reviewer_recovery_files_folder(id).value(); }
  static std::vector<NativeRegistryEntry> records() { return read_native_registry().value().document.entries; }

  /// Every byte in and beside Community, the registry's records and the manuals.
  Files picture() const {
    auto files = everything_in(community.parent_path());
    std::erase_if(files, [](const auto& file) { return file.first.starts_with("_talvena-quarantine"); });
    for (const auto& entry : records()) files["record " + entry.package_name] = write_record(entry);
    if (const auto manuals = documentation_root_folder().value(); is_present(manuals))
      for (const auto& [path, content] : everything_in(manuals))
        if (path.ends_with("manual.txt")) files["manual " + path] = content;
    return files;
  }

  const std::string id;
  HubReviewerDownloadTicket ticket;
  fs::path community;

 private:
  Result<void> in_phase(const Application* application, const std::function<Result<void>(ReviewerPhase&)>& run) const {
    InstallProgressReporter reporter(application, request_.operation_id, ticket.addon.id, "candidate");
    ReviewerPhase phase{request_, ticket, reporter};
    return run(phase);
  }

  std::optional<TestPackage> published_;
  std::string archive_;
  TestReviewerCandidateRequest request_;
};

const TestPackage& single_candidate() {
  static const auto package = single_package("2.0.0", {{"a.txt", "2"}});
  return package;
}
Review new_addon(int number = 1) { return Review(single_candidate(), {}, number); }
Review single_update() { return Review(single_candidate(), single_package("1.0.0", {{"a.txt", "1"}})); }
/// The candidate drops the package B.
Review bundle_update() {
  return Review(bundle_package("2.0.0", {{"A", {{"a.txt", "2"}}}}), bundle_package("1.0.0", {{"A", {}}, {"B", {}}}));
}

// ---- the kill loop -------------------------------------------------------------------------------------------------

enum class Phase { prepare, repair, uninstall, finalize, abandon };

class InterruptedReview {
 public:
  InterruptedReview(Review review, Phase phase) : review_(std::move(review)), phase_(phase) {}

  void survive() {
    as_ordinary_user([&] {
      const SmallDisk disk(memory_folder(), install_room);
      const CrashScenario scenario{.prepare = [&](const fs::path& data) { set_up(data); },
                                   .operation = [&](const fs::path&) { return operate(); },
                                   .recovery = [&](const fs::path&) { return review_.restart(); },
                                   .check = [&](const fs::path& data, Ending ending) { check(data, ending); },
                                   .one_pair_in = 397};
      survive_every_interruption(scenario);
      kill_recovery_after_each_checkpoint(scenario);
    });
  }

 private:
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
      put_file(review_.community / review_.state()->package_name / "mine/notes.txt", "rewritten");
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
    EXPECT_FALSE(review_.state() || is_present(review_.recovery_files()));

    auto ordinary = single_candidate();
    ordinary.identity.addon_id = review_.ticket.addon.id;
    EXPECT_EQ(error_of(review_.install(ordinary)), "");
  }

  void expect_whole_candidate(const ReviewerCandidateTestState& state) const {
    const auto resumed = review_.resume();
    EXPECT_TRUE(resumed && !resumed->repair_needed) << error_of(resumed);
    EXPECT_EQ(read_simulator_process_evidence(review_.id).value().prepared_at, state.started_at);
    for (const auto& entry : list_folder(review_.community).value_or(std::vector<FolderEntry>()))
      EXPECT_FALSE(entry.name.starts_with('.')) << entry.name;
    if (phase_ == Phase::prepare) return;
    EXPECT_EQ(read_file(review_.community / state.package_name / "mine/notes.txt", 99).value_or(""), "rewritten");
  }

  void expect_only_user_files() const {
    auto left = review_.picture();
    EXPECT_THAT(left, testing::Contains(testing::Pair(testing::EndsWith("/mine/notes.txt"), "rewritten")));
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
// Too slow for every run: --gtest_also_run_disabled_tests
TEST(InterruptedReview, DISABLED_EveryPhaseOfABundleUpdate) {
  for (const auto phase : {Phase::repair, Phase::uninstall, Phase::finalize})
    InterruptedReview(bundle_update(), phase).survive();
}

// ---- damage and odd places -----------------------------------------------------------------------------------------

class ReviewUnderWay : public testing::Test {
 protected:
  void prepare(Review& review) {
    review.enter(profile.path());
    before = review.picture();
    ASSERT_EQ(error_of(review.prepare()), "");
    review.fly();
  }

  const ScopedVariable local{"LOCALAPPDATA", nullptr}, roaming{"APPDATA", nullptr};
  const TemporaryFolder profile{memory_folder(install_room)};
  Files before;
};

TEST_F(ReviewUnderWay, ADamagedStateDeletesNothing) {
  auto review = single_update();
  prepare(review);
  const auto installed = review.picture();
  const auto file = reviewer_state_file_path(review.id).value();
  const auto expect_refused = [&] {
    ignore(review.restart(), "only its effect counts");
    EXPECT_EQ(error_of(review.abandon()), unusable_candidate_state);
    EXPECT_FALSE(review.uninstall());
    EXPECT_FALSE(review.prepare());
    EXPECT_EQ(review.picture(), installed);
    EXPECT_TRUE(is_present(review.recovery_files() / "baseline/example-scenery/a.txt"));
  };
  auto state = *review.state();
  state.checkpoint = "candidate-installed";
  for (const auto& damage : damages) {
    if (damage.name == "a link to nothing") continue;  // reads as no test at all
    SCOPED_TRACE(damage.name);
    fs::remove_all(file);
    damage.done_to(file, write_record(state));
    expect_refused();
  }
  fs::remove_all(file);
  for (const std::string name : {"", ".", "..", "../Community", "/"}) {
    SCOPED_TRACE("the package " + name);
    auto hostile = state;
    hostile.baseline_packages = {{.package_name = name}};
    ASSERT_TRUE(write_reviewer_state(hostile));
    expect_refused();
  }
  state.target_path = review.community.parent_path();
  state.baseline_packages = {{.package_name = "Community"}};
  ASSERT_TRUE(write_reviewer_state(state));
  expect_refused();
}

TEST_F(ReviewUnderWay, ThePurgeStaysInsideThePrivateCache) {
  auto review = new_addon();
  prepare(review);
  auto state = *review.state();
  const auto victim = resolve_package_cache_folder().value() / "victim";
  put_file(victim);
  state.private_cache_path = victim.parent_path() / ".reviewer/../victim";
  ASSERT_TRUE(write_reviewer_state(state));
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_TRUE(is_present(victim));
}

TEST_F(ReviewUnderWay, ADamagedSnapshotDeletesNothingAndLeavesTheUninstall) {
  auto review = bundle_update();
  prepare(review);
  const auto installed = review.picture();
  put_file(review.recovery_files() / "baseline/B/mine/notes.txt", "damaged");
  EXPECT_EQ(error_of(review.abandon()), "Reviewer baseline bytes no longer match their durable snapshot.");
  EXPECT_EQ(error_of(review.finalize()), "Reviewer baseline bytes no longer match their durable snapshot.");
  EXPECT_EQ(review.picture(), installed);
  EXPECT_EQ(error_of(review.uninstall()), "");
}

TEST_F(ReviewUnderWay, AFailedInstallKeepsAnEditThatReachedTheSnapshotThroughItsLink) {
  auto review = single_update();
  review.enter(profile.path());
  auto expected = review.picture();
  const auto application = on_stage("extract", [&] {
    const auto notes = review.community / "example-scenery/mine/notes.txt";
    EXPECT_EQ(fs::hard_link_count(notes), 2u);
    put_file(notes, expected["Community/example-scenery/mine/notes.txt"] = "edited");
    EXPECT_TRUE(cancel_install_operation("review"));
  });
  EXPECT_EQ(error_of(review.prepare(&application)), "Operation cancelled by user.");
  forget_cancelled_operation("review");
  EXPECT_EQ(review.picture(), expected);
  EXPECT_FALSE(review.state());
}

TEST_F(ReviewUnderWay, AbandoningSettlesAnUninstallThatStoppedHalfway) {
  auto review = single_update();
  prepare(review);
  set_change_hook([moved = std::make_shared<std::atomic<int>>()](std::string_view what, const fs::path& path) {
    if (what == "move" && path.native().contains(uninstall_prefix)) ++*moved;
    return *moved > 1 ? EIO : 0;
  });
  EXPECT_THAT(error_of(review.finalize()), HasSubstr("Reviewer baseline recovery also failed: "));
  set_change_hook(nullptr);
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_EQ(review.picture(), before);
  EXPECT_EQ(error_of(review.install(single_candidate())), "");
}

TEST_F(ReviewUnderWay, AFullDiskLeavesThePublishedVersionInPlace) {
  as_ordinary_user([&] {
    SmallDisk disk(profile.path(), 600 << 20);
    Review review(single_candidate(), single_package("1.0.0", {{"a.txt", "1"}}));
    review.enter(profile.path());
    put_file(review.community / "example-scenery/mine/large.dds", std::string(2 << 20, 'x'));
    const auto expected = review.picture();
    const auto application = on_stage("manifest", [&] { disk.fill(1 << 20); });
    EXPECT_THAT(error_of(review.prepare(&application)),
                testing::AllOf(HasSubstr("No space left on device"), testing::Not(HasSubstr("also failed"))));
    EXPECT_TRUE(review.picture() == expected);
    EXPECT_FALSE(review.state());
  });
}

TEST_F(ReviewUnderWay, FinalizesWhereNoRenameLeavesCommunity) {
  for (const std::string_view place : {"a disk of its own", "a bind mount", "a read-only parent"})
    as_ordinary_user([&] {
      SCOPED_TRACE(place);
      const SmallDisk disk(profile.path(), install_room);
      auto review = single_update();
      review.use(profile.path());
      fs::create_directories(review.community);
      std::optional<SmallDisk> own;
      std::optional<Mount> bound;
      if (place == "a disk of its own") own.emplace(review.community, install_room);
      else if (place == "a bind mount") bound.emplace(review.community);
      else fs::permissions(review.community.parent_path(), fs::perms::owner_write, fs::perm_options::remove);
      prepare(review);
      EXPECT_EQ(error_of(review.finalize()), "");
      EXPECT_EQ(review.picture(), before);
    });
}

TEST_F(ReviewUnderWay, NothingChangesWhileTheSimulatorRuns) {
  constexpr auto close_it = "Close Microsoft Flight Simulator before the Hub changes the Community folder.";
  auto review = single_update();
  prepare(review);
  const auto installed = review.picture();
  std::optional<StandInSimulator> simulator(std::in_place);
  EXPECT_EQ(error_of(review.prepare()), "Close Microsoft Flight Simulator before preparing this reviewer candidate.");
  for (const auto& refused : {review.repair(), review.finalize(), review.uninstall(), review.abandon()})
    EXPECT_EQ(error_of(refused), close_it);
  EXPECT_EQ(review.picture(), installed);

  // Started in the middle of a phase, it postpones the way back too.
  const auto application = on_stage("done", [&] { simulator.emplace(); });
  simulator.reset();
  EXPECT_EQ(error_of(review.repair(&application)), close_it);
  EXPECT_EQ(error_of(review.restart()), close_it);
  simulator.reset();
  EXPECT_EQ(error_of(review.restart()), "");
  EXPECT_EQ(review.picture(), installed);
  EXPECT_TRUE(require_completed_simulator_run(*review.state())) << "the flight before the repair still counts";

  ASSERT_EQ(error_of(review.abandon()), "");
  auto again = new_addon();
  const TemporaryFolder other(memory_folder(install_room));
  again.enter(other.path());
  const auto empty = again.picture();
  const auto during_prepare = on_stage("done", [&] { simulator.emplace(); });
  EXPECT_EQ(error_of(again.prepare(&during_prepare)),
            fmt::format("{0} Reviewer baseline recovery also failed: {0}", close_it));
  EXPECT_EQ(error_of(again.restart()), close_it);
  EXPECT_TRUE(is_present(again.community / "example-scenery/a.txt"));
  simulator.reset();
  EXPECT_EQ(error_of(again.restart()), "");
  EXPECT_EQ(again.picture(), empty);
}

TEST_F(ReviewUnderWay, AnotherCandidateCannotTakeTheSamePackage) {
  auto first = new_addon(), second = new_addon(2);
  prepare(first);
  fs::remove_all(first.community / "example-scenery");  // as in the middle of finalizing
  second.enter(profile.path());
  EXPECT_THAT(error_of(second.prepare()), HasSubstr("appartient à une session du canal privé"));
}

TEST_F(ReviewUnderWay, PrepareRefusesWhatIsNotAsTheTicketSays) {
  const std::pair<std::function<void(Review&)>, std::string_view> cases[]{
      {[](Review& review) { review.ticket.manifest_byte_size++; }, "manifest size does not match its ticket."},
      {[](Review& review) { review.ticket.manifest_sha256 = review.ticket.sha256; }, "SHA-256 does not match"},
      {[](Review& review) { review.ticket.revision_id = uuid(9); }, "revision does not match its ticket."},
      {[](Review& review) { review.ticket.predecessor.reset(); }, "Le dossier « example-scenery » existe déjà"},
      {[](Review& review) { review.ticket.predecessor->version_id = uuid(9); }, "installed predecessor does not match"},
      {[](Review& review) { put_file(review.community / "example-scenery/a.txt", "3"); }, "Managed file changed"},
      {[](Review& review) { fs::create_symlink("..", review.community / "example-scenery/up"); }, "refuses links"},
      {[](Review& review) { EXPECT_TRUE(remove_native_registry_entry("example-scenery", review.community)); },
       "Install the exact published predecessor"}};
  for (const auto& [spoil, refusal] : cases) {
    const TemporaryFolder data(memory_folder(install_room));
    auto review = single_update();
    review.enter(data.path());
    spoil(review);
    const auto spoiled = review.picture();
    EXPECT_THAT(error_of(review.prepare()), HasSubstr(refusal));
    EXPECT_EQ(review.picture(), spoiled);
    EXPECT_FALSE(review.state());
  }
}

TEST_F(ReviewUnderWay, ATicketOfAnotherRunOrAnEditedManifestIsRefused) {
  auto review = single_update();
  prepare(review);
  auto other_run = review;
  other_run.ticket.native_run_id = uuid(9);
  for (const auto& refused : {other_run.prepare(), other_run.repair(), other_run.finalize()})
    EXPECT_EQ(error_of(refused), "The reviewer ticket does not match the installed test candidate.");

  std::ofstream(review.community / "example-scenery" / install_manifest_name, std::ios::app) << ' ';
  for (const auto& refused : {review.prepare(), review.repair(), review.uninstall()})
    EXPECT_EQ(error_of(refused), protected_state_mismatch().error().message);
  EXPECT_THAT(error_of(review.finalize()), HasSubstr("Managed file changed before reviewer finalization"));
  EXPECT_EQ(review.picture(), before) << "a failed proof ends the test";
}

}  // namespace
}  // namespace hub
