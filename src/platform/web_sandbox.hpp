#pragma once
// WebKit confines its web process with bubblewrap, and aborts the whole program when that fails. So ask first.

#include "base/result.hpp"

namespace hub {

/// Fails with the reason why the sandbox would not start for this user on this system.
Result<void> probe_web_sandbox();

}  // namespace hub
