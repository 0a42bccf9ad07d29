#pragma once
// Whether a simulator runs: its Community folder must not change under it.

#include <optional>
#include <string>
#include <string_view>

#include "base/result.hpp"

namespace hub {

/// The name as the system gives it, or nothing. MSFS 2024 also runs under the name of MSFS 2020, never the other way.
Result<std::optional<std::string>> find_running_simulator_process(std::string_view simulator_id);

/// The canonical spelling of an observed process name.
Result<std::string> expected_simulator_process_name(std::string_view simulator_id, std::string_view observed_name);

/// Before an install changes anything: a simulator is selected, and it does not run.
Result<void> require_simulator_ready(const std::optional<std::string>& simulator_id);

}  // namespace hub
