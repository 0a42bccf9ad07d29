#pragma once
// The programs that run on this PC.

#include <cstdint>
#include <string>
#include <vector>

#include "base/result.hpp"

namespace hub {

struct RunningProcess {
  std::uint32_t id = 0;
  std::string executable_name;  // in full, with its letter case
};

Result<std::vector<RunningProcess>> list_processes();

}  // namespace hub
