#include "candidates/candidate_guard.hpp"

#include <gtest/gtest.h>

#include "base/limits.hpp"
#include "simulators/community_targets.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

const std::string candidate = "0a000000-0000-4000-8000-000000000001", other = "0a000000-0000-4000-8000-000000000002",
                  addon = "0b000000-0000-4000-8000-000000000001";

class Candidates : public testing::Test {
 protected:
  Candidates() { fs::create_directories(community_); }

  ReviewerCandidateTestState state() const {
    ReviewerCandidateTestState state;
    state.candidate_id = candidate;
    state.native_run_id = state.addon_version_id = other;
    state.addon_id = addon;
    state.package_name = "Demo";
    state.target_simulator_id = "msfs-2024";
    state.target_path = community_.string();
    state.target_token = compute_community_target_token("msfs-2024", state.target_path);
    state.checkpoint = "candidate-registered";
    return state;
  }
  std::string guarding(const std::vector<std::string>& names, std::optional<std::string> addon_id = {},
                       std::string_view beginning = {}) const {
    const auto allowed = guard_private_channel_installation(community_, addon_id, names, beginning);
    return allowed ? "allowed" : allowed.error().message.substr(0, 34);
  }
  void put(const fs::path& name, std::string_view bytes) const { put_file(states_ / name, bytes); }

  const std::string held = "Cette installation appartient à u", unusable = "The reviewer recovery state is unr";
  TemporaryFolder folder_;
  fs::path community_ = folder_ / "Community", states_ = folder_ / "cache/.reviewer-state";
  ScopedVariable cache_{"TALVENA_HUB_CACHE_DIR", (folder_ / "cache").c_str()};
};

TEST_F(Candidates, HoldTheirPackagesAgainstOrdinaryOperations) {
  EXPECT_EQ(guarding({"Demo", ".."}), "allowed");
  ASSERT_TRUE(write_reviewer_state(state()));
  put(candidate + ".lock", "");
  EXPECT_EQ(guarding({"a", "dEMO"}), held);
  EXPECT_EQ(guarding({"a"}), "allowed");
  EXPECT_EQ(guarding({"a"}, addon), held);
  EXPECT_EQ(guarding({"a"}, "0B" + addon.substr(2)), "allowed");
  EXPECT_EQ(guarding({".."}), "Invalid package name.");
  EXPECT_TRUE(guard_private_channel_installation(folder_.path(), addon, {"Demo"}));

  EXPECT_EQ(guarding({"Demo"}, addon, candidate), "allowed");
  EXPECT_EQ(guarding({"Demo"}, addon, other), held);
  auto waiting = state();
  ASSERT_TRUE(record_reviewer_checkpoint(waiting, "receipt-pending"));
  EXPECT_EQ(guarding({"Demo"}, addon, other), "allowed");
  EXPECT_EQ(guarding({"Demo"}, addon), "allowed");
}

