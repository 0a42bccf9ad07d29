#include "simulators/simulator_process.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

// A service test for its PID namespace: elsewhere it would also find the simulators of other tests.
TEST(SimulatorProcess, IsFoundByItsWholeName) {
  const TemporaryFolder folder;
  const auto program = folder / "FLIGHTSIMULATOR2024.exe";
  fs::copy_file("/bin/sleep", program);
  fs::copy_file("/bin/sleep", folder / "FlightSimulator.exe.old");
  const BackgroundProgram simulator(program.c_str(), {program.c_str(), "60"});
  const BackgroundProgram other((folder / "FlightSimulator.exe.old").c_str(), {"FlightSimulator.exe.old", "60"});
  EXPECT_EQ(*find_running_simulator_process("msfs-2024"), "FLIGHTSIMULATOR2024.exe");
  EXPECT_EQ(*find_running_simulator_process("msfs-2020"), std::nullopt);
  EXPECT_EQ(find_running_simulator_process("MSFS-2020").error().message,
            "The reviewer simulator process is unsupported.");

  EXPECT_EQ(expected_simulator_process_name("msfs-2024", "FLIGHTSIMULATOR2024.exe"), "FlightSimulator2024.exe");
  EXPECT_EQ(expected_simulator_process_name("msfs-2024", "flightsimulator.exe"), "FlightSimulator.exe");
  for (const auto simulator_id : {"msfs-2020", "msfs-2024 "})
    EXPECT_EQ(expected_simulator_process_name(simulator_id, "FlightSimulator2024.exe").error().message,
              "The observed process does not match the selected simulator.");
}

}  // namespace
}  // namespace hub
