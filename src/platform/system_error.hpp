#pragma once
// System calls whose failure is a Result. The message is strerror's untranslated text, since the page matches some of
// them.

#include <cerrno>
#include <cstring>

#include "base/result.hpp"

namespace hub {

inline std::unexpected<Failure> system_failure(int code = errno) {
  const char* const words = strerrordesc_np(code);
  return std::unexpected(Failure{fmt::format("{} (os error {})", words ? words : "Unknown error", code), code});
}

inline Result<void> checked(int answer) {
  if (answer < 0) return system_failure();
  return {};
}

/// Retries the call on EINTR.
template <class Call>
auto uninterrupted(Call call) -> Result<decltype(call())> {
  for (;;) {
    const auto answer = call();
    if (answer >= 0) return answer;
    if (errno != EINTR) return system_failure();
  }
}

}  // namespace hub
