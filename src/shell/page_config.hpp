#pragma once
// The window's fixed settings, and the content security policy of its page.

#include <span>

#include "platform/window.hpp"

namespace hub {

WindowSettings main_window();

/// Lets the page run its own scripts alone and reach the maker's four hosts. A digest is the Base64 form of SHA-256.
std::string content_security_policy(std::span<const std::string_view> script_digests);

}  // namespace hub
