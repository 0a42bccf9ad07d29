// A reviewer's test with damaged files, failing disks and a running simulator.

#include <gmock/gmock.h>

#include <atomic>

#include "operations/managed_files.hpp"
#include "operations/operation_journal.hpp"
#include "operations/operation_lock.hpp"
#include "packages/extraction.hpp"
#include "support/ordinary_user.hpp"
#include "support/review_examples.hpp"

namespace hub {
namespace {

using testing::HasSubstr;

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

TEST_F(ReviewUnderWay, PruningSparesArchivesOfTestsAndCandidatesInUse) {
  auto review = new_addon();
  prepare(review);
  const auto private_file = [](int candidate, std::string_view name) {
    return private_archive_path(review_uuid(candidate), sha256_lower_hex("")).value().parent_path() / name;
  };
  const auto archive = fs::path(review.state()->private_cache_path), partial = private_file(1, "a.download"),
             forgotten = private_file(2, "a.tvpkg"), downloading = private_file(3, "a.download"),
             recent = private_file(4, "a.download");
  for (const auto& file : {partial, forgotten, downloading, recent}) put_file(file);
  for (const auto& file : {archive, partial, forgotten, downloading})
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(49));
  const auto lock = lock_reviewer_candidate(review_uuid(3)).value();

  const auto unreadable = reviewer_state_file_path(review_uuid(5)).value();
  put_file(unreadable, "damaged");
  prune_private_cache(std::chrono::hours(48));
  EXPECT_TRUE(is_present(forgotten)) << "it may be the archive of the unreadable state";
  fs::remove(unreadable);

