#pragma once
// The one window, and what its page may do.

#include <span>

#include "platform/window.hpp"

namespace hub {

/// All that is fixed about the window "Talvena Hub".
WindowSettings main_window();

/// Lets the page run its own scripts alone and reach the maker's four hosts. A digest is the Base64 form of SHA-256.
std::string content_security_policy(std::span<const std::string_view> script_digests);

}  // namespace hub
