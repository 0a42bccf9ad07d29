#include "reviewer/commands.hpp"

#include "reviewer/requests.hpp"

namespace hub {
namespace {

constexpr std::string_view interrupted =
    "L’opération de test a été interrompue. Relancez le Hub pour vérifier la restauration avant de réessayer.";

}  // namespace

std::vector<Command> reviewer_commands() {
  return {
      {.name = "test_reviewer_candidate",
       .holds_off_update = true,
       .coded_errors = true,
       .exception_text = interrupted,
       .exception_code = "reviewer_worker_interrupted",
       .read = reads(not_built_yet, request_as<TestReviewerCandidateRequest>)},
      {.name = "abandon_reviewer_candidate",
       .holds_off_update = true,
       .coded_errors = true,
       .exception_text = interrupted,
       .exception_code = "reviewer_worker_interrupted",
       .read = reads(not_built_yet, request_as<AbandonReviewerCandidateRequest>)},
      {.name = "get_reviewer_candidate_resume_state",
       .holds_off_update = true,
       .coded_errors = true,
       .exception_text = interrupted,
       .exception_code = "reviewer_worker_interrupted",
       .read = reads(not_built_yet, request_as<GetReviewerCandidateResumeStateRequest>)},
  };
}

}  // namespace hub
