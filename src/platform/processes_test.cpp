#include "platform/processes.hpp"

#include <thread>

#include <gmock/gmock.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

std::string name_of(pid_t id) {
  const auto processes = list_processes().value();
  for (const auto& process : processes)
    if (process.id == static_cast<std::uint32_t>(id)) return process.executable_name;
  return "(not listed)";
}

TEST(Processes, ReportsFullNamesAndWineProgramsByArgv) {
  const TemporaryFolder folder;
  const auto copy = folder / "FlightSimulator2024.exe";
  fs::copy_file("/bin/sleep", copy);
  const struct {
    const char *program, *first_argument, *name;
  } cases[] = {
      {copy.c_str(), "anything", "FlightSimulator2024.exe"},
      {"/bin/sleep", "Z:\\Games\\FlightSimulator.exe", "FlightSimulator.exe"},
      {"/bin/sleep", "renamed", "sleep"},
  };
  for (const auto& [program, first_argument, name] : cases) {
    const BackgroundProgram sleeping(program, {first_argument, "60"});
    // a program that has just begun may not show its arguments yet
    for (int i = 0; i < 100 && name_of(sleeping.id()) != name; ++i) std::this_thread::sleep_for(10ms);
    EXPECT_EQ(name_of(sleeping.id()), name);
  }
}

}  // namespace
}  // namespace hub