  prune_private_cache(std::chrono::hours(48));
  EXPECT_FALSE(is_present(partial) || is_present(forgotten.parent_path()));
  EXPECT_TRUE(is_present(archive) && is_present(downloading) && is_present(recent));
  prune_private_cache(std::chrono::hours(0));
  EXPECT_FALSE(is_present(recent));
  EXPECT_TRUE(is_present(archive) && is_present(downloading));
}

TEST_F(ReviewUnderWay, AnIncompleteSnapshotDeletesNothingAndLeavesTheUninstall) {
  auto review = bundle_update();
  prepare(review);
  const auto installed = review.picture();
  fs::remove(review.recovery_files() / "baseline/B/mine/notes.txt");
  EXPECT_EQ(error_of(review.abandon()), "Reviewer baseline bytes no longer match their durable snapshot.");
  EXPECT_EQ(error_of(review.finalize()), "Reviewer baseline bytes no longer match their durable snapshot.");
  EXPECT_EQ(review.picture(), installed);
  EXPECT_EQ(error_of(review.uninstall()), "");
}

TEST_F(ReviewUnderWay, AFailedInstallKeepsWhatTheUserHasEditedMeanwhile) {
  auto review = single_update();
  review.enter(profile.path());
  auto expected = review.picture();
  const auto application = on_stage("extract", [&] {
    const auto notes = review.community / "example-scenery/mine/notes.txt";
    put_file(notes, expected["Community/example-scenery/mine/notes.txt"] = "edited");
    put_file(notes.parent_path() / "new.txt", expected["Community/example-scenery/mine/new.txt"] = "new");
    EXPECT_TRUE(cancel_install_operation("review"));
  });
  EXPECT_EQ(error_of(review.prepare(&application)), "Operation cancelled by user.");
  forget_cancelled_operation("review");
  EXPECT_EQ(review.picture(), expected);
  EXPECT_FALSE(review.state());
}

TEST_F(ReviewUnderWay, CanBeAbandonedAfterTheUserHasEditedHisFileDuringTheInstall) {
  auto review = single_update();
  review.enter(profile.path());
  before = review.picture();
  const auto notes = review.community / "example-scenery/mine/notes.txt";
  auto writer = FileWriter::open(notes, Opening::replace).value();
  ASSERT_TRUE(writer.write(before["Community/example-scenery/mine/notes.txt"]));
  const auto application = on_stage("extract", [&] { EXPECT_TRUE(writer.write(", edited")); });
  ASSERT_EQ(error_of(review.prepare(&application)), "");
  ASSERT_TRUE(writer.write(" and again"));
  EXPECT_THAT(read_file(notes, 99).value_or(""), testing::EndsWith(", edited and again"));
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_EQ(review.picture(), before);
  EXPECT_THAT(
      everything_in(review.community.parent_path() / "_talvena-quarantine"),
      testing::Contains(testing::Pair(testing::EndsWith("/notes.txt"), testing::EndsWith(", edited and again"))));
}

// The snapshot holds links to the managed files.
TEST_F(ReviewUnderWay, EndsAfterTheUserHasEditedAManagedFileDuringTheInstall) {
  for (const bool abandons : {true, false}) {
    const TemporaryFolder data(memory_folder(install_room));
    auto review = single_update();
    review.enter(data.path());
    auto expected = review.picture();
    const auto edit = [&] {
      put_file(review.community / "example-scenery/a.txt", expected["Community/example-scenery/a.txt"] = "tuned");
    };
    const auto application = on_stage("extract", edit);
    ASSERT_EQ(error_of(review.prepare(&application)), "");
    review.fly();
    EXPECT_EQ(error_of(abandons ? review.abandon() : review.finalize()), "");
    EXPECT_EQ(review.picture(), expected);
  }
}

// The user's files of such a package stay where they are.
TEST_F(ReviewUnderWay, AnEditInAPackageThatTheCandidateDropsDoesNotReachTheSnapshot) {
  const auto published = bundle_package("1.0.0", {{"A", {}}, {"B", {}}});
  auto candidate = single_package("2.0.0", {{"a.txt", "2"}}, "A");
  candidate.identity.addon_id = published.identity.addon_id;
  Review review(candidate, published);
  prepare(review);
  put_file(review.community / "B/mine/notes.txt", "edited");
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_EQ(review.picture(), before);
  EXPECT_THAT(everything_in(review.community.parent_path() / "_talvena-quarantine"),
              testing::Contains(testing::Pair(testing::EndsWith("/notes.txt"), "edited")));
}

TEST_F(ReviewUnderWay, OnlyAFolderWithNewFilesOfTheUserGoesToQuarantine) {
  auto review = new_addon();
  prepare(review);
  const auto quarantine = review.community.parent_path() / "_talvena-quarantine";
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_FALSE(is_present(quarantine));

  prepare(review);
  put_file(review.community / "example-scenery/livery.dds", "mine");
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_EQ(review.picture(), before);
  EXPECT_THAT(everything_in(quarantine), testing::Contains(testing::Pair(testing::EndsWith("/livery.dds"), "mine")));

  fs::remove_all(quarantine);
  prepare(review);
  put_file(review.community / "example-scenery/manifest.json", "tuned");
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_EQ(review.picture(), before);
  const auto kept = everything_in(quarantine);
  EXPECT_EQ(kept.size(), 2u) << "the folder and the file";
  EXPECT_THAT(kept, testing::Contains(testing::Pair(testing::EndsWith("/manifest.json"), "tuned")));
}

TEST_F(ReviewUnderWay, WhatCannotBeReadInTheReviewersQuarantineIsKept) {
  as_ordinary_user([&] {
    auto review = single_update();
    prepare(review);
    const auto packages = review.community.parent_path(), aside = packages / ".talvena-review-quarantine" / review.id;
    put_file(aside / "example-scenery/notes.txt", "edited");
    fs::permissions(aside, fs::perms::none);
    EXPECT_THAT(error_of(review.abandon()), HasSubstr("Permission denied"));
    fs::permissions(aside, fs::perms::owner_all);
    EXPECT_EQ(error_of(review.abandon()), "");
    EXPECT_EQ(review.picture(), before);
    EXPECT_THAT(everything_in(packages / "_talvena-quarantine"),
                testing::Contains(testing::Pair(testing::EndsWith("/notes.txt"), "edited")));
  });
}

TEST_F(ReviewUnderWay, NoPhaseBeginsWhileSomethingIsMountedInItsPackage) {
  as_ordinary_user([&] {
    auto review = single_update();
    prepare(review);
    const auto disk = review.community / "example-scenery/my disk";
    put_file(disk / "livery.dds", "mine");
    const auto installed = review.picture();
    const Mount mount(disk);
    for (const auto& refusal : {error_of(review.repair()), error_of(review.finalize()), error_of(review.uninstall())})
      EXPECT_THAT(refusal, HasSubstr("est monté"));
    EXPECT_EQ(review.state()->checkpoint, "candidate-registered");
    EXPECT_EQ(review.picture(), installed);
  });
}

TEST_F(ReviewUnderWay, AFileThatIsSavedWhenTheProofsBeginIsKept) {
  auto review = single_update();
  prepare(review);
  set_change_hook([&, is_saved = false](std::string_view, const fs::path&) mutable {
    if (!std::exchange(is_saved, true)) std::ofstream(review.community / "example-scenery/a.txt") << "tuned";
    return 0;
  });
  EXPECT_THAT(error_of(review.finalize()), HasSubstr("Managed file changed"));
  set_change_hook(nullptr);
  EXPECT_EQ(review.picture(), before);
  EXPECT_THAT(everything_in(review.community.parent_path() / "_talvena-quarantine"),
              testing::Contains(testing::Pair(testing::EndsWith("/a.txt"), "tuned")));
}

// To save space, for example.
TEST_F(ReviewUnderWay, EndsWhenTheUserHasMovedThePackageAndPutALinkInItsPlace) {
  auto review = single_update();
  prepare(review);
  const auto package = review.community / "example-scenery", place = profile / "larger disk";
  fs::rename(package, place);
  fs::create_directory_symlink(place, package);
  const auto moved = everything_in(place);
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_EQ(review.picture(), before);
  EXPECT_EQ(everything_in(place), moved);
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

TEST_F(ReviewUnderWay, FinalizingRefusesWhatCanBeForeseenAndTheTestGoesOn) {
  auto candidate = single_candidate();
  candidate.installation.replace(candidate.installation.find("[]}"), 2,
                                 R"([{"packageName":"rival","label":"Rival","severity":"error","note":""}])");
  Review review(candidate, single_package("1.0.0", {{"a.txt", "1"}}));
  prepare(review);
  const auto installed = review.picture();
  const auto package = review.community / "example-scenery";
  const std::tuple<std::string, std::function<void()>, std::function<void()>> cases[]{
      {"Unable to finalize the test: Managed file changed before reviewer finalization: example-scenery/a.txt.",
       [&] { put_file(package / "a.txt", "edited"); }, [&] { put_file(package / "a.txt", "2"); }},
      {"Unable to finalize the test: Managed file is missing: example-scenery/a.txt.",
       [&] { fs::remove(package / "a.txt"); }, [&] { put_file(package / "a.txt", "2"); }},
      {"Reviewer inventory refuses links and reparse points: mine/link.",
       [&] { fs::create_symlink("notes.txt", package / "mine/link"); }, [&] { fs::remove(package / "mine/link"); }},
      {"Reviewer inventory contains an unsafe path: mine/a:b.txt.", [&] { put_file(package / "mine/a:b.txt"); },
       [&] { fs::remove(package / "mine/a:b.txt"); }},
      {"Blocking signed conflict detected: Rival (rival). ", [&] { fs::create_directory(review.community / "rival"); },
       [&] { fs::remove(review.community / "rival"); }}};
  for (const auto& [refusal, spoil, mend] : cases) {
    spoil();
    EXPECT_EQ(error_of(review.finalize()), refusal);
    ASSERT_TRUE(review.state());
    mend();
    EXPECT_EQ(review.picture(), installed);
  }
  EXPECT_EQ(error_of(review.finalize()), "") << "the flight still counts";
  EXPECT_EQ(review.picture(), before);
}

TEST_F(ReviewUnderWay, CancellingTheChecksBeforeTheProofsDoesNotEndTheTest) {
  auto review = single_update();
  prepare(review);
  const auto installed = review.picture();
  const Application application{.emit = [](std::string_view, const std::string& event) {
    if (event.contains("Telechargement deja disponible")) ignore(cancel_install_operation("review"), "it has an id");
  }};
  EXPECT_EQ(error_of(review.finalize(&application)), "Operation cancelled by user.");
  forget_cancelled_operation("review");
  ASSERT_EQ(review.picture(), installed);
  EXPECT_EQ(error_of(review.finalize()), "") << "the flight still counts";
}

TEST_F(ReviewUnderWay, FinalizingNeedsRoomForTheCandidateAndForTheFormerVersion) {
  const auto with_file = [](std::string version, std::size_t size) {
    std::string content;
    while (content.size() < size) content += fmt::format("{} ", content.size());
    return single_package(version, {{"a.txt", content}});
  };
  for (const auto& [candidate, published] : {std::pair(3 << 20, 1), std::pair(1, 3 << 20)})
    as_ordinary_user([&] {
      SmallDisk disk(profile.path(), 600 << 20);
      Review review(with_file("2.0.0", candidate), with_file("1.0.0", published));
      prepare(review);
      const auto installed = review.picture();
      disk.fill(disk_space_margin + (2 << 20));
      EXPECT_THAT(error_of(review.finalize()), testing::StartsWith("Insufficient disk space"));
      ASSERT_TRUE(review.state());
      EXPECT_TRUE(review.picture() == installed);
      disk.free();
      EXPECT_EQ(error_of(review.finalize()), "");
      EXPECT_TRUE(review.picture() == before);
    });
}

TEST_F(ReviewUnderWay, AFullDiskLeavesThePublishedVersionInPlace) {
  as_ordinary_user([&] {
    SmallDisk disk(profile.path(), 600 << 20);
    Review review(single_candidate(), single_package("1.0.0", {{"a.txt", "1"}}));
    review.enter(profile.path());
    put_file(review.community / "example-scenery/mine/large.dds", std::string(2 << 20, 'x'));
    const auto expected = review.picture();
    const auto application = on_stage("manifest", [&] { disk.fill(); });
    EXPECT_THAT(error_of(review.prepare(&application)),
                testing::AllOf(HasSubstr("No space left on device"), testing::Not(HasSubstr("also failed"))));
    EXPECT_TRUE(review.picture() == expected);
    EXPECT_FALSE(review.state());

    fs::remove(private_archive_path(review.id, review.ticket.sha256).value());
    EXPECT_THAT(error_of(review.prepare()), testing::StartsWith("Insufficient disk space"));  // before any download
  });
}

TEST_F(ReviewUnderWay, OldArchivesMakeRoomForTheFormerVersionWhereItCannotBeLinked) {
  for (const bool has_old_archive : {true, false})
    as_ordinary_user([&] {
      SmallDisk home(profile.path(), 16 << 20);
      auto review = single_update();
      review.use(profile.path());
      const SmallDisk own(review.community, install_room);
      review.enter(profile.path());
      put_file(review.community / "example-scenery/mine/large.dds", std::string(4 << 20, 'x'));
      const auto expected = review.picture();
      const auto archive = resolve_package_cache_folder().value() / "old" / (std::string(64, '1') + ".zip");
      if (has_old_archive) put_file(archive, std::string(4 << 20, 'x'));
      home.fill(/*left=*/2 << 20);
      if (has_old_archive) {
        EXPECT_EQ(error_of(review.prepare()), "");
        EXPECT_FALSE(is_present(archive));
        EXPECT_TRUE(is_present(review.state()->private_cache_path));
        EXPECT_EQ(error_of(review.abandon()), "");
      } else {
        EXPECT_THAT(error_of(review.prepare()),
                    testing::MatchesRegex("Unable to create reviewer snapshot: .*: No space left on device .*"));
      }
      EXPECT_TRUE(review.picture() == expected);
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

TEST_F(ReviewUnderWay, DoesNotEndWhileCommunitysDiskIsUnmounted) {
  for (const bool is_own_disk : {true, false})
    as_ordinary_user([&] {
      const SmallDisk cache(profile.path(), install_room);
      auto review = single_update();
      review.use(profile.path());
      const auto mount_point = is_own_disk ? review.community : review.community.parent_path();
      std::optional<SmallDisk> disk(std::in_place, mount_point, install_room);
      prepare(review);
      fs::copy(mount_point, profile / "content", fs::copy_options::recursive);
      disk.reset();
      EXPECT_THAT(error_of(review.abandon()), HasSubstr("its disk is not mounted"));
      EXPECT_FALSE(review.uninstall());
      const auto test = *review.state();
      EXPECT_THAT(
          error_of(get_reviewer_candidate_resume_state(
              {.candidate_id = review.id, .target_simulator_id = "msfs-2024", .target_token = test.target_token})),
          HasSubstr("its disk is not mounted"));
      EXPECT_TRUE(fs::is_empty(mount_point));

      disk.emplace(mount_point, install_room);
      fs::copy(profile / "content", mount_point, fs::copy_options::recursive);
      EXPECT_EQ(error_of(review.abandon()), "");
      EXPECT_EQ(review.picture(), before);
    });
}

TEST_F(ReviewUnderWay, GoesOnWhereThePackagesFolderWasMovedTo) {
  for (const bool abandons : {true, false}) {
    const TemporaryFolder data(memory_folder(install_room));
    auto review = single_update();
    review.enter(data.path());
    const auto expected = everything_in(review.community);
    ASSERT_EQ(error_of(review.prepare()), "");
    review.fly();
    const auto packages = data / "moved", left = review.community;
    fs::rename(left.parent_path(), packages);
    if (abandons) put_file(left / "left behind/a.txt");
    put_file(packages.parent_path() / "Microsoft Flight Simulator 2024/UserCfg.opt",
             fmt::format("InstalledPackagesPath \"{}\"\n", packages.string()));
    if (abandons) {
      EXPECT_EQ(error_of(review.abandon()), "");
    } else {
      recover_reviewer_state_at_startup();
      review.move_to(packages / "Community");
      EXPECT_TRUE(review.resume());
      EXPECT_EQ(error_of(review.finalize()), "");
    }
    EXPECT_EQ(everything_in(packages / "Community"), expected);
    EXPECT_EQ(is_present(left), abandons);
    EXPECT_FALSE(is_present(left / "example-scenery"));
    for (const auto registry = read_native_registry().value(); const auto& entry : registry.document.entries)
      EXPECT_EQ(entry.target_path, packages / "Community");
  }
}

TEST_F(ReviewUnderWay, PrepareKeepsOutOfAnUpdateThatIsUnderWay) {
  auto review = single_update();
  review.enter(profile.path());
  const auto update = lock_packages_in_order(review.community, {"example-scenery"}, "update").value();
  EXPECT_FALSE(review.prepare());
  EXPECT_FALSE(review.state()) << "the next start would undo the update";
}

TEST_F(ReviewUnderWay, ASimulatorThatStartsDuringTheDownloadCostsNoArchive) {
  auto review = new_addon();
  review.enter(profile.path());
  std::optional<StandInSimulator> simulator;
  const auto application = on_stage("cache", [&] { simulator.emplace(); });
  EXPECT_THAT(error_of(review.prepare(&application)), HasSubstr("Close Microsoft Flight Simulator"));
  EXPECT_FALSE(review.state());
  EXPECT_TRUE(is_present(private_archive_path(review.id, review.ticket.sha256).value()));
}

TEST_F(ReviewUnderWay, AnUnreadableRegistryIsNoReasonToAbandon) {
  auto review = new_addon();
  prepare(review);
  for (const auto& file : fs::directory_iterator(resolve_registry_folder().value()))
    if (file.is_regular_file()) put_file(file, "damaged");
  EXPECT_THAT(error_of(review.resume()), HasSubstr("registry"));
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

  // Started in the middle of a phase, it postpones the rollback too.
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
      {[](Review& review) { review.ticket.revision_id = review_uuid(9); }, "revision does not match its ticket."},
      {[](Review& review) { review.ticket.predecessor.reset(); }, "Le dossier « example-scenery » existe déjà"},
      {[](Review& review) { review.ticket.predecessor->version_id = review_uuid(9); },
       "installed predecessor does not match"},
      {[](Review& review) { put_file(review.community / "example-scenery/a.txt", "3"); }, "Managed file changed"},
      {[](Review& review) { fs::create_symlink("..", review.community / "example-scenery/up"); },
       "refuses links and reparse points: up."},
      {[](Review& review) { put_file(review.community / "example-scenery/mine/a:b.txt"); },
       "unsafe path: mine/a:b.txt."},
      {[](Review& review) { EXPECT_TRUE(replace_registry_records(review.community, {}, {"example-scenery"})); },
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
  other_run.ticket.native_run_id = review_uuid(9);
  for (const auto& refused : {other_run.prepare(), other_run.repair(), other_run.finalize()})
    EXPECT_EQ(error_of(refused), "The reviewer ticket does not match the installed test candidate.");

  std::ofstream(review.community / "example-scenery" / install_manifest_name, std::ios::app) << ' ';
  for (const auto& refused : {review.prepare(), review.repair(), review.uninstall()})
    EXPECT_EQ(error_of(refused), protected_state_mismatch().error().message);
  EXPECT_THAT(error_of(review.finalize()), HasSubstr("Managed file changed before reviewer finalization"));
  EXPECT_EQ(error_of(review.abandon()), "");
  EXPECT_EQ(review.picture(), before);
}

}  // namespace
}  // namespace hub
