#pragma once
// The program's second role: started by the Hub to run the installer once no Hub is alive, and to start the Hub again.
// It opens no window and believes nothing on its command line: it checks its parent, the publication and the installer
// itself. Its only lasting trace is `result-<uuid>.json` beside the installer.

#include <string>
#include <string_view>
#include <vector>

namespace hub {

inline constexpr std::string_view hub_executable_name = "talvena-hub";

/// Followed by the Hub's process id and the installer's SHA-256.
inline constexpr std::string_view update_helper_switch = "--talvena-verified-update-helper";
/// The helper's only output: the Hub may exit now.
inline constexpr std::string_view update_ready_line = "TALVENA_UPDATE_READY";

/// True when the command line asks for that role, whatever became of it; the process has nothing else to do then.
bool run_update_helper_if_requested(const std::vector<std::string>& arguments);

}  // namespace hub
