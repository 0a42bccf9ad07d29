#pragma once
// What a system call's failure says to people: the system's own words, never in the language of the desktop, since the
// page recognises some of them.

#include <cerrno>
#include <cstring>

#include "base/result.hpp"

namespace hub {

inline std::unexpected<Failure> system_failure(int code = errno) {
  const char* const words = strerrordesc_np(code);
  return std::unexpected(Failure{fmt::format("{} (os error {})", words ? words : "Unknown error", code), code});
}

}  // namespace hub
