#pragma once
// The version of a Hub release. Stricter than the versions of add-ons, because it becomes part of a file name.

#include <array>
#include <cstdint>
#include <string_view>

#include "base/result.hpp"

namespace hub {

using HubVersion = std::array<std::uint64_t, 3>;

/// Three numbers of up to ten digits, separated by dots, without leading zeros.
Result<HubVersion> parse_hub_version(std::string_view text);

}  // namespace hub
