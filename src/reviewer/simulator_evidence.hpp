#pragma once
// The proof that the reviewer started and closed the simulator with the candidate installed. A phase resets it; only
// the watcher records a start or a stop. It belongs to one preparation by the text of the state's `started_at`.

#include "candidates/candidate_state.hpp"

namespace hub {

inline constexpr std::string_view simulator_evidence_schema = "talvena-reviewer-simulator-process-1";

struct ReviewerSimulatorProcessObservation {
  std::string schema_version{simulator_evidence_schema};
  std::string candidate_id, native_run_id, simulator_id, prepared_at;
  std::optional<std::string> process_name, started_at, stopped_at;
  static constexpr RecordRules rules{.closed = true};
};
BOOST_DESCRIBE_STRUCT(ReviewerSimulatorProcessObservation, (),
                      (schema_version, candidate_id, native_run_id, simulator_id, prepared_at, process_name, started_at,
                       stopped_at))

Result<void> require_simulator_closed(std::string_view simulator_id);
/// However long that takes.
void wait_for_simulator_to_close(std::string_view simulator_id);

Result<ReviewerSimulatorProcessObservation> read_simulator_process_evidence(const std::string& candidate_id);
/// Starts anew, unless the evidence already belongs to this preparation.
Result<void> reset_simulator_process_evidence(const ReviewerCandidateTestState& state);
/// Afterwards no watcher writes into the candidate's recovery files.
Result<void> remove_simulator_process_evidence(const std::string& candidate_id);

/// The evidence, with all its members, when it shows a whole flight since the last prepare or repair.
Result<ReviewerSimulatorProcessObservation> require_completed_simulator_run(const ReviewerCandidateTestState& state);

/// Polls the process list until the evidence shows a stop or is gone, for 48 hours at most. A candidate has one
/// watcher, which serves whichever run the evidence names.
Result<void> start_simulator_process_watcher(const std::string& candidate_id);

}  // namespace hub
