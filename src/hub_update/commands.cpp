#include "hub_update/commands.hpp"

#include "hub_update/handover.hpp"
#include "hub_update/installer.hpp"

namespace hub {

std::vector<Command> hub_update_commands() {
  return {
      {.name = "check_verified_hub_update",
       .exception_text = "La vérification des mises à jour a été interrompue.",
       .read = reads(check_verified_hub_update)},
      {.name = "prepare_verified_hub_update",
       .holds_off_update = true,
       .exception_text = "La préparation de la mise à jour a été interrompue.",
       .read = reads(prepare_verified_hub_update, request_as<PrepareRequest>)},
      {.name = "inspect_verified_hub_update",
       .exception_text = "La vérification du fichier a été interrompue.",
       .read = reads(inspect_verified_hub_update)},
      {.name = "reveal_verified_hub_update",
       .exception_text = "Unable to open the update folder",
       .read = reads(reveal_verified_hub_update)},
      {.name = "launch_verified_hub_update",
       .exception_text = "La mise à jour a été interrompue avant le redémarrage.",
       .read = reads(launch_verified_hub_update)},
  };
}

}  // namespace hub
