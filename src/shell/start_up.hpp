#pragma once

#include "base/result.hpp"

namespace hub {

/// The work before the first command, on the dispatcher's thread while the page loads. A failure ends the program.
Result<void> start_up();

}  // namespace hub
