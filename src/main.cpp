// The Hub. Started with the update helper's switch, the same program installs the Hub's own update.

#include "hub_update/helper.hpp"
#include "shell/application.hpp"
#include "shell/dispatcher.hpp"

int main(int count, char** texts) {
  const std::vector<std::string> arguments(texts, texts + count);
  if (hub::run_update_helper_if_requested(arguments)) return 0;
  hub::run_application(arguments, {.commands = hub::all_commands()});
}
