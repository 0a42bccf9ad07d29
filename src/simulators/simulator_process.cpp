#include "simulators/simulator_process.hpp"

#include "base/text.hpp"
#include "platform/processes.hpp"

namespace hub {
namespace {

/// Empty when the simulator has no such program.
std::string_view canonical_name(std::string_view simulator_id, std::string_view name) {
  if (ascii_case_insensitive_equals(name, "FlightSimulator.exe")) return "FlightSimulator.exe";
  if (simulator_id == "msfs-2024" && ascii_case_insensitive_equals(name, "FlightSimulator2024.exe"))
    return "FlightSimulator2024.exe";
  return {};
}

bool is_simulator(std::string_view id) { return id == "msfs-2020" || id == "msfs-2024"; }

}  // namespace

Result<std::optional<std::string>> find_running_simulator_process(std::string_view simulator_id) {
  if (!is_simulator(simulator_id)) return fail("The reviewer simulator process is unsupported.");
  TRY(const auto names, list_process_names().or_say("Unable to inspect the simulator process state: "));
  for (const auto& name : names)
    if (!canonical_name(simulator_id, name).empty()) return name;
  return std::nullopt;
}

Result<std::string> expected_simulator_process_name(std::string_view simulator_id, std::string_view observed_name) {
  const auto name = is_simulator(simulator_id) ? canonical_name(simulator_id, observed_name) : "";
  if (name.empty()) return fail("The observed process does not match the selected simulator.");
  return std::string(name);
}

Result<void> require_simulator_ready(const std::optional<std::string>& simulator_id) {
  if (!simulator_id) return fail("Select a simulator before installation.");
  TRY(const auto running, find_running_simulator_process(*simulator_id));
  if (running) return fail("simulator_running: Close Microsoft Flight Simulator before installation.");
  return {};
}

}  // namespace hub
