#pragma once
// The program's second role: started by the Hub to run the installer once no Hub is alive. It never opens a window.

#include <string>
#include <vector>

namespace hub {

/// True when the command line asks for that role, whatever became of it; the process has nothing else to do then.
bool run_update_helper_if_requested(const std::vector<std::string>& arguments);

}  // namespace hub
