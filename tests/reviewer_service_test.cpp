// A reviewer's test through hub-call, from the service's ticket to its acknowledgement of the receipt.

#include <gmock/gmock.h>

#include "base/uuid.hpp"
#include "library/commands.hpp"
#include "operations/managed_files.hpp"
#include "operations/operation_lock.hpp"
#include "packages/documentation_store.hpp"
#include "support/installed_examples.hpp"
#include "support/paired_account.hpp"
#include "support/review_examples.hpp"

namespace hub {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::SizeIs;

constexpr auto held_by_test = "appartient à une session du canal privé";
constexpr auto no_flight = "Launch and then fully close Microsoft Flight Simulator after preparing this candidate.";

std::string text(const Json& object, std::string_view key) { return *object.find<std::string>(key); }

/// The digest of an inventory, computed apart from the Hub's code.
std::string digest_of(const Files& files) {
  std::string listed;
  for (const auto& [path, content] : files)
    listed += fmt::format(R"({}{{"path":"{}","sha256":"{}","sizeBytes":{}}})", listed.empty() ? "" : ",", path,
                          sha256_lower_hex(content), content.size());
  return sha256_lower_hex('[' + listed + ']');
}

class ReviewerTest : public testing::Test {
 protected:
  ReviewerTest() {
    pair_with_service();
    control("DELETE", "/log");
    restart();
  }
  ~ReviewerTest() override { control("DELETE", "/switches"); }

  void restart() { hub.emplace(); }

  /// Offers version 2 of an add-on that no other test has. For an update, version 1 is installed first and gets files
  /// of the user's; as a bundle it has manuals, and a package that the candidate drops.
  void offer(const std::string& profile, bool is_update) {
    const bool is_bundle = profile.ends_with('2');
    const auto members = [&](bool with_old) {
      if (!is_bundle) return fmt::format(R"("profile":"{}")", profile);
      const auto folder = [&](std::string_view end) {
        return fmt::format(R"({{"folder":"{}{}","size":9}})", slug, end);
      };
      return fmt::format(R"("profile":"{}","manuals":true,"folders":[{},{}{}])", profile, folder(""), folder("-b"),
                         with_old ? "," + folder("-old") : "");
    };
    simulator.write("other-addon/other.txt", "other");
    if (is_update) {
      publish_addon(slug, "1.0.0", members(true));
      published = catalog_request(*hub, slug, simulator.token);
      ASSERT_EQ(error_of(install_through(*hub, *published)), "");
      simulator.write(notes, "mine");
      if (is_bundle) simulator.write(slug + "-old/livery.dds", "mine too");
      hub->value("get_installed_addons");
    }
    id = offer_candidate(slug, "2.0.0", members(false));
    before = picture();
  }

  std::string run(const std::string& phase, bool confirmed = true) {
    return hub->call("test_reviewer_candidate", as_request(TestReviewerCandidateRequest{
                                                    id, "review-1", phase, "msfs-2024", simulator.token, confirmed}));
  }
  std::string abandon(bool discards_receipt = false) {
    return hub->call("abandon_reviewer_candidate", as_request(AbandonReviewerCandidateRequest{id, discards_receipt}));
  }
  std::string resume(std::string token = {}) {
    const auto test = state();
    return hub->call("get_reviewer_candidate_resume_state",
                     as_request(GetReviewerCandidateResumeStateRequest{
                         id, test.artifact_id, test.package_sha256, test.manifest_sha256, test.addon_id,
                         test.addon_version_id, test.version, test.update_from_version_id, test.update_from_sha256,
                         "msfs-2024", token.empty() ? simulator.token : token}));
  }
  /// The answer, or the error as its status.
  static ReviewerTestResult result_of(const std::string& answer) {
    if (const auto error = error_of(answer); !error.empty()) return {.status = error};
    return read_record<ReviewerTestResult>(*parse_json(answer)->find("ok")).value();
  }

  /// A Hub that starts looks at the processes at once; one that runs, every two seconds.
  void fly(bool with_restarts = true) {
    const auto evidence = [&] { return read_simulator_process_evidence(id).value(); };
    {
      const StandInSimulator running("FLIGHTSIMULATOR2024.EXE");
      if (with_restarts) restart();
      ASSERT_TRUE(eventually([&] { return evidence().started_at.has_value(); }));
      EXPECT_THAT(error_of(run("finalize")), EndsWith(no_flight));
    }
    if (with_restarts) restart();
    ASSERT_TRUE(eventually([&] { return evidence().stopped_at.has_value(); }));
  }

