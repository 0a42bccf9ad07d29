#include "reviewer_channel/commands.hpp"

namespace hub {

std::vector<Command> reviewer_channel_commands() {
  return {
      {.name = "get_hub_reviewer_candidates",
       .exception_text = "Reviewer channel worker failed: ",
       .read = reads(not_built_yet)},
      {.name = "get_hub_reviewer_candidate_image",
       .exception_text = "Le chargement de l’image a échoué.",
       .read = reads(not_built_yet, Argument<std::string>{"candidateId"}, Argument<std::string>{"screenshotId"})},
  };
}

}  // namespace hub