TEST_F(Candidates, RefuseAllOperationsWhenTheirStateCannotBeUnderstood) {
  ASSERT_TRUE(write_reviewer_state(state()));
  const auto file = candidate + ".json";
  const auto good = *read_file(states_ / file, limits::candidate_state);
  EXPECT_EQ(guarding({"a"}), "allowed");

  auto moved = state(), foreign = state(), unknown = state();
  moved.target_path += "2";
  foreign.candidate_id = other;
  unknown.schema_version += "0";
  const auto with = [&](std::string_view members) { return "{" + std::string(members) + good.substr(1); };
  for (const auto& bytes :
       {std::string(), good.substr(0, good.size() / 2), good + "x", "\xEF\xBB\xBF" + good, std::string(200'000, '['),
        with(R"("checkpoint":"a",)"), with(R"("later":1,)"), with(R"("repairRecovery":null,)"), write_record(moved),
        write_record(foreign), write_record(unknown)}) {
    put(file, bytes);
    EXPECT_EQ(guarding({"a"}), unusable) << bytes.substr(0, 60);
  }
  put(file, good);
  fs::resize_file(states_ / file, limits::candidate_state + 1);
  EXPECT_EQ(guarding({"a"}), unusable);

  put(file, good + "\n ");
  EXPECT_EQ(guarding({"a"}), "allowed");
  put("copy.JSON", "x");
  EXPECT_EQ(guarding({"a"}), "allowed");
  put("copy.json", good);
  EXPECT_EQ(guarding({"a"}), unusable);
  fs::remove(states_ / "copy.json");
  fs::create_symlink(states_ / file, states_ / (other + ".json"));
  EXPECT_EQ(guarding({"a"}), unusable);
  fs::remove(states_ / (other + ".json"));
  fs::create_directory(states_ / (other + ".json"));
  EXPECT_EQ(guarding({"a"}), unusable);

  fs::remove_all(states_);
  fs::create_directory_symlink(community_, states_);
  EXPECT_EQ(guarding({"a"}), "Reviewer state must be a real dire");
}

TEST_F(Candidates, KeepTheirStateFromRunToRun) {
  auto full = state();
  full.repair_recovery = {
      {{"Demo", true, "/snapshot", "digest", 3, NativeRegistryEntry()}}, {{"Demo/a", "b", 1}}, "id"};
  full.pending_receipt = *parse_json(R"({"b":1,"a":[]})");
  full.unmanaged_file_count = ~std::uint64_t{0};
  ASSERT_TRUE(write_reviewer_state(full));
  EXPECT_EQ(*read_compatible_reviewer_state("{" + ascii_lower(candidate) + "}"), full);
  EXPECT_EQ(*require_compatible_reviewer_state(states_ / (other + ".json"), other), std::nullopt);
  EXPECT_EQ(read_compatible_reviewer_state(other).error().message,
            "Install this candidate in Community before finalizing its simulator test.");
  EXPECT_EQ(read_compatible_reviewer_state("../a").error().message, "Reviewer candidate identity is invalid.");

  for (const std::string_view failing : {"write", "flush", "replace"}) {
    set_change_hook([&](std::string_view what, const fs::path&) { return what == failing ? ENOSPC : 0; });
    EXPECT_FALSE(write_reviewer_state(state())) << failing;
    set_change_hook(nullptr);
  }
  EXPECT_EQ(*read_compatible_reviewer_state(candidate), full);

  ASSERT_TRUE(clear_reviewer_state(candidate));
  ASSERT_TRUE(clear_reviewer_state(candidate));
  EXPECT_TRUE(fs::is_empty(states_));
}

TEST_F(Candidates, AreLockedForOneOperation) {
  {
    const auto lock = lock_reviewer_candidate(candidate);
    ASSERT_TRUE(lock) << lock.error().message;
    EXPECT_EQ(lock_reviewer_candidate("urn:uuid:" + candidate).error().message,
              "Another native operation is already using this reviewer candidate.");
    EXPECT_TRUE(lock_reviewer_candidate(other));
  }
  EXPECT_TRUE(lock_reviewer_candidate(candidate));
}

TEST(CandidateState, ReadsWhatOlderRecordsLeaveOut) {
  ReviewerCandidateTestState old;
  old.package_name = "Demo";
  old.installation_id = "id";
  old.baseline_file_count = 2;
  EXPECT_EQ(candidate_package_names(old), std::vector<std::string>{"Demo"});
  EXPECT_EQ(candidate_installation_ids(old), std::vector<std::string>{"id"});
  EXPECT_EQ(candidate_baselines(old).front().file_count, 2u);

  using enum ReviewerRecoveryClass;
  for (const auto& [checkpoint, expected] : std::initializer_list<std::pair<std::string_view, ReviewerRecoveryClass>>{
           {"candidate-registered", watch},
           {"Candidate-registered", restore},
           {"receipt-pending", receipt_pending},
           {"manual-uninstalled", manual_uninstall},
           {"manual-repair-register-intent", manual_repair},
           {"manual-repair", restore},
           {"repair-damaged", restore}})
    EXPECT_EQ(classify_reviewer_checkpoint(checkpoint), expected) << checkpoint;
}

}  // namespace
}  // namespace hub