  /// Finalizes, and the service's answer to the receipt is as `trouble` says.
  void leave_receipt_pending(std::string_view trouble) {
    offer("tvpkg-1", true);
    ASSERT_EQ(error_of(run("prepare")), "");
    simulator.write(notes, "rewritten in flight");
    fly();
    change_answers(receipt_path(), fmt::format(R"({},"times":1)", trouble));
    const auto answer = run("finalize");
    const auto waiting = result_of(answer);
    ASSERT_EQ(waiting.status, "receipt-pending");
    expect_files_set_aside(answer);
    EXPECT_EQ(picture(), before);
    EXPECT_FALSE(is_present(reviewer_recovery_files_folder(id).value()));
  }

  void let_run_expire() const {
    control("PATCH", "/account",
            fmt::format(R"({{"reviews":{{"{}":{{"runs":{{"{}":{{"receiptExpiresAt":"2020-01-01T00:00:00Z"}}}}}}}}}})",
                        id, state().native_run_id));
  }

  ReviewerCandidateTestState state() const { return read_compatible_reviewer_state(id).value(); }
  std::string receipt_path() const { return account_api(fmt::format("reviewer-candidates/{}/receipt", id)); }

  Files picture() const { return picture_of(simulator.community); }

  /// What was written in flight, and where the answer says.
  static void expect_files_set_aside(const std::string& answer) {
    std::vector<std::string> found;
    const auto parsed = parse_json(answer).value();
    ASSERT_TRUE(parsed.find("quarantinePaths")) << answer;
    for (const auto& folder : *parsed.find<Json::Array>("quarantinePaths"))
      found.push_back(read_file(fs::path(*folder.if_text()) / "mine/notes.txt", 99).value_or(""));
    EXPECT_THAT(found, testing::Contains("rewritten in flight"));
  }

  void expect_test_ended() const {
    for (const auto* folder : {".reviewer", ".reviewer-state"})
      for (const auto& [path, content] : everything_in(resolve_package_cache_folder().value() / folder))
        EXPECT_TRUE(content == "(folder)" || path.ends_with(".lock")) << path;
  }

  const InventedSimulator simulator;
  const std::string slug = "test-" + format_uuid(random_uuid()).substr(0, 8), notes = slug + "/mine/notes.txt";
  std::optional<HubCall> hub;
  std::optional<InstallAddonRequest> published;
  std::string id;
  Files before;
};

class ReviewerTestOfEachKind : public ReviewerTest, public testing::WithParamInterface<std::tuple<std::string, bool>> {
 protected:
  /// Prepares, and the user's files are rewritten in place.
  void install_candidate() {
    const auto prepared = result_of(run("prepare"));
    ASSERT_EQ(prepared.status, "installed-for-test");
    EXPECT_THAT(prepared.lifecycle_checks, ElementsAre(is_update ? "update" : "install"));
    EXPECT_THAT(everything_in(simulator.community)[slug + "/manifest.json"], HasSubstr("2.0.0"));
    EXPECT_FALSE(is_present(simulator.community / (slug + "-old") / "manifest.json"));
    EXPECT_EQ(is_present(simulator.community / notes), is_update);
    simulator.write(notes, "rewritten in flight");
    if (const auto retired = slug + "-old/livery.dds"; is_present(simulator.community / retired))
      simulator.write(retired, "repainted in flight");
  }

  void expect_earned_receipt(const Json& receipt, Files installed) const {
    std::erase_if(installed, [&](const auto& file) {
      return file.second == "(folder)" || !file.first.starts_with(slug) || file.first.contains("-old/");
    });
    const Files own{{notes, installed.extract(notes).mapped()}};
    const std::uint64_t managed = installed.size();
    std::erase_if(installed, [](const auto& file) { return file.first.ends_with(install_manifest_name); });
    const auto& evidence = *receipt.find("evidence");
    EXPECT_EQ(*evidence.find("installManagedFileCount"), Json(managed));
    EXPECT_EQ(text(evidence, "installedPayloadInventorySha256"), digest_of(installed));
    EXPECT_EQ(text(evidence, "repairRestoredPath"), installed.begin()->first);
    EXPECT_EQ(text(evidence, "repairRestoredSha256"), sha256_lower_hex(installed.begin()->second));
    EXPECT_EQ(text(evidence, "unmanagedInventorySha256"), digest_of(own));
    EXPECT_EQ(*evidence.find("unmanagedFileCount"), Json(std::uint64_t{1}));
    EXPECT_EQ(*evidence.find("freshInstallAfterUpdate"), Json(is_update));
    EXPECT_EQ(*evidence.find("updateFromSha256"), published ? Json(*published->sha256) : Json());
    const auto& flight = *receipt.find("simulatorProcessEvidence");
    EXPECT_EQ(text(flight, "processName"), "FlightSimulator2024.exe");
    EXPECT_TRUE(std::ranges::is_sorted(std::vector{text(receipt, "startedAt"), text(flight, "startedAt"),
                                                   text(flight, "stoppedAt"), text(receipt, "completedAt")},
                                       {}, parse_rfc3339));
  }

