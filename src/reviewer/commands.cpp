#include "reviewer/commands.hpp"

#include "reviewer/resume.hpp"
#include "reviewer/test_run.hpp"

namespace hub {
namespace {

Command reviewer_command(std::string_view name, decltype(Command::read) read) {
  return {.name = name,
          .holds_off_update = true,
          .coded_errors = true,
          .exception_text =
              "L’opération de test a été interrompue. Relancez le Hub pour vérifier la restauration avant de "
              "réessayer.",
          .exception_code = "reviewer_worker_interrupted",
          .read = std::move(read)};
}

}  // namespace

std::vector<Command> reviewer_commands() {
  return {
      reviewer_command("test_reviewer_candidate",
                       reads(test_reviewer_candidate, request_as<TestReviewerCandidateRequest>)),
      reviewer_command("abandon_reviewer_candidate",
                       reads(abandon_reviewer_candidate, request_as<AbandonReviewerCandidateRequest>)),
      reviewer_command("get_reviewer_candidate_resume_state",
                       reads(get_reviewer_candidate_resume_state, request_as<GetReviewerCandidateResumeStateRequest>)),
  };
}

}  // namespace hub
