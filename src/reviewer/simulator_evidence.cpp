#include "reviewer/simulator_evidence.hpp"

#include <mutex>
#include <thread>

#include "base/limits.hpp"
#include "candidates/candidate_store.hpp"
#include "platform/jobs.hpp"
#include "platform/state_file.hpp"
#include "simulators/simulator_process.hpp"

namespace hub {
namespace {

using Clock = std::chrono::steady_clock;
using Evidence = ReviewerSimulatorProcessObservation;

constexpr std::chrono::seconds poll_interval(2);
constexpr std::chrono::hours watch_duration(48);

struct ProcessMonitor {
  /// Also held around every change of an evidence file, so that a late poll cannot undo a reset or a purge.
  std::mutex mutex;
  std::map<std::string, Clock::time_point> deadlines;  // of the running watchers, by candidate
};

ProcessMonitor& monitor() {
  static auto& instance = *new ProcessMonitor;
  return instance;
}

Result<fs::path> simulator_process_evidence_path(const std::string& candidate_id) {
  TRY(const auto folder, reviewer_recovery_files_folder(candidate_id));
  return folder / "simulator-process.json";
}

Result<void> write_simulator_process_evidence(const Evidence& evidence) {
  TRY(const auto file, simulator_process_evidence_path(evidence.candidate_id));
  return write_durable_json_file(file, write_record(evidence, Layout::indented), "simulator process evidence");
}

bool belongs_to(const Evidence& evidence, const ReviewerCandidateTestState& state) {
  return evidence.native_run_id == state.native_run_id && evidence.simulator_id == state.target_simulator_id &&
         evidence.prepared_at == state.started_at;
}

/// One poll, under the monitor's mutex; false when nothing is left to watch. A failed process listing proves
/// neither a start nor a stop.
bool observe(const std::string& candidate_id) {
  auto evidence = read_simulator_process_evidence(candidate_id);
  if (!evidence || evidence->stopped_at) return false;
  const auto running = find_running_simulator_process(evidence->simulator_id);
  if (!running || running->has_value() == evidence->started_at.has_value()) return true;
  if (evidence->started_at) {
    evidence->stopped_at = now_rfc3339();
  } else if (auto name = expected_simulator_process_name(evidence->simulator_id, **running)) {
    evidence->process_name = *std::move(name);
    evidence->started_at = now_rfc3339();
  }
  ignore(write_simulator_process_evidence(*evidence), "the next poll tries again");
  return true;
}

void watch_simulator_process(const std::string& candidate_id) {
  for (;; std::this_thread::sleep_for(poll_interval)) {
    const std::lock_guard lock(monitor().mutex);
    if (Clock::now() < monitor().deadlines[candidate_id] && observe(candidate_id)) continue;
    monitor().deadlines.erase(candidate_id);
    return;
  }
}

}  // namespace

Result<void> require_simulator_closed(std::string_view simulator_id) {
  TRY(const auto running, find_running_simulator_process(simulator_id));
  if (running) return fail("Close Microsoft Flight Simulator before the Hub changes the Community folder.");
  return {};
}

void wait_for_simulator_to_close(std::string_view simulator_id) {
  while (!require_simulator_closed(simulator_id)) std::this_thread::sleep_for(poll_interval);
}

Result<Evidence> read_simulator_process_evidence(const std::string& candidate_id) {
  TRY(const auto file, simulator_process_evidence_path(candidate_id));
  constexpr std::string_view none =
      "Launch and then fully close Microsoft Flight Simulator before finalizing this test.";
  TRY(auto evidence, read_record_file<Evidence>(file, 64 * limits::kib,
                                                {.too_large = "Simulator process evidence is unexpectedly large.",
                                                 .read = none,
                                                 .invalid = "Simulator process evidence is invalid."}));
  if (!evidence) return fail("{}", none);
  if (evidence->schema_version != simulator_evidence_schema || evidence->candidate_id != candidate_id)
    return fail("Simulator process evidence belongs to another reviewer run.");
  return *std::move(evidence);
}

Result<void> reset_simulator_process_evidence(const ReviewerCandidateTestState& state) {
  const std::lock_guard lock(monitor().mutex);
  if (const auto found = read_simulator_process_evidence(state.candidate_id); found && belongs_to(*found, state))
    return {};
  return write_simulator_process_evidence({.candidate_id = state.candidate_id,
                                           .native_run_id = state.native_run_id,
                                           .simulator_id = state.target_simulator_id,
                                           .prepared_at = state.started_at});
}

Result<void> remove_simulator_process_evidence(const std::string& candidate_id) {
  TRY(const auto file, simulator_process_evidence_path(candidate_id));
  const std::lock_guard lock(monitor().mutex);
  return remove_tree(file);
}

Result<Evidence> require_completed_simulator_run(const ReviewerCandidateTestState& state) {
  TRY(auto evidence, read_simulator_process_evidence(state.candidate_id));
  if (!belongs_to(evidence, state) || !evidence.process_name || !evidence.started_at || !evidence.stopped_at)
    return fail("Launch and then fully close Microsoft Flight Simulator after preparing this candidate.");
  return evidence;
}

Result<void> start_simulator_process_watcher(const std::string& candidate_id) {
  const std::lock_guard lock(monitor().mutex);
  if (!monitor().deadlines.insert_or_assign(candidate_id, Clock::now() + watch_duration).second) return {};
  auto started = start_detached([candidate_id] { watch_simulator_process(candidate_id); });
  if (!started) monitor().deadlines.erase(candidate_id);
  return std::move(started).or_say("Unable to start the simulator process watcher: ");
}

}  // namespace hub