  const std::string profile = std::get<0>(GetParam());
  const bool is_update = std::get<1>(GetParam());
};

TEST_P(ReviewerTestOfEachKind, AbandoningAndFinalizingLeaveCommunityAsBefore) {
  offer(profile, is_update);
  ASSERT_NO_FATAL_FAILURE(install_candidate());
  if (published) {
    EXPECT_THAT(error_of(install_through(*hub, *published)), HasSubstr(held_by_test));
    EXPECT_THAT(error_of(uninstall_through(*hub, *published)), HasSubstr(held_by_test));
  }
  const auto answer = abandon();
  const auto abandoned = result_of(answer);
  EXPECT_EQ(abandoned.status, "abandoned");
  expect_files_set_aside(answer);
  EXPECT_EQ(picture(), before);
  expect_test_ended();

  ASSERT_NO_FATAL_FAILURE(install_candidate());
  const auto installed = everything_in(simulator.community);
  ASSERT_NO_FATAL_FAILURE(fly());
  control("DELETE", "/log");
  hub->events.clear();
  const auto ended = run("finalize");
  const auto finalized = result_of(ended);
  ASSERT_EQ(finalized.status, "passed");
  EXPECT_THAT(finalized.lifecycle_checks, SizeIs(is_update ? 4 : 3));
  expect_files_set_aside(ended);
  EXPECT_EQ(picture(), before);
  expect_test_ended();

  const auto installs = std::ranges::count_if(hub->events, [](auto& event) { return event.contains(R"("done")"); });
  EXPECT_EQ(installs, is_update ? 2 : 1);
  for (const auto log = control("GET", "/log"); const auto& request : *log.if_array())
    EXPECT_EQ(text(request, "method"), "POST") << "finalizing downloads nothing: " << text(request, "path");
  const auto receipts = requests_to(receipt_path());
  ASSERT_THAT(receipts, SizeIs(1));
  expect_earned_receipt(parse_json(text(receipts.front(), "body")).value(), installed);
  if (published) {
    EXPECT_EQ(error_of(install_through(*hub, catalog_request(*hub, slug, simulator.token))), "");
  }
}

INSTANTIATE_TEST_SUITE_P(, ReviewerTestOfEachKind,
                         testing::Combine(testing::Values<std::string>("tvpkg-1", "tvpkg-2", "install-recipe-1",
                                                                       "install-recipe-2"),
                                          testing::Bool()));

TEST_F(ReviewerTest, ARepairNeedsANewFlight) {
  const TemporaryFolder other_disk(memory_folder());
  const ScopedVariable cache("TALVENA_HUB_CACHE_DIR", other_disk.path().c_str());
  restart();
  offer("tvpkg-2", true);
  ASSERT_EQ(error_of(run("prepare")), "");
  EXPECT_THAT(error_of(run("finalize")), EndsWith(no_flight));
  fly();
  hub->value("get_installed_addons");
  EXPECT_THAT(resume(), HasSubstr(R"("lifecycleChecks":["update"],"repairNeeded":false)"));
  EXPECT_EQ(result_of(run("prepare")).message, "L’installation a été retrouvée dans le dossier MSFS sélectionné.");

  fs::remove(simulator.community / (slug + "-b") / "layout.json");
  EXPECT_THAT(resume(), HasSubstr(R"("repairNeeded":true)"));
  EXPECT_THAT(error_of(run("prepare")), HasSubstr("Cette installation doit être réparée."));
  EXPECT_THAT(result_of(run("repair")).lifecycle_checks, ElementsAre("update", "repair"));
  EXPECT_THAT(resume(), HasSubstr(R"("repairNeeded":false)"));
  EXPECT_EQ(resume("target-v1-of-another-folder"), R"({"ok":null})") << "a test elsewhere is no damage";
  EXPECT_THAT(error_of(run("finalize")), EndsWith(no_flight));

  fly(/*with_restarts=*/false);
  EXPECT_THAT(error_of(run("finalize", false)),
              EndsWith("Confirm the simulator test before finalizing this candidate."));
  EXPECT_EQ(result_of(run("finalize")).status, "passed");
  EXPECT_EQ(picture(), before);
}

TEST_F(ReviewerTest, AManualUninstallKeepsTheUsersFilesAndBringsNothingBack) {
  offer("tvpkg-2", true);
  ASSERT_EQ(error_of(run("prepare")), "");
  EXPECT_EQ(result_of(run("uninstall")).status, "uninstalled");
  auto left = picture();
  std::erase_if(left, [](const auto& file) { return file.second == "(folder)"; });
  EXPECT_EQ(left, (Files{{"Community/other-addon/other.txt", "other"},
                         {"Community/" + notes, "mine"},
                         {"Community/" + slug + "-old/livery.dds", "mine too"}}));
  expect_test_ended();
  EXPECT_EQ(error_of(install_through(*hub, *published)), "");
}

TEST_F(ReviewerTest, AReceiptWhoseAnswerIsLostIsSentAgainAndSealedOnce) {
  ASSERT_NO_FATAL_FAILURE(leave_receipt_pending(R"("cutAfter":5)"));
  restart();
  EXPECT_EQ(error_of(hub->call("scan_community_folder", as_request(ScanCommunityRequest{simulator.token}))), "");
  EXPECT_NE(picture(), before) << "the scan has dated the registry's record";
  EXPECT_THAT(resume(), HasSubstr(R"("status":"receipt-pending")"));
  EXPECT_THAT(error_of(run("prepare")), HasSubstr("La validation précédente attend sa confirmation."));
  EXPECT_THAT(error_of(run("uninstall")), HasSubstr("A pending validation or recovery must be completed"));
  EXPECT_THAT(error_of(abandon()), HasSubstr("Une validation terminée attend encore son envoi"));

  simulator.write(notes, "edited since");
  const auto sent = result_of(run("finalize", false));
  EXPECT_EQ(sent.message, "La validation terminée a été scellée dans Talvena.");
  EXPECT_THAT(sent.lifecycle_checks, ElementsAre("install", "update", "repair", "uninstall"));
  const auto runs = *control("GET", "/account").find("reviews")->find(id)->find<Json::Object>("runs");
  ASSERT_THAT(runs, SizeIs(1));
  EXPECT_EQ(sent.receipt_sha256, text(*runs.front().value.find("acknowledgement"), "receiptSha256"));
  expect_test_ended();
}

TEST_F(ReviewerTest, AnExpiredReceiptEndsTheTest) {
  ASSERT_NO_FATAL_FAILURE(leave_receipt_pending(R"("status":503)"));
  let_run_expire();
  EXPECT_THAT(error_of(run("finalize")), HasSubstr("The previous reviewer authorization expired after Community"));
  EXPECT_EQ(picture(), before);
  expect_test_ended();
}

TEST_F(ReviewerTest, AReceiptThatIsNeverAcceptedHindersNothingAndCanBeAbandoned) {
  ASSERT_NO_FATAL_FAILURE(leave_receipt_pending(R"("status":403)"));
  EXPECT_EQ(error_of(uninstall_through(*hub, *published)), "");
  const auto uninstalled = picture();
  EXPECT_THAT(abandon(), HasSubstr(R"("code":"receipt_pending")"));
  const auto abandoned = result_of(abandon(/*discards_receipt=*/true));
  EXPECT_EQ(abandoned.status, "abandoned");
  EXPECT_EQ(picture(), uninstalled);
  expect_test_ended();
}

TEST_F(ReviewerTest, ALostAuthorisationUndoesOnlyARunThatWasCutShort) {
  offer("tvpkg-1", false);
  ASSERT_EQ(error_of(run("prepare")), "");
  const auto installed = picture();
  let_run_expire();
  EXPECT_THAT(error_of(run("repair")), HasSubstr("Cette session de test a expiré."));
  control("PATCH", "/account", fmt::format(R"({{"reviews":{{"{}":{{"withdrawn":true}}}}}})", id));
  EXPECT_THAT(error_of(run("repair")), HasSubstr("L’autorisation privée n’est plus disponible."));
  EXPECT_EQ(picture(), installed);

  auto cut_short = state();
  ASSERT_TRUE(record_reviewer_checkpoint(cut_short, "candidate-installed"));
  EXPECT_EQ(result_of(run("prepare")).message,
            "Le test local a été abandonné et Community a été restauré : La version a été retirée.");
  EXPECT_EQ(picture(), before);
  EXPECT_THAT(error_of(run("prepare")), EndsWith(": La version a été retirée."));
}

TEST_F(ReviewerTest, FinalizingFetchesAMissingArchiveBeforeItChangesAnything) {
  offer("tvpkg-1", true);
  ASSERT_EQ(error_of(run("prepare")), "");
  fly();
  const auto installed = picture();
  fs::remove(state().private_cache_path);
  change_answers(fmt::format("/candidates/{}/{}.tvpkg", id, state().package_sha256), R"("status":404)");
  EXPECT_NE(error_of(run("finalize")), "");
  EXPECT_EQ(picture(), installed);
  control("DELETE", "/switches");
  EXPECT_EQ(result_of(run("finalize")).status, "passed");
  EXPECT_EQ(picture(), before);
}

TEST_F(ReviewerTest, AFailedProofEndsTheTestAndTheAnswerSaysSo) {
  offer("tvpkg-2", true);
  ASSERT_EQ(error_of(run("prepare")), "");
  fly();
  const auto manuals = documentation_lock_path(state().addon_id, state().version).value();
  std::optional installer = acquire_operation_lock(manuals, "other").value();
  const auto ended = result_of(run("finalize"));
  EXPECT_EQ(ended.message, "Le test local a été abandonné et Community a été restauré.");
  EXPECT_THAT(ended.failure.value_or(""), HasSubstr("Another operation is already running"));
  installer.reset();
  restart();  // which removes the candidate's manuals
  hub->end();
  EXPECT_EQ(picture(), before);
  expect_test_ended();
}

TEST_F(ReviewerTest, FinalizingRecoversAnInterruptedRunBeforeItSaysSo) {
  offer("tvpkg-1", true);
  ASSERT_EQ(error_of(run("prepare")), "");
  auto interrupted = state();
  ASSERT_TRUE(record_reviewer_checkpoint(interrupted, "repair-damaged"));
  EXPECT_THAT(error_of(run("finalize")), HasSubstr("The previous reviewer run was recovered."));
  EXPECT_EQ(picture(), before);
  expect_test_ended();
}

TEST_F(ReviewerTest, TheStartUndoesAnInterruptedRunButIgnoresACopyOfAState) {
  offer("tvpkg-1", true);
  ASSERT_EQ(error_of(run("prepare")), "");
  const auto installed = picture();
  auto interrupted = state();
  interrupted.checkpoint = "repair-damaged";
  const auto copy = reviewer_state_folder().value() / (id + " - Copy.json");
  put_file(copy, write_record(interrupted));
  restart();
  hub->end();  // waits for the recovery
  EXPECT_EQ(picture(), installed);

  fs::rename(copy, reviewer_state_file_path(id).value());
  restart();
  hub->end();
  EXPECT_EQ(picture(), before);
  expect_test_ended();
}

TEST_F(ReviewerTest, AnInterruptedRunIsUndoneAsSoonAsTheSimulatorHasClosed) {
  offer("tvpkg-1", true);
  ASSERT_EQ(error_of(run("prepare")), "");
  const auto installed = picture();
  auto interrupted = state();
  ASSERT_TRUE(record_reviewer_checkpoint(interrupted, "repair-damaged"));
  {
    const StandInSimulator running;
    restart();
    EXPECT_THAT(resume(), HasSubstr(R"("status":"recovery-pending")"));
    EXPECT_EQ(picture(), installed);
  }
  EXPECT_TRUE(eventually([&] { return !is_present(reviewer_state_file_path(id).value()); }));
  EXPECT_EQ(picture(), before);
  expect_test_ended();
}

TEST_F(ReviewerTest, RefusesBadRequestsAndASecondPhase) {
  offer("tvpkg-1", false);
  EXPECT_THAT(error_of(run("Prepare")), HasSubstr("phase must be prepare, repair, uninstall or finalize."));
  EXPECT_THAT(error_of(run("finalize", false)), HasSubstr("Install this candidate in Community before running its"));
  EXPECT_THAT(error_of(hub->call("test_reviewer_candidate",
                                 as_request(std::vector<std::string>{id, "a.b", "prepare", "", ""}))),
              HasSubstr("Reviewer operation identity is invalid."));
  EXPECT_THAT(error_of(hub->call("abandon_reviewer_candidate", R"({"request":["../x"]})")),
              HasSubstr("Reviewer candidate identity is invalid."));
  EXPECT_EQ(result_of(abandon()).message, "Aucun test local n’était actif pour cette version.");

  ASSERT_EQ(error_of(run("prepare")), "");
  const auto installed = picture();
  const auto first_phase = lock_reviewer_candidate(id).value();
  for (const auto& answer : {run("prepare"), run("repair"), run("finalize"), run("uninstall"), abandon()})
    EXPECT_THAT(error_of(answer), EndsWith("Another native operation is already using this reviewer candidate."));
  EXPECT_EQ(picture(), installed);
}

}  // namespace
}  // namespace hub
