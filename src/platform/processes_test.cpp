#include "platform/processes.hpp"

#include <thread>

#include <gtest/gtest.h>

#include "base/one_of.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

bool is_listed(std::string_view name) { return is_one_of(name, list_process_names().value()); }

TEST(Processes, ReportsFullNamesAndWineProgramsByArgv) {
  const TemporaryFolder folder;
  const struct {
    const char *program, *first_argument, *name;
  } cases[] = {
      {"LongerThanTheKernelsName.exe", "anything", "LongerThanTheKernelsName.exe"},
      {"wine-loader", "Z:\\Games\\UnderWine.exe", "UnderWine.exe"},
      {"native-program", "renamed", "native-program"},
  };
  for (const auto& [program, first_argument, name] : cases) {
    fs::copy_file("/bin/sleep", folder / program);
    const BackgroundProgram sleeping((folder / program).c_str(), {first_argument, "60"});
    // A program that has just begun may not show its arguments yet.
    for (int i = 0; i < 2000 && !is_listed(name); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_TRUE(is_listed(name)) << name;
  }
}

}  // namespace
}  // namespace hub
