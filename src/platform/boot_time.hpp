#pragma once
// A clock that nobody sets.

#include <chrono>

namespace hub {

/// CLOCK_BOOTTIME: unlike std::chrono::steady_clock, it goes on while the PC is suspended.
std::chrono::nanoseconds time_since_boot();

}  // namespace hub
