#include "reviewer_channel/commands.hpp"

#include "reviewer_channel/channel.hpp"

namespace hub {

std::vector<Command> reviewer_channel_commands() {
  return {
      {.name = "get_hub_reviewer_candidates",
       .exception_text = "Reviewer channel worker failed: ",
       .read = reads(get_hub_reviewer_candidates)},
      {.name = "get_hub_reviewer_candidate_image",
       .exception_text = "Le chargement de l’image a échoué.",
       .read = reads(get_hub_reviewer_candidate_image, Argument<std::string>{"candidateId"},
                     Argument<std::string>{"screenshotId"})},
  };
}

}  // namespace hub
