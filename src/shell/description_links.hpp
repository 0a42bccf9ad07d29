#pragma once
// Opens the links of an add-on's description, which its author controls.

#include <optional>
#include <string>
#include <string_view>

#include "base/result.hpp"

namespace hub {

/// The address that a browser may get for a link in an add-on's description: a plain public HTTPS site, nothing else.
std::optional<std::string> public_https_address(std::string_view link);

Result<void> open_addon_description_link(const std::string& url);

}  // namespace hub
