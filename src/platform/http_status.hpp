#pragma once

#include <string_view>

namespace hub {

/// The standard phrase of an error status (RFC 9110), never the server's own text.
std::string_view http_reason_phrase(int status);

}  // namespace hub
