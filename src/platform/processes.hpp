#pragma once
// The programs that run on this PC.

#include <string>
#include <vector>

#include "base/result.hpp"

namespace hub {

/// The file name of each process's executable, in full and with its letter case.
Result<std::vector<std::string>> list_process_names();

}  // namespace hub
