#include "hub_update/commands.hpp"

#include "hub_update/requests.hpp"

namespace hub {

std::vector<Command> hub_update_commands() {
  return {
      {.name = "check_verified_hub_update",
       .exception_text = "La vérification des mises à jour a été interrompue.",
       .read = reads(not_built_yet)},
      {.name = "prepare_verified_hub_update",
       .exception_text = "La préparation de la mise à jour a été interrompue.",
       .read = reads(not_built_yet, request_as<PrepareRequest>)},
      {.name = "inspect_verified_hub_update",
       .exception_text = "La vérification du fichier a été interrompue.",
       .read = reads(not_built_yet)},
      {.name = "reveal_verified_hub_update",
       .exception_text = "Unable to open the update folder",
       .read = reads(not_built_yet)},
      {.name = "launch_verified_hub_update",
       .exception_text = "La mise à jour a été interrompue avant le redémarrage.",
       .read = reads(not_built_yet)},
  };
}

}  // namespace hub
