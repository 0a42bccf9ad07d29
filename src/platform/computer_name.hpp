#pragma once

#include <string>

namespace hub {

/// The host name up to its first dot; empty when it cannot be read or is not UTF-8.
std::string computer_name();

}  // namespace hub
