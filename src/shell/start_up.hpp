#pragma once

#include "base/result.hpp"

namespace hub {

/// The work before the first command, on the dispatcher's thread while the page loads. A failure ends the program.
Result<void> start_up();

/// Its first part, which starts no thread: finishes or undoes what was interrupted, and clears what that left behind.
Result<void> recover_at_start_up();

}  // namespace hub
